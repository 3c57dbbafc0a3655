/*
 * Builds a tree of files and folders without touching the disk, except for one lookup, and checks
 * sizes, names and refusals.
 */
#include "disc/image/compilation.h"

#include <gtest/gtest.h>

TEST(DiscCompilation, SumsSizesUpAndNumbersNamesThatAreTaken) {
    LDiscCompilation disc("Лейбл");
    LDiscFileNode* const outer = disc.Root().AddFolder("a");
    LDiscFileNode* const inner = outer->AddFolder("b");
    inner->AddFile("/x/a.txt", 10'000, 0);
    for (const LDiscFileNode* folder : {inner, outer, static_cast<LDiscFileNode*>(&disc.Root())}) {
        // Sizes count for all folders above a file: 10,000 bytes take five sectors of 2048, thus
        // 10,240.
        EXPECT_EQ(folder->size, 10'000U);
        EXPECT_EQ(folder->roundedSize, 10'240U);
    }

    inner->AddFile("/y/a2.txt", 1, 0);
    EXPECT_EQ(inner->AddFile("/z/a.txt", 1, 0)->name, "a3.txt");
    EXPECT_EQ(outer->AddFolder("b")->name, "b2");
    EXPECT_EQ(inner->AddFile("/z/\xD0.txt", 1, 0)->name, "_.txt");  // half a letter
    // Without a size, the file itself is looked up.
    EXPECT_FALSE(inner->AddFile("/there/is/none"));
    EXPECT_FALSE(inner->AddFile("/x/c", 1, 0)->AddFolder("in a file"));
}
