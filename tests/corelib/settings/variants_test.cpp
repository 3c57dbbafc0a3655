/*
 * Checks the choice between two variants of a feature. The first question about a pair of names
 * draws one of them and appends it to the setting SVar, and later questions find their answer
 * there. Deleting the setting therefore allows a new draw.
 */
#include "corelib/settings/variants.h"

#include <algorithm>
#include <array>

#include <gtest/gtest.h>

#include "corelib/settings/settings.h"
#include "corelib/threads/parallel.h"

TEST(Variants, DrawnOnceForEachPair) {
    unsetenv("SPLIT_VARIANTS");
    int on = 0;
    for (int i = 0; i < 100; ++i) {
        DeleteSetting("Software", "SVar");
        const bool first = IsSplitVariantOn("Aon", "Aoff"), second = IsSplitVariantOn("Bon", "Boff");
        EXPECT_EQ(ReadSetting("Software", "SVar"), std::string(first ? "Aon" : "Aoff") + (second ? "Bon" : "Boff"));
        EXPECT_EQ(IsSplitVariantOn("Aon", "Aoff"), first);
        on += first;
    }
    // With even chances, 100 draws give 50 on average with a deviation of 5, so these limits are
    // eight deviations away and chance won't reach them.
    EXPECT_TRUE(on > 10 && on < 90) << on;

    SetSplitVariant("Aon", "Aoff", true);
    EXPECT_TRUE(IsSplitVariantOn("Aon", "Aoff"));
    SetSplitVariant("Aon", "Aoff", false);
    EXPECT_FALSE(IsSplitVariantOn("Aon", "Aoff"));
}

TEST(Variants, ThreadsThatAskAtOnceGetOneAnswer) {
    unsetenv("SPLIT_VARIANTS");
    for (int i = 0; i < 20; ++i) {
        DeleteSetting("Software", "SVar");
        // In an array each bool is an object of its own, so threads may write neighbouring ones at
        // once; vector<bool> would pack them into shared words.
        std::array<bool, 64> answers;
        ParallelRows(
            answers.size(),
            [&](int first, int last) {
                for (int row = first; row < last; ++row) answers[row] = IsSplitVariantOn("Aon", "Aoff");
            },
            1);
        EXPECT_EQ(std::ranges::count(answers, answers[0]), answers.size());
        // A second draw would have left a second name in the setting.
        EXPECT_EQ(ReadSetting("Software", "SVar"), answers[0] ? "Aon" : "Aoff");
    }
}
