#include "qvlcv/version.h"

const QvlLibraryVersion* qvlcvGetLibVersion() {
    static constexpr QvlLibraryVersion version = {
        2022, 0, 0, 0x131E93B0, "w7", "qvlCV Nimb (w7)", "2022.0.0 (r0x131e93b0)", "Sep  4 2024"};
    return &version;
}
