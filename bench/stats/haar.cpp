/*
 * Times one stage of a Haar classifier over many window positions. makeStage builds the classifier
 * state and makeMask picks the candidate positions; both use a generator with its default seed, so
 * the data are the same on every run. haar joins them with a source and a norm picture and varies
 * the number of rectangles and the share of candidates.
 */
#include <random>

#include "measure.h"

using namespace qvl::bench;

static constexpr int32_t classifiers = 20, window = 24;

// Every vote is 1 or 2, so all windows pass a threshold of 0 and the mask is the same for each call.
template <class Weight, class Init>
static std::vector<uint8_t> makeStage(Init init, int32_t rectsEach) {
    std::minstd_rand random;
    std::vector<int32_t> rects;
    std::vector<Weight> weights;
    for (int i = 0; i < classifiers * rectsEach; ++i) {
        // The first two numbers lie from 0 to 11 and the last two from 1 to 12. Offset plus extent
        // is thus at most 23, which keeps each rectangle within the window of 24.
        for (const int32_t least : {0, 0, 1, 1}) rects.push_back(least + int32_t(random() % (window / 2)));
        // i runs on across the classifiers, so with 3 rectangles each they begin with -1 and 2 in
        // turn.
        weights.push_back(i % 2 ? 2 : -1);
    }
    const std::vector<int32_t> counts(classifiers, rectsEach);
    const std::vector<Weight> thresholds(classifiers, 0), val1(classifiers, 1), val2(classifiers, 2);
    int32_t size = 0;
    qvliHaarClassifierGetSize(QVL_32F, small, counts.data(), classifiers, &size);
    std::vector<uint8_t> state(size);
    init(reinterpret_cast<QvlHaarClassifier*>(state.data()), rects.data(), weights.data(), thresholds.data(),
         val1.data(), val2.data(), counts.data(), classifiers);
    return state;
}

static Picture<uint8_t> makeMask(QvlSize size, int oneIn) {
    std::minstd_rand random;
    Picture<uint8_t> mask(size);
    // With oneIn 1 the remainder is always 0 and every position is a candidate; with 100 about one
    // in a hundred is.
    for (uint8_t& candidate : mask.pixels) candidate = random() % oneIn == 0;
    return mask;
}

// scaleFactor is empty for the float forms and holds -4 for the Sfs form, so one call expression
// fits both signatures.
template <class T, class Weight, class Init, class Call, class... Scale>
static void haar(const std::string& name, Init init, Call function, Scale... scaleFactor) {
    struct Case {
        QvlSize size;
        int32_t rectsEach, oneIn;
    };
    // The first three cases vary the rectangles with a full mask, the next three thin out the
    // mask, and the last is a tiny picture.
    for (const Case c : {Case{small, 2, 1},
                         {small, 3, 1},
                         {small, 4, 1},
                         {small, 2, 4},
                         {small, 2, 100},
                         {small, 2, 5000},
                         {{31, 31}, 2, 1}}) {
        const std::string full =
            name + "/" + std::to_string(c.rectsEach) + "rects/1in" + std::to_string(c.oneIn);
        measure(full, c.size, [=] {
            // The source is one window larger each way, because a window at the last position
            // still reads to its right and below.
            return [=, src = Picture<T>({c.size.width + window, c.size.height + window}),
                    norm = Picture<Weight>(c.size), mask = makeMask(c.size, c.oneIn),
                    state = makeStage<Weight>(init, c.rectsEach)]() mutable {
                int32_t positive = 0;
                return function(src.data(), src.step(), norm.data(), norm.step(), mask.data(), mask.step(),
                                c.size, &positive, 0, reinterpret_cast<QvlHaarClassifier*>(state.data()),
                                scaleFactor...);
            };
        });
    }
}

// The mixed forms run the same loops.
static const bool added = add([] {
    haar<float, float>("ApplyHaarClassifier_32f_C1R", qvliHaarClassifierInit_32f,
                       qvliApplyHaarClassifier_32f_C1R);
    haar<int32_t, float>("ApplyHaarClassifier_32s32f_C1R", qvliHaarClassifierInit_32f,
                         qvliApplyHaarClassifier_32s32f_C1R);
    haar<int32_t, int32_t>("ApplyHaarClassifier_32s_C1RSfs", qvliHaarClassifierInit_32s,
                           qvliApplyHaarClassifier_32s_C1RSfs, -4);
});
