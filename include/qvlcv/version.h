/* Which build of the library is loaded. */
#ifndef QVLCV_VERSION_H
#define QVLCV_VERSION_H

#include "types.h"

QVL_BEGIN_DECLS

typedef struct QvlLibraryVersion {
    int32_t versionMajor, versionMinor, versionUpdate;
    int32_t buildNumber;
    char cpuCode[4]; /* the processors that this build is made for: "w7", x86-64 with SSSE3 */
    const char* libraryName;
    const char* versionText;
    const char* buildDateText;
} QvlLibraryVersion;

QVL_LAYOUT(version, sizeof(QvlLibraryVersion) == 48);
QVL_LAYOUT(version_cpu, offsetof(QvlLibraryVersion, cpuCode) == 16);
QVL_LAYOUT(version_name, offsetof(QvlLibraryVersion, libraryName) == 24);
QVL_LAYOUT(version_date, offsetof(QvlLibraryVersion, buildDateText) == 40);

/* The version of this build; the same address on every call, never to be freed. */
QVL_API const QvlLibraryVersion* QVL_CALL qvlcvGetLibVersion(void);

QVL_END_DECLS

#endif
