/*
 * Tests BackupProject, which gathers a project and the media files it uses in one folder. The
 * fixture builds a project with one composition, puts small text files in place of videos and
 * records what the task reports. The first three tests back up, load the saved .apj into a second
 * project and compare paths and contents there. The other two check the messages after a failure
 * and the result of an early stop.
 */
#include "project/backup.h"

#include <filesystem>

#include <gmock/gmock.h>

#include "audio/files/imports.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/variants.h"
#include "model/source_object.h"
#include "project/project_items.h"
#include "tests/support/scratch.h"

namespace {

// Records what a backup reports and asks it to stop once progress reaches stopsAt. The initial -1
// means no stop, since ShouldStop first checks for stopsAt >= 0.
class Listener : public LPlainTaskContext {
public:
    bool ShouldStop() override { return stopsAt >= 0 && progress >= stopsAt; }
    void SetStatus(const std::string& text) override { message = text; }
    void SetProgress(double fraction) override {
        // Progress must not step back; 1e-9 leaves room for rounding. A listener therefore fits
        // one run only, and tests that call Run again assign a fresh one first.
        EXPECT_GE(fraction, progress - 1e-9);
        progress = fraction;
    }
    double progress = 0, stopsAt = -1;
    std::string message;
};

class Backup : public testing::Test {
public:
    // AddMedia and the tests use compositions[0], so it has to exist before they start.
    Backup() { project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена")); }

    std::string AddMedia(const std::string& name, const std::string& contents) {
        // Each call takes a scratch folder of its own, so two media files can have the same name.
        const std::string path = ScratchFolder() + "/" + name;
        EXPECT_TRUE(WriteWholeFile(path, contents));
        project.compositions[0]->AppendChild(
            MVVideoSource(path, LMediaVideoFormat(), 5000, 48'000, 2, 1000).CreateObject());
        return path;
    }
    LResult Run() { return BackupProject(task, project, nullptr, folder, "Фильм"); }

    const std::string folder = ScratchFolder();
    MVProject project;
    Listener task;
};

}  // namespace

TEST_F(Backup, CanBeMovedAsAWhole) {
    const std::string first = AddMedia("море.mp4", "волны"), second = AddMedia("море.mp4", "чайки");
    // The clone refers to the same file as the first object, so three media items need only two
    // copies.
    project.compositions[0]->AppendChild(project.compositions[0]->Objects()[0].Clone());
    ASSERT_EQ(Run(), LResult::Done) << task.message;
    EXPECT_DOUBLE_EQ(task.progress, 1);
    EXPECT_EQ(CollectMediaItems(project)[0]->path, first) << "the open project stays as it was";

    // With the backup renamed and the originals deleted, the media can be read only if loading
    // looks for them beside the project file.
    const std::string moved = ScratchFolder() + "/Копия";
    std::filesystem::rename(folder, moved);
    std::filesystem::remove(first);
    std::filesystem::remove(second);
    MVProject copy;
    LPlainTaskContext plain;
    ASSERT_EQ(LoadProject(plain, moved + "/Фильм.apj", copy), LResult::Done);
    std::vector<std::string> contents;
    for (const MVMediaSource* item : CollectMediaItems(copy)) {
        contents.push_back(ReadWholeFile(item->path).value_or("?"));
        EXPECT_EQ(GetParentFolder(item->path), moved);
        EXPECT_EQ(static_cast<const MVVideoSource*>(item)->sound->path, item->path);
    }
    EXPECT_THAT(contents, testing::ElementsAre("волны", "чайки", "волны"));
    EXPECT_TRUE(FileExists(moved + "/море - 1.mp4"));
    // Two media files and the project file. A separate copy for the clone would make it 4.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(moved), {}), 3);
}

TEST_F(Backup, HoldsTheFilesOfTheMediaBin) {
    SetSplitVariant("MORVANEMediabinon", "MORVANEMediabinoff", true);
    const std::string used = AddMedia("12:30?.mp4", "волны");
    const std::string unused = ScratchFolder() + "/потом.png", missing = ScratchFolder() + "/нет.png";
    EXPECT_TRUE(WriteWholeFile(unused, "x"));
    // The bin lists a file that no object uses, one that does not exist and one that the
    // composition uses too. The missing one keeps its old path and does not fail the backup,
    // unlike a missing file of an object.
    for (const std::string& path : {unused, missing, used}) project.mediaBin.Add(path);
    ASSERT_EQ(Run(), LResult::Done) << task.message;
    MVProject copy;
    LPlainTaskContext plain;
    ASSERT_EQ(LoadProject(plain, folder + "/Фильм.apj", copy), LResult::Done);
    // Not every disk allows the name of the used file.
    EXPECT_THAT(copy.mediaBin.GetPaths(), testing::ElementsAre(folder + "/потом.png", missing, folder + "/12_30_.mp4"));
    EXPECT_EQ(CollectMediaItems(copy)[0]->path, folder + "/12_30_.mp4");

    SetSplitVariant("MORVANEMediabinon", "MORVANEMediabinoff", false);
    const std::string other = ScratchFolder();
    ASSERT_EQ(BackupProject(plain, project, nullptr, other, "Фильм"), LResult::Done);
    EXPECT_FALSE(FileExists(other + "/потом.png")) << "nobody sees that it is listed";
}

TEST_F(Backup, HoldsAllOfAMultitrackSound) {
    for (const char* sound : {"раз", "два"}) {
        const std::string path = AddMedia("песня.aup", R"(<project projname="песня_data"/>)");
        // Both .aup files have the same name and name the same data folder, so their blocks would
        // overwrite each other if copied as they are. Each copied .aup must lead to its own
        // e0000001.au.
        const std::string blocks = GetParentFolder(path) + "/песня_data/e00/d00";
        std::filesystem::create_directories(blocks);
        EXPECT_TRUE(WriteWholeFile(blocks + "/e0000001.au", sound));
    }
    ASSERT_EQ(Run(), LResult::Done) << task.message;
    MVProject copy;
    LPlainTaskContext plain;
    ASSERT_EQ(LoadProject(plain, folder + "/Фильм.apj", copy), LResult::Done);
    std::vector<std::string> sounds;
    for (const MVMediaSource* item : CollectMediaItems(copy)) {
        EXPECT_TRUE(item->path.starts_with(folder));
        sounds.push_back(ReadWholeFile(FindMultitrackFolder(item->path) + "/e00/d00/e0000001.au").value_or("?"));
    }
    EXPECT_THAT(sounds, testing::ElementsAre("раз", "два"));
}

TEST_F(Backup, SaysWhatIsWrong) {
    const std::string media = AddMedia("море.mp4", "");
    std::filesystem::resize_file(media, uint64_t{10} << 40);  // a sparse file, which needs no disk space
    EXPECT_EQ(Run(), LResult::Failed);
    EXPECT_EQ(task.message,
              "Недостаточно свободного места на выбранном диске для резервного копирования этого проекта.");
    EXPECT_FALSE(FileExists(folder + "/море.mp4"));

    task = Listener();
    std::filesystem::remove(media);
    EXPECT_EQ(Run(), LResult::Failed);
    EXPECT_EQ(task.message, "Не удается скопировать файл " + media + " в резервную папку");

    task = Listener();
    // The media file is still missing here, yet the message is about the project file, so that
    // failure must be reported first.
    std::filesystem::remove_all(folder);
    EXPECT_EQ(Run(), LResult::Failed);
    EXPECT_EQ(task.message, "Не удается сохранить файл проекта " + folder + "/Фильм.apj.");
}

TEST_F(Backup, CanBeStopped) {
    AddMedia("море.mp4", "волны");
    // The three runs share one folder, so the later ones begin with whatever a stopped run left
    // there. A stop is no error and leaves the message empty.
    for (const double progress : {0.1, 0.3, 0.9}) {
        task = Listener();
        task.stopsAt = progress;
        EXPECT_EQ(Run(), LResult::Cancelled) << progress;
        EXPECT_EQ(task.message, "");
    }
}
