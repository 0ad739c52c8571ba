/* A caller in plain C99: the headers compile, the library loads and says what it is. */
#include <stdio.h>
#include <string.h>

#include "qvlcv.h"

int main(void) {
    const QvlLibraryVersion* version = qvlcvGetLibVersion();
    const int good = version == qvlcvGetLibVersion() && version->versionMajor == 2022 &&
                     version->buildNumber == 0x131E93B0 && memcmp(version->cpuCode, "w7\0", 4) == 0 &&
                     strcmp(version->libraryName, "qvlCV Nimb (w7)") == 0 &&
                     strcmp(version->versionText, "2022.0.0 (r0x131e93b0)") == 0 &&
                     strcmp(version->buildDateText, "Sep  4 2024") == 0;
    printf("%s, %s\n", version->libraryName, version->versionText);
    return good ? 0 : 1;
}
