// The argument checks at the front of every export.
#pragma once

#include <algorithm>
#include <concepts>

#include "core/bytes.h"

namespace qvl {

// A sequence of argument checks. The first that fails gives the status.
//
//     Check check;
//     check.notNull(pSrc, pDst);
//     check.size(roi);
//     check.steps(roi.width, sizeof(T), srcStep, dstStep);
//     if (check.failed()) return check.status();
//
// A check that reads through a pointer checked above it is given to `require` as a lambda: it runs only when
// all before it have passed.
class Check {
  public:
    template <class Condition>
    constexpr void require(const Condition& holds, QvlStatus otherwise) {
        if (status_ == QVL_OK && !evaluate(holds)) status_ = otherwise;
    }

    constexpr void notNull(const auto*... pointers) {
        require(((pointers != nullptr) && ...), QVL_ERR_NULL_PTR);
    }
    // For an array of pointers, such as the rows of a destination.
    constexpr void noneNull(const auto* pointers, int64_t count) {
        require([=] { return std::find(pointers, pointers + count, nullptr) == pointers + count; },
                QVL_ERR_NULL_PTR);
    }
    constexpr void size(Size s) { require(s.width >= 1 && s.height >= 1, QVL_ERR_SIZE); }

    // Every step holds a row of `width` pixels.
    constexpr void steps(int64_t width, int64_t pixelBytes, std::integral auto... steps) {
        // 128 bits hold the product of any arguments, also of those that an earlier check has refused.
        const auto rowBytes = static_cast<__int128>(width) * pixelBytes;
        require(((steps >= rowBytes) && ...), QVL_ERR_STEP);
    }
    // Every step is a whole number of elements.
    constexpr void aligned(int64_t elementBytes, std::integral auto... steps) {
        require(((steps % elementBytes == 0) && ...), QVL_ERR_STEP_ALIGN);
    }

    constexpr bool failed() const { return status_ != QVL_OK; }
    constexpr QvlStatus status() const { return status_; }

    // The end of every size query: writes the size, if all checks have passed and it fits.
    template <std::signed_integral Int>
    constexpr QvlStatus report(Bytes size, Int* pSize) const {
        return failed() ? status_ : qvl::report(size, pSize);
    }

  private:
    template <class Condition>
    static constexpr bool evaluate(const Condition& holds) {
        if constexpr (std::invocable<Condition>) {
            return holds();
        } else {
            return holds;
        }
    }

    QvlStatus status_ = QVL_OK;
};

// The whole size query of an operation whose buffer depends on the size of the ROI alone.
constexpr QvlStatus reportForRoi(Size roi, Bytes size, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    return check.report(size, pSize);
}

}  // namespace qvl
