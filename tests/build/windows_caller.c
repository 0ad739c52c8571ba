/* A caller without a C runtime, for tools/check-windows-install. It imports every export and calls one. */
#include <qvlcv.h>

/* The exit status of the program: 0 when all is well. */
int QVL_CALL start(void) {
    const uint8_t a = 3, b = 10;
    const QvlSize one = {1, 1};
    uint8_t difference = 0;
    void* volatile imported;
#define IMPORT(name) imported = (void*)name;
#include "exports.inc"
    return qvliAbsDiff_8u_C1R(&a, 1, &b, 1, &difference, 1, one) != QVL_OK || difference != 7;
}
