/*
 * Filters an image with a row kernel and then a column kernel, both kept in a caller-owned spec.
 * The caller first asks for the spec size and initialises the spec, then asks for the buffer size
 * and filters with a buffer at least that large. Filtering copies the taps into the work buffer,
 * picks 16-bit integer or float passes, and runs them over a ring of filtered rows. The public
 * functions are thin wrappers around shared templates that do the checks. Spec and buffer carry no
 * state from one filter call to the next, as the filter only reads the spec.
 */
#include "qvlcv/separable.h"

#include "core/check.h"
#include "core/float_control.h"
#include "core/unaligned.h"
#include "core/work_buffer.h"
#include "filter/separable_passes.h"
#include "filter/separable_sizes.h"
#include "filter/window.h"
#include "image/data_type.h"

// The header of a spec. The taps follow at byte `tapsAt`, the row's before the column's.
struct QvlSeparableSpec {
    // Compared with the tap type that the source images need before any tap is read, because it
    // decides how the bytes after the header are interpreted.
    QvlDataType tapType;  // QVL_16S or QVL_32F
    int32_t width, height;
    int32_t divisor;  // 1 for float taps

    // Writer and reader both count from this fixed offset, so changing it makes existing specs
    // unreadable. With three 16-bit row taps, the row occupies bytes 64 to 69 and the column
    // starts at byte 70.
    static constexpr int64_t tapsAt = 64;
};

namespace qvl {
namespace {

using namespace separable;

// The kernels of a spec, which may lie at any address, with their taps as aligned arrays of Tap. A float
// holds a 16-bit tap exactly.
template <class Tap, class StoredTap>
Kernels<Tap> copyKernels(const QvlSeparableSpec* pSpec, WorkBuffer& buffer) {
    const auto spec = loadAt<QvlSeparableSpec>(pSpec);
    const ArrayAt<StoredTap> stored{reinterpret_cast<const std::byte*>(pSpec) + QvlSeparableSpec::tapsAt};
    // Widened before the addition, since two large int32_t sizes could overflow their sum.
    const int64_t count = int64_t{spec.width} + spec.height;
    // The buffer comes in by reference, so what the caller takes from it afterwards lies behind
    // the taps and cannot overwrite them.
    Tap* const taps = buffer.take<Tap>(count);
    for (int64_t i = 0; i < count; ++i) taps[i] = stored[i];
    // Both kernels get the same divisor. Each float pass divides by it once, while the integer
    // passes divide once by its square.
    return {{taps, spec.width, spec.divisor}, {taps + spec.width, spec.height, spec.divisor}};
}

// Filters rows into a ring of `height` slots, from which the column pass produces the output rows.
// `buffer` is a copy that continues behind the taps, so the kernels in `passes` stay intact while
// the ring and the row ends are in use.
template <int C, class Src, class Dst, class Passes>
void run(View<const Src> src, View<Dst> dst, Size roi, Border border, const Src* pBorderValue,
         const Passes& passes, WorkBuffer buffer) {
    using Value = typename Passes::Value;
    // The anchor is the row's; an even width puts it left of the centre: width 5 gives 2, width 4
    // gives 1.
    const int width = passes.row.size, height = passes.column.size, anchor = (width - 1) / 2;
    const int64_t rowSize = roi.width * C;
    // One slot per column tap, each a whole filtered row. A ROI 100 pixels wide with three
    // channels and a column of five taps needs 5 slots of 300 values.
    Value* const ring = buffer.take<Value>(Bytes(rowSize) * height);
    // Scratch for source pixels at the ends of a row. It is taken once and reused for all rows, so
    // a stretch must be consumed before the next one is made.
    Src* const ends = buffer.take<Src>(Bytes(C) * stretchScratch(roi.width, width, anchor));

    const Axis across = border.across(roi.width);
    // Down the image, a mirror that crosses a short ROI is reflected back into it, also at a side in memory.
    Axis down = border.down(roi.height);
    down.reflectsIntoMemory = false;
    const auto makeRow = [&](int64_t y, Value* slot) {
        eachStretch<C>(src.row(y), across, width, anchor, pBorderValue, ends,
                       [&](const Src* stretch, int64_t x, int64_t n) {
                           // `x` and `n` count pixels but the passes count elements. With three
                           // channels, x = 10 and n = 4 write elements 30 to 41 of the slot.
                           passes.filterRow(stretch, slot + x * C, n * C);
                       });
    };
    // A row made only of the border value needs no source pixels: the passes multiply that pixel
    // by the sum of the row's taps.
    const auto makeConstant = [&](Value* slot) { passes.filterConstantRow(pBorderValue, slot, rowSize); };
    eachWindow(down, height, ring, rowSize, makeRow, makeConstant,
               [&](int64_t y, Window<Value> rows) { passes.filterColumns(rows, dst.row(y), rowSize); });
}

// `largestBuffer` is the most that the matching size query, 32-bit or _L, can report.
template <class Src, class Dst, int C>
QvlStatus filter(View<const Src> src, View<Dst> dst, Size roi, QvlBorderType borderType,
                 const Src* pBorderValue, const QvlSeparableSpec* pSpec, uint8_t* pBuffer,
                 int64_t largestBuffer) {
    using StoredTap = std::conditional_t<takesFloatTaps<Src>, float, int16_t>;
    constexpr QvlDataType tapType = dataTypeOf<StoredTap>;
    // Has to outlive both passes. As a local object it lasts until the function returns, whichever
    // path is taken.
    const IgnoreDenormals control;
    Check check;
    check.notNull(src.data, dst.data, pSpec, pBuffer);
    check.size(roi);
    // Required whatever the border type is. The one-channel forms pass the address of their own
    // parameter, so this can fail only for the forms that take a pointer.
    check.notNull(pBorderValue);
    check.steps(roi.width, C * sizeof(Src), src.step);
    check.steps(roi.width, C * sizeof(Dst), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Dst), dst.step);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    // A lambda, because pSpec may still be null here: a plain argument would be evaluated, and the
    // spec read, before `require` was even called.
    check.require([&] { return loadAt<QvlSeparableSpec>(pSpec).tapType == tapType; }, QVL_ERR_BAD_SPEC);
    if (check.failed()) return check.status();

    const auto spec = loadAt<QvlSeparableSpec>(pSpec);
    // Recomputed from the spec's own kernel size by the function that serves the size query. A
    // need of 3,000,000,000 bytes is refused in the 32-bit form, whose limit is 2,147,483,647, but
    // passes in the _L form.
    const Bytes needed = bufferBytes(roi, {spec.width, spec.height}, tapType, C);
    if (!needed.fits<int64_t>() || needed > largestBuffer) return QVL_ERR_SIZE;

    if constexpr (std::same_as<Src, uint8_t>) {
        WorkBuffer buffer(pBuffer);
        const Kernels<int16_t> kernels = copyKernels<int16_t, int16_t>(pSpec, buffer);
        // For 1 4 6 4 1 both ways with divisor 16, the largest sum is 255 * 16 * 16 = 65280. It
        // fits 16 unsigned bits, so the integer passes run with a shift of 8. Where no division is
        // returned, control falls through to the float passes.
        if (const std::optional<WordDivision> division = exactWordDivision(kernels)) {
            run<C>(src, dst, roi, Border{borderType}, pBorderValue, WordPasses<Dst, C>(kernels, *division),
                   buffer);
            return QVL_OK;
        }
    }
    // Starts again at the beginning of the buffer. The 16-bit taps copied above for bytes are
    // overwritten, as they are no longer needed, and the taps are read afresh from the spec.
    WorkBuffer buffer(pBuffer);
    const Kernels<float> kernels = copyKernels<float, StoredTap>(pSpec, buffer);
    run<C>(src, dst, roi, Border{borderType}, pBorderValue, FloatPasses<Src, Dst, C>(kernels), buffer);
    return QVL_OK;
}

constexpr bool isKernelType(QvlDataType type) { return type == QVL_16S || type == QVL_32F; }
constexpr bool isChannelCount(int32_t channels) { return channels == 1 || channels == 3 || channels == 4; }

// The channel count is validated but does not enter the size, which follows from the kernel and
// the tap type alone.
QvlStatus reportSpecSize(QvlSize kernel, QvlDataType kernelType, int32_t channels, int32_t* pSize) {
    Check check;
    check.size(kernel);
    check.notNull(pSize);
    check.require(isKernelType(kernelType), QVL_ERR_DATA_TYPE);
    check.require(isChannelCount(channels), QVL_ERR_CHANNELS);
    return check.report(specBytes(kernel, kernelType), pSize);
}

// Writes the header and a copy of the taps, so the caller's kernel arrays need not outlive the
// call. The wrappers decide `isValidDataType`, because the accepted image types depend on the tap
// type.
template <class Tap>
QvlStatus init(const Tap* pRowKernel, const Tap* pColumnKernel, QvlSize kernel, int32_t divisor,
               bool isValidDataType, int32_t channels, QvlSeparableSpec* pSpec) {
    constexpr QvlDataType tapType = dataTypeOf<Tap>;
    Check check;
    check.notNull(pRowKernel, pSpec, pColumnKernel);
    check.size(kernel);
    check.require(isValidDataType, QVL_ERR_DATA_TYPE);
    check.require(isChannelCount(channels), QVL_ERR_CHANNELS);
    // The passes multiply by the divisor's reciprocal, which zero does not have. The float
    // wrappers pass 1.
    check.require(divisor != 0, QVL_ERR_DIVISOR);
    int32_t size = 0;
    // Runs the size query on a local variable, so that a kernel whose spec size cannot be reported
    // is refused before anything is written to pSpec.
    check.require([&] { return reportSpecSize(kernel, tapType, channels, &size) == QVL_OK; }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    storeAt(pSpec, QvlSeparableSpec{tapType, kernel.width, kernel.height, divisor});
    auto* taps = reinterpret_cast<std::byte*>(pSpec) + QvlSeparableSpec::tapsAt;
    std::memcpy(taps, pRowKernel, kernel.width * sizeof(Tap));
    // The column's taps follow the row's without a gap, because copyKernels reads both as one
    // array of width + height taps.
    std::memcpy(taps + kernel.width * sizeof(Tap), pColumnKernel, kernel.height * sizeof(Tap));
    return QVL_OK;
}

// `Int` follows from the result pointer and sets the largest size that can be reported. The image
// type is only validated; the tap type enters the size, so it must be the one the spec was
// initialised with.
template <class Int>
QvlStatus reportBufferSize(Size roi, QvlSize kernel, QvlDataType dataType, QvlDataType kernelType,
                           int32_t channels, Int* pSize) {
    Check check;
    check.size(roi);
    check.size(kernel);
    check.notNull(pSize);
    check.require(isCommonType(dataType) && isKernelType(kernelType), QVL_ERR_DATA_TYPE);
    check.require(isChannelCount(channels), QVL_ERR_CHANNELS);
    return check.report(bufferBytes(roi, kernel, kernelType, channels), pSize);
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The 32-bit queries check the result pointer first, the _L queries after the sizes.
QvlStatus qvliFilterSeparableGetSpecSize(QvlSize kernelSize, QvlDataType kernelType, int32_t channels,
                                         int32_t* pSize) {
    return pSize ? reportSpecSize(kernelSize, kernelType, channels, pSize) : QVL_ERR_NULL_PTR;
}
QvlStatus qvliFilterSeparableGetSpecSize_L(QvlSize kernelSize, QvlDataType kernelType, int32_t channels,
                                           int32_t* pSize) {
    // The result is an int32_t in this form too, so both forms have the same limit on the spec
    // size.
    return reportSpecSize(kernelSize, kernelType, channels, pSize);
}

// Neither the image type nor the channel count is stored in the spec. One 16-bit spec therefore
// serves 8-bit and signed 16-bit images with one, three or four channels.
#define INIT_16S(name)                                                                          \
    QvlStatus name(const int16_t* pRowKernel, const int16_t* pColumnKernel, QvlSize kernelSize, \
                   int32_t divisor, int32_t, QvlDataType dataType, int32_t channels,            \
                   QvlSeparableSpec* pSpec) {                                                   \
        return init(pRowKernel, pColumnKernel, kernelSize, divisor,                             \
                    dataType == QVL_16S || dataType == QVL_8U, channels, pSpec);                \
    }
INIT_16S(qvliFilterSeparableInit_16s)
INIT_16S(qvliFilterSeparableInit_16s_L)

#define INIT_32F(name)                                                                                  \
    QvlStatus name(const float* pRowKernel, const float* pColumnKernel, QvlSize kernelSize,             \
                   QvlDataType dataType, int32_t channels, QvlSeparableSpec* pSpec) {                   \
        return init(pRowKernel, pColumnKernel, kernelSize, 1,                                           \
                    dataType == QVL_8U || dataType == QVL_16U || dataType == QVL_32F, channels, pSpec); \
    }
INIT_32F(qvliFilterSeparableInit_32f)
INIT_32F(qvliFilterSeparableInit_32f_L)

QvlStatus qvliFilterSeparableGetBufferSize(QvlSize roi, QvlSize kernelSize, QvlDataType dataType,
                                           QvlDataType kernelType, int32_t channels, int32_t* pSize) {
    if (!pSize) return QVL_ERR_NULL_PTR;
    return reportBufferSize(roi, kernelSize, dataType, kernelType, channels, pSize);
}
QvlStatus qvliFilterSeparableGetBufferSize_L(QvlSizeL roi, QvlSize kernelSize, QvlDataType dataType,
                                             QvlDataType kernelType, int32_t channels, int64_t* pSize) {
    // With an int64_t result, sizes above 2,147,483,647 bytes can be reported, matching the larger
    // limit in the _L filters.
    return reportBufferSize(roi, kernelSize, dataType, kernelType, channels, pSize);
}

// Each line defines the 32-bit and the _L form. The border value is one value, or a pointer to one for each
// channel.
#define FILTER_FORM(name, Src, Dst, C, Step, Roi, BorderValue, pBorderValue)                               \
    QvlStatus name(const Src* pSrc, Step srcStep, Dst* pDst, Step dstStep, Roi roi,                        \
                   QvlBorderType borderType, BorderValue borderValue, const QvlSeparableSpec* pSpec,       \
                   uint8_t* pBuffer) {                                                                     \
        return filter<Src, Dst, C>({pSrc, srcStep}, {pDst, dstStep}, roi, borderType, pBorderValue, pSpec, \
                                   pBuffer, std::numeric_limits<Step>::max());                             \
    }
// The border value arrives by value, and its address is valid until the wrapper returns, which is
// as long as the filter needs it.
#define FILTER_C1(name, Src, Dst)                                       \
    FILTER_FORM(name, Src, Dst, 1, int32_t, QvlSize, Src, &borderValue) \
    FILTER_FORM(name##_L, Src, Dst, 1, int64_t, QvlSizeL, Src, &borderValue)
// The caller's pointer is passed on as it is and must lead to C values, one per channel.
#define FILTER_CN(name, Src, Dst, C)                                          \
    FILTER_FORM(name, Src, Dst, C, int32_t, QvlSize, const Src*, borderValue) \
    FILTER_FORM(name##_L, Src, Dst, C, int64_t, QvlSizeL, const Src*, borderValue)
// The source type decides which spec fits: the 8u, 8u16s and 16s forms need one with 16-bit taps,
// the 16u and 32f forms one with float taps. Another spec gives QVL_ERR_BAD_SPEC.
FILTER_C1(qvliFilterSeparable_8u_C1R, uint8_t, uint8_t)
FILTER_CN(qvliFilterSeparable_8u_C3R, uint8_t, uint8_t, 3)
FILTER_CN(qvliFilterSeparable_8u_C4R, uint8_t, uint8_t, 4)
FILTER_C1(qvliFilterSeparable_8u16s_C1R, uint8_t, int16_t)
FILTER_CN(qvliFilterSeparable_8u16s_C3R, uint8_t, int16_t, 3)
FILTER_CN(qvliFilterSeparable_8u16s_C4R, uint8_t, int16_t, 4)
FILTER_C1(qvliFilterSeparable_16s_C1R, int16_t, int16_t)
FILTER_CN(qvliFilterSeparable_16s_C3R, int16_t, int16_t, 3)
FILTER_CN(qvliFilterSeparable_16s_C4R, int16_t, int16_t, 4)
FILTER_C1(qvliFilterSeparable_16u_C1R, uint16_t, uint16_t)
FILTER_CN(qvliFilterSeparable_16u_C3R, uint16_t, uint16_t, 3)
FILTER_CN(qvliFilterSeparable_16u_C4R, uint16_t, uint16_t, 4)
FILTER_C1(qvliFilterSeparable_32f_C1R, float, float)
FILTER_CN(qvliFilterSeparable_32f_C3R, float, float, 3)
FILTER_CN(qvliFilterSeparable_32f_C4R, float, float, 4)
