// How the Hough transforms divide the space of lines into steps of rho and theta.
#pragma once

#include <cstdint>

#include "core/bytes.h"
#include "vector/sin_cos.h"

namespace qvl::hough {

// The largest angle. It is not quite pi, so that steps of pi / n give n angles.
inline constexpr double maxTheta = 3.14159;

constexpr bool isPositive(QvlRhoTheta step) { return step.rho > 0 && step.theta > 0; }

struct Space {
    QvlRhoTheta step;
    int64_t angleCount, rhoCount;

    Space(Size roi, QvlRhoTheta steps)
        : step(steps),
          angleCount(wholeSteps(maxTheta / step.theta) + 1),
          rhoCount(wholeSteps(float(2 * (roi.width + roi.height) + 1) / step.rho)) {}

    // The index that stands for rho = 0.
    int64_t rhoOrigin() const { return (rhoCount - 1) / 2; }

    // Angle k as it is reported, and compared with the limits of a region.
    float thetaOf(int64_t k) const { return float(k) * step.theta; }

    // Calls visit(k, cos, sin) for the angles k = first .. end - 1, with cosine and sine divided by the step
    // of rho. That the angles are summed as floats, from angle 0 on, shows in the results.
    template <class Visit>
    void eachAngle(int64_t first, int64_t end, Visit visit) const {
        const double perStep = 1 / step.rho;
        float theta = 0;
        for (int64_t k = 0; k < end; ++k, theta += step.theta) {
            if (k < first) continue;
            const SinCos direction = mathSinCos(theta);
            visit(k, direction.cos * perStep, direction.sin * perStep);
        }
    }

  private:
    // Tiny steps give counts that no integer holds. They become one for which no buffer is large enough.
    static int64_t wholeSteps(double count) {
        constexpr double tooMany = 0x1p40;
        return int64_t(count >= 0 && count < tooMany ? count : tooMany);
    }
};

}  // namespace qvl::hough
