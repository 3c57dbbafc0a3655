/*
 * Saves the reference project, loads it into an empty MVProject and saves that one again, with a
 * Russian locale in force.
 */
#include "render/project_file.h"

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "tests/render/scene.h"
#include "tests/support/scratch.h"

namespace {

LPlainTaskContext task;

}  // namespace

TEST(ProjectFile, SavedAgainItIsTheSame) {
    // Has to live through saving and loading, since this locale writes decimals with a comma.
    const RussianLocale comma;
    const std::string first = ScratchFolder() + "/Фильм.apj", second = ScratchFolder() + "/Фильм.apj";
    const auto project = MakeReferenceProject();
    ASSERT_TRUE(SaveProject(first, *project));
    MVProject loaded;
    ASSERT_EQ(LoadProject(task, first, loaded), LResult::Done);
    ASSERT_TRUE(SaveProject(second, loaded));
    EXPECT_TRUE(ReadWholeFile(first) == ReadWholeFile(second));
}
