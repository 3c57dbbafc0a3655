/*
 * Saves a project, then moves, copies, links or deletes it and its media, and checks which files
 * the project points to after it is loaded again. The fixture builds a small tree of one-byte
 * files below `root`; Save and Open go through the real project file, and ListFiles turns the
 * result into paths relative to `root`. Open replaces `project`, so each step continues with the
 * paths that the last one found. FindMovedMedia is tested apart, on a project that stays open
 * while its folder is renamed.
 */
#include "project/media_paths.h"

#include <filesystem>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "project/project_file.h"
#include "project/project_items.h"
#include "tests/support/scratch.h"

using Paths = std::vector<std::string>;

namespace {

// A project in film/Фильм.apj, whose media lie in its folder and beside it. "потом.png" is only in its media bin.
class MediaPaths : public testing::Test {
protected:
    // The two files IMG.png share their name and contents, so nothing but the folder tells them
    // apart.
    MediaPaths() {
        auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
        for (const char* name : {"film/море.png", "film/1/IMG.png", "film/2/IMG.png", "фото/небо.png"}) {
            const std::string file = Make(name);
            composition.AppendChild(MVImageSource(file, LImageFormat(PixelBGRA32, 4, 4)).CreateObject());
            project.mediaBin.Add(file);
        }
        project.mediaBin.Add(Make("film/потом.png"));
    }

    std::string At(const std::string& name) const { return JoinPath(root, name); }
    std::string Make(const std::string& name) const {
        std::filesystem::create_directories(GetParentFolder(At(name)));
        EXPECT_TRUE(WriteWholeFile(At(name), "x"));
        return At(name);
    }
    void Save(const std::string& name) const {
        EXPECT_TRUE(SaveProject(At(name), project, {.relativePaths = true})) << name;
        if (!isOlderVersion) return;
        std::string bytes = *ReadWholeFile(At(name));
        // Looks for the four bytes C8 00 06 00, the last of which is the terminator of the
        // literal. If they aren't there, find returns npos and at() throws, so the test can't pass
        // with a file that was left unchanged.
        bytes.at(bytes.find({"\xC8\0\6", 4})) = '\xC9';  // the folder of the project gets an unknown tag
        EXPECT_TRUE(WriteWholeFile(At(name), bytes));
    }
    // The files that the project uses, and then those of its media bin, relative to `root`.
    Paths Open(const std::string& name) {
        LPlainTaskContext task;
        // Done is expected even if media are missing: such files keep a path, and the tests look
        // at that.
        EXPECT_EQ(LoadProject(task, At(name), project), LResult::Done) << name;
        return ListFiles();
    }
    Paths ListFiles() const {
        Paths files;
        for (const MVMediaSource* item : CollectMediaItems(project)) files.push_back(item->path);
        std::ranges::copy(project.mediaBin.GetPaths(), std::back_inserter(files));
        for (std::string& file : files) file = MakeRelativePath(root, file);
        return files;
    }
    // What ListFiles should return if the media are in these folders.
    static Paths Expected(const std::string& film) {
        // Nine entries: four files in use, the same four in the media bin, and the one that is
        // only there. The last of the four lies outside the folder of the project, so it doesn't
        // depend on `film`.
        const Paths used = {film + "/море.png", film + "/1/IMG.png", film + "/2/IMG.png", "фото/небо.png"};
        Paths files = used;
        files.insert(files.end(), used.begin(), used.end());
        files.push_back(film + "/потом.png");
        return files;
    }

    // Links in the path are resolved first, so that MakeRelativePath compares paths of the same
    // form.
    const std::string root = std::filesystem::canonical(ScratchFolder());
    MVProject project;
    bool isOlderVersion = false;  // true to save as versions did that didn't store the folder
};

class MediaPathsOfVersions : public MediaPaths, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, MediaPathsOfVersions, testing::Bool());

}  // namespace

TEST_P(MediaPathsOfVersions, LeadToFilesThatMovedOrStayed) {
    isOlderVersion = GetParam();
    Save("film/Фильм.apj");
    // The originals still exist, and yet the copy has to use the files copied along with it, while
    // the project in the old place keeps its own.
    std::filesystem::copy(At("film"), At("копия"), std::filesystem::copy_options::recursive);
    EXPECT_EQ(Open("копия/Фильм.apj"), Expected("копия"));
    EXPECT_EQ(Open("film/Фильм.apj"), Expected("film"));

    std::filesystem::rename(At("film"), At("кино"));
    EXPECT_EQ(Open("кино/Фильм.apj"), Expected("кино"));
    Save("кино/Фильм.apj");

    std::filesystem::create_directories(At("другая/папка"));
    // Now the project moves alone into a deeper folder and the media stay. The save before this
    // has put them in "кино", so that is where they must be found.
    std::filesystem::rename(At("кино/Фильм.apj"), At("другая/папка/Фильм.apj"));
    EXPECT_EQ(Open("другая/папка/Фильм.apj"), Expected("кино"));
}

TEST_P(MediaPathsOfVersions, LeadOutsideTheFolderOfAMovedProject) {
    isOlderVersion = GetParam();
    for (const MVObject* object : project.compositions[0]->ListObjects()) {
        if (object->GetName() != "небо") project.compositions[0]->DeleteObject(*object);
    }
    Save("film/Фильм.apj");
    std::filesystem::create_directories(At("film/старое"));
    // Counted from "film", the photo is "../фото/небо.png". From "film/старое" the same path would
    // lead to "film/фото/небо.png", which doesn't exist, so the old place of the project has to be
    // taken into account.
    std::filesystem::rename(At("film/Фильм.apj"), At("film/старое/Фильм.apj"));
    EXPECT_EQ(Open("film/старое/Фильм.apj").at(0), "фото/небо.png");
    std::filesystem::remove_all(At("фото"));  // as a disk that is plugged in later
    EXPECT_EQ(Open("film/старое/Фильм.apj").at(0), "фото/небо.png");
}

TEST_F(MediaPaths, StayWhenTheProjectAloneMoves) {
    Save("film/Фильм.apj");
    EXPECT_TRUE(WriteWholeFile(Make("другой/море.png"), "another photo"));
    std::filesystem::copy(At("film/Фильм.apj"), At("другой/Фильм.apj"));
    EXPECT_EQ(Open("другой/Фильм.apj").at(0), "другой/море.png") << "a copy may have newer photos";
    // Without the original the project counts as moved and not as copied, so it goes back to the
    // media in its old folder, although a namesake lies beside it.
    std::filesystem::remove(At("film/Фильм.apj"));
    EXPECT_EQ(Open("другой/Фильм.apj"), Expected("film"));
    EXPECT_TRUE(WriteWholeFile(Make("film/Первый.apj"), "another project"));
    const auto longAgo = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
    // The date is set after writing, which would renew it. This project is an hour older than the
    // moved one, so it can't be that project saved under another name.
    std::filesystem::last_write_time(At("film/Первый.apj"), longAgo);
    EXPECT_EQ(Open("другой/Фильм.apj"), Expected("film")) << "other projects stay";

    EXPECT_TRUE(WriteWholeFile(Make("film/небо.png"), "another photo"));
    Save("film/Фильм.apj");
    std::filesystem::rename(At("film/Фильм.apj"), At("фото/Фильм.apj"));
    EXPECT_EQ(Open("фото/Фильм.apj"), Expected("film")) << "one is beside the project now";

    std::filesystem::rename(At("фото/Фильм.apj"), At("другой/Фильм.apj"));
    // Both projects now have the same date, so the one in "film" is no longer older, and the photo
    // beside the opened project is preferred.
    std::filesystem::last_write_time(At("другой/Фильм.apj"), longAgo);
    EXPECT_EQ(Open("другой/Фильм.apj").at(0), "другой/море.png") << "the old folder has got another one since then";
}

// Users may have removed a file from the media bin that the project goes on using.
TEST_F(MediaPaths, AreNotTakenForThoseOfNamesakes) {
    project.mediaBin = {};
    project.mediaBin.Add(Make("фото/море.png"));
    const Paths before = ListFiles();
    Save("film/Фильм.apj");
    EXPECT_EQ(Open("film/Фильм.apj"), before);
    std::filesystem::remove(At("film/море.png"));
    EXPECT_EQ(Open("film/Фильм.apj"), before) << "missing, and not another photo";

    project.mediaBin = {};
    // The end of this path, "film/1/IMG.png", is the whole path of a file in use below `root`. A
    // match of the endings must not make one replace the other.
    project.mediaBin.Add(Make("архив/film/1/IMG.png"));
    EXPECT_TRUE(SaveProject(Make("film/000.apj"), project));  // with absolute paths, as recovery files have them
    std::filesystem::create_directories(At("autosave"));
    std::filesystem::rename(At("film/000.apj"), At("autosave/000.apj"));
    EXPECT_EQ(Open("autosave/000.apj").back(), "архив/film/1/IMG.png");
}

TEST_F(MediaPaths, OfTheBinFollowWithoutUsedFiles) {
    project.compositions.clear();
    Save("film/Фильм.apj");
    std::filesystem::rename(At("film"), At("кино"));
    EXPECT_EQ(Open("кино/Фильм.apj").back(), "кино/потом.png");
}

TEST_F(MediaPaths, AreFoundWhereAMacHasSplitTheirLetters) {
    SetMediaPath(*CollectMediaItems(project)[0], Make("film/Мой чай/ёлка.png"));
    Save("film/Фильм.apj");
    // The letters й and ё become two characters each, и and е with a combining mark. They look the
    // same but differ in their bytes, so a plain comparison of names would miss them. Either
    // spelling of the result will do if it opens the file.
    std::filesystem::rename(At("film/Мой чай"), At("film/Мои\u0306 чаи\u0306"));
    std::filesystem::rename(At("film/Мои\u0306 чаи\u0306/ёлка.png"), At("film/Мои\u0306 чаи\u0306/е\u0308лка.png"));
    std::filesystem::rename(At("film"), At("с другого компьютера"));
    Open("с другого компьютера/Фильм.apj");
    EXPECT_TRUE(FileExists(CollectMediaItems(project)[0]->path));
}

TEST_F(MediaPaths, CountFromTheProjectThatALinkLeadsTo) {
    project.mediaBin = {};  // it would help to find the files
    Save("film/Фильм.apj");
    std::filesystem::create_symlink("film/Фильм.apj", At("ссылка.apj"));
    std::filesystem::create_directory_symlink("film", At("папка"));
    // In the first round the project itself is a link, in the second its folder is, and the photo
    // is reached through that link too. Relative paths have to count from "film" in both. The
    // folder gets its name back at the end of a round, since both links lead to it.
    for (const auto& [name, photo] :
         {std::pair("ссылка.apj", "film/море.png"), {"папка/Фильм.apj", "папка/море.png"}}) {
        EXPECT_EQ(Open(name).at(0), "film/море.png");
        project.mediaBin = {};
        SetMediaPath(*CollectMediaItems(project)[0], At(photo));
        Save(name);
        std::filesystem::rename(At("film"), At("кино"));
        EXPECT_EQ(Open("кино/Фильм.apj").at(0), "кино/море.png");
        std::filesystem::rename(At("кино"), At("film"));
    }
}

TEST_F(MediaPaths, FollowAFolderThatIsRenamedMeanwhile) {
    Save("film/Фильм.apj");
    std::filesystem::rename(At("film"), At("кино"));
    // Takes the old and the new path of the project and returns a function that changes the paths,
    // or nothing if the media didn't move along. `project` stays as it is until that function is
    // called.
    const auto follow = FindMovedMedia(project, At("film/Фильм.apj"), At("кино/Фильм.apj"));
    ASSERT_TRUE(follow);
    follow(project);
    EXPECT_EQ(ListFiles(), Expected("кино"));
    EXPECT_FALSE(FindMovedMedia(project, At("кино/Фильм.apj"), At("Фильм.apj")));

    std::filesystem::rename(At("кино"), At("отпуск"));
    std::filesystem::rename(At("отпуск/Фильм.apj"), At("отпуск/Отпуск.apj"));
    EXPECT_TRUE(FindMovedMedia(project, At("кино/Фильм.apj"), At("отпуск/Отпуск.apj"))) << "both were renamed";
    std::filesystem::rename(At("отпуск/Отпуск.apj"), At("отпуск/Фильм.apj"));
    std::filesystem::rename(At("отпуск"), At("кино"));

    // From here on a file of the same name in the new folder isn't enough: the other media of the
    // project are missing there.
    Make("архив/море.png");
    std::filesystem::remove(At("кино/море.png"));
    EXPECT_FALSE(FindMovedMedia(project, At("кино/Фильм.apj"), At("архив/Фильм.apj"))) << "another photo";
    std::filesystem::rename(At("кино"), At("недоступно"));  // like an unplugged disk
    EXPECT_FALSE(FindMovedMedia(project, At("кино/Фильм.apj"), At("архив/Фильм.apj"))) << "another photo";
    Save("архив/Фильм.apj");
    EXPECT_FALSE(FindMovedMedia(project, At("кино/Фильм.apj"), At("архив/Фильм.apj"))) << "replaces another project";
    // This folder has both IMG.png but not "море.png", which was removed above. The files that are
    // found move on, and the missing one keeps its old path.
    std::filesystem::rename(At("недоступно"), At("копия"));
    FindMovedMedia(project, At("кино/Фильм.apj"), At("копия/Фильм.apj"))(project);
    EXPECT_EQ(ListFiles()[0], "кино/море.png") << "the copy lacks it";
    EXPECT_EQ(ListFiles()[1], "копия/1/IMG.png");
}

// Sketches and clipart stay where they are.
TEST_F(MediaPaths, InTheProgramsFolderAreAbsolute) {
    const std::string sketch = JoinPath(GetAppDataFolder(), "Sketch_1.png");
    EXPECT_TRUE(WriteWholeFile(sketch, "x"));
    SetMediaPath(*CollectMediaItems(project)[0], sketch);
    project.mediaBin = {};
    Save("film/Фильм.apj");
    std::filesystem::rename(At("film/Фильм.apj"), At("Фильм.apj"));
    // The sketch is deleted at the end of the first round, so the second one checks that its path
    // stays the same without the file.
    for (const char* where : {"here", "on another computer"}) {
        Open("Фильм.apj");
        EXPECT_EQ(CollectMediaItems(project)[0]->path, sketch) << where;
        std::filesystem::remove(sketch);
    }
}

TEST_F(MediaPaths, InTheProgramsFolderMoveWithTheHomeFolder) {
    const auto getSketch = [&](const std::string& home) {
        // Changes the environment of the whole process, so it has to be called after the rename
        // and before Open, which then sees the new data folder. It is unset at the end for the
        // sake of later tests.
        setenv("XDG_DATA_HOME", At(home).c_str(), 1);
        return JoinPath(GetAppDataFolder(), "Sketch_1.png");
    };
    std::filesystem::create_directories(At("анна/film"));
    const std::string sketch = getSketch("анна");
    EXPECT_TRUE(WriteWholeFile(sketch, "x"));
    SetMediaPath(*CollectMediaItems(project)[0], sketch);
    Save("анна/film/Фильм.apj");
    std::filesystem::rename(At("анна"), At("аня"));  // on a new computer
    const std::string moved = getSketch("аня");
    Open("аня/film/Фильм.apj");
    EXPECT_EQ(CollectMediaItems(project)[0]->path, moved);
    unsetenv("XDG_DATA_HOME");
}
