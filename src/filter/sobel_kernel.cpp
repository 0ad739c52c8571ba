#include "qvlcv/sobel_kernel.h"

#include <algorithm>

#include "core/check.h"

namespace qvl {
namespace {

template <class T>
QvlStatus generate(T* pDst, int32_t size, int32_t order, int32_t sign) {
    Check check;
    check.notNull(pDst);
    check.require(order >= 0 && size > order && size % 2 == 1, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // The kernel grows in place from a single 1 at the end, by one tap to the left in each round. The first
    // rounds smooth (a convolution with 1 1), the last `order` rounds take differences (with -1 1).
    const int32_t last = size - 1;
    std::fill_n(pDst, last, T{0});
    pDst[last] = 1;
    for (int32_t first = last - 1; first >= order; --first) {
        for (int32_t i = first; i < last; ++i) pDst[i] = static_cast<T>(pDst[i] + pDst[i + 1]);
    }
    for (int32_t first = order - 1; first >= 0; --first) {
        for (int32_t i = first; i < last; ++i) pDst[i] = static_cast<T>(pDst[i] - pDst[i + 1]);
    }
    if (sign < 0) std::transform(pDst, pDst + size, pDst, [](T tap) { return static_cast<T>(-tap); });
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliGenSobelKernel_16s(int16_t* pDst, int32_t size, int32_t order, int32_t sign) {
    return generate(pDst, size, order, sign);
}
QvlStatus qvliGenSobelKernel_32f(float* pDst, int32_t size, int32_t order, int32_t sign) {
    return generate(pDst, size, order, sign);
}
