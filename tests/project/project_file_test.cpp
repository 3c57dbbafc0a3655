/*
 * Saves projects to scratch files, loads them back and checks what survives, then checks how edits
 * to items, lengths and frame rates carry over to the clips concerned. Many tests start from
 * MakeProject, whose single null object counts in the object numbers and indexes further down
 * unless RemoveChildren was called. Projects are compared by their saved bytes, and damaged input
 * is made by cutting or altering such bytes. A load that fails has to leave the project it was
 * given as it was. The last test covers file locks and needs no project.
 */
#include "project/project_file.h"

#include <filesystem>
#include <random>

#include <gmock/gmock.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "model/io/bookmark_io.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/time_math.h"
#include "project/locked_files.h"
#include "project/project_items.h"
#include "project/sample_names.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;

namespace {

LPlainTaskContext task;

// Gives the saved form of a project, so that two states can be compared as plain strings. The save
// is itself an expectation, so calling this and dropping the result still checks that the project
// can be written.
std::string Saved(const MVProject& project) {
    const std::string path = ScratchFolder() + "/Фильм.apj";
    EXPECT_TRUE(SaveProject(path, project));
    return *ReadWholeFile(path);
}

// The active composition is kept as a serial number, not as a pointer, so it has to be set after
// the composition exists. The reference to the composition stays valid when more are added, since
// the vector holds pointers and not the compositions themselves.
std::unique_ptr<MVProject> MakeProject(const std::string& name) {
    auto project = std::make_unique<MVProject>();
    auto& composition = *project->compositions.emplace_back(std::make_unique<MVSourceComposition>(name));
    composition.AppendChild(std::make_unique<MVObjectNull>("Опора"));
    project->activeComposition = composition.Serial();
    return project;
}

// Panes that record their calls.
class Panes : public MVProjectUi {
public:
    mutable std::vector<std::string> calls;

    // Dereferences the composition, so these panes can be used just with projects that have an
    // active one, as those of MakeProject do.
    void ShowComposition(MVSourceComposition* active) override { calls.push_back("show " + active->name); }
    void ReadTimelineField(const LChunk& field) override { calls.push_back("timeline " + field.Text()); }
    // What is written here under tag 7 comes back through ReadTimelineField when the file is
    // loaded with panes.
    void WriteTimeline(LChunkFile& file) const override { file.WriteString(7, "масштаб"); }
};

// Puts the names of all compositions into one flat list, in the order of the compositions. An
// expected list therefore shows the order, but not where one composition ends and the next begins.
std::vector<std::string> GetBookmarkNames(const MVProject& project) {
    std::vector<std::string> names;
    for (const auto& composition : project.compositions) {
        for (const LTimeLineBookmark& bookmark : composition->bookmarks) names.push_back(bookmark.name);
    }
    return names;
}

}  // namespace

TEST(ProjectFile, SavedAgainItIsTheSame) {
    // Lives until the end of the test, so both saves and the load run under it. Russian writes
    // decimals with a comma, which must not find its way into the file or disturb reading.
    const RussianLocale comma;
    const std::string path = ScratchFolder() + "/Фильм.apj";
    const auto project = MakeReferenceProject();
    const Panes panes;
    project->activeComposition = project->compositions[0]->Serial();
    project->compositions[0]->bookmarks = {{"Начало", 0, {255, 0, 0}}, {"Конец", 4000, {0, 128, 255}}};
    project->compositions[1]->bookmarks = {{"Другая", 100, {}}};
    project->mediaBin.Add("/небо.png");
    ASSERT_TRUE(SaveProject(path, *project, {.ui = &panes, .relativePaths = true}));
    const auto bytes = ReadWholeFile(path);

    MVProject loaded;
    std::string uiBlock;
    // Loads without panes. What the panes had written stays in uiBlock as it is and is handed to
    // the next save, or else the second file would lack it and the bytes would differ.
    ASSERT_EQ(LoadProjectKeepingUiBlock(task, path, loaded, uiBlock), LResult::Done);
    ASSERT_TRUE(SaveProjectWithUiBlock(path, loaded, uiBlock, true));
    // Compared inside EXPECT_TRUE, as EXPECT_EQ would print both binary files on failure.
    EXPECT_TRUE(ReadWholeFile(path) == bytes);

    // Checks with an independent reader that every chunk fits exactly into its parent.
    const std::string reader = path + ".py";
    // The script knows the layout by itself: a header of 12 bytes, then nested chunks, then the
    // four letters of the header once more. A chunk has 12 bytes for tag, kind and length, and the
    // length counts the content alone, so the version text with its 5 bytes takes 17. Kind 0 is a
    // container and is read recursively; the assertion at its end fails if a child is too long or
    // too short. Chunk 201 must hold the SHA-1 of the content of chunk 6, so it has to come after
    // it.
    EXPECT_TRUE(WriteWholeFile(reader, R"(
import hashlib, struct, sys
data = open(sys.argv[1], 'rb').read()
assert data[:12] == b'lsdf' + struct.pack('<HIH', 1, 25, 4) and data[-4:] == b'lsdf'
def read(at, end, depth):
    tags, project = [], None
    while at < end:
        tag, kind, length = struct.unpack_from('<HHQ', data, at)
        at += 12
        if depth == 1 and tag == 6: project = data[at:at + length]
        if depth == 1 and tag == 201: assert data[at:at + length] == hashlib.sha1(project).digest()
        elif kind == 0: tags.append((tag, read(at, at + length, depth + 1)))
        else: tags.append((tag, data[at:at + length] if depth < 2 else None))
        at += length
    assert at == end
    return tags if depth < 3 else []
print(read(12, len(data) - 4, 0))
)"));
    // Chunk 201 is checked but not listed. The content of leaves is printed for the two upper
    // levels, deeper ones appear as None, and containers on the third level as empty lists, so
    // that the text doesn't depend on what the reference project contains.
    EXPECT_EQ(RunTool("python3 " + reader + " " + path),
              "[(0, [(1, b'7.55\\x00'), (6, [(26, []), (27, None), (28, None)]), (101, [(200, None), (145, []), (180, "
              "[])])])]\n");
}

TEST(ProjectFile, DamagedFilesLeaveTheProjectAlone) {
    const std::string path = ScratchFolder() + "/Фильм.apj", damagedPath = path + "x";
    const auto other = MakeProject("Другой");
    // A second object, so that something is left to open when the first one is damaged below.
    other->compositions[0]->AppendChild(std::make_unique<MVObjectNull>("Вторая"));
    ASSERT_TRUE(SaveProject(path, *other));
    const std::string bytes = *ReadWholeFile(path);
    const auto open = MakeProject("Открытый");
    const std::string before = Saved(*open);

    // Begins with an empty file and goes on in steps of 13 bytes, which reaches cuts inside
    // headers as well as inside contents without trying each length. The whole file is never among
    // them.
    for (size_t length = 0; length < bytes.size(); length += 13) {
        EXPECT_TRUE(WriteWholeFile(damagedPath, bytes.substr(0, length), -1, false));
        // Without isDamaged the caller accepts no losses, so a cut file is refused altogether. The
        // same open project is used for all attempts, and its bytes are compared once after the
        // loop.
        EXPECT_EQ(LoadProject(task, damagedPath, *open), LResult::Failed) << length;
    }
    EXPECT_EQ(LoadProject(task, path + "none", *open), LResult::Failed);
    EXPECT_TRUE(Saved(*open) == before);

    bool isDamaged = false;
    // The length 4 is given because the literal contains zero bytes, at which a conversion from a
    // plain C string would stop.
    for (const std::string& part : {std::string("\xEE\x03\0\0", 4), std::string("Опора")}) {  // of the first object
        std::string damaged = bytes;
        // Flips one bit, so the byte surely differs afterwards. The search finds the first
        // occurrence, which is why the first object is hit and the second stays whole.
        damaged[bytes.find(part)] ^= 0x10;
        EXPECT_TRUE(WriteWholeFile(damagedPath, damaged));
        EXPECT_EQ(LoadProject(task, damagedPath, *open), LResult::Failed);
        MVProject rest;
        isDamaged = false;
        // Passing isDamaged is how a caller agrees to a partial project: the file refused two
        // lines above now opens, and the flag tells that something was lost. The flag is reset
        // before, so a value from the previous round can't pass for a new one.
        EXPECT_EQ(LoadProject(task, damagedPath, rest, {.isDamaged = &isDamaged}), LResult::Done);
        EXPECT_TRUE(isDamaged);
        EXPECT_EQ(rest.compositions[0]->name, "Другой");
    }

    // The fixed seed gives the same 300 files on each run, so a failure can be repeated.
    std::mt19937 random(5);
    for (int round = 0; round < 300; ++round) {  // damaged files must open as a usable project or not at all
        std::string damaged = bytes;
        for (int i = 0; i < 3; ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
        EXPECT_TRUE(WriteWholeFile(damagedPath, damaged, -1, false));
        // Saving walks through the whole loaded project, which would reveal one that was left half
        // built. A later round then replaces this project in turn, so letting go of it is tried
        // too.
        if (LoadProject(task, damagedPath, *open, {.isDamaged = &isDamaged}) == LResult::Done) Saved(*open);
    }
}

TEST(ProjectFile, OfCutFilesOnlyWhatShowsSomethingIsLeft) {
    const auto project = MakeProject("Сцена");
    const std::string sky = ScratchFolder() + "/небо.png", sea = ScratchFolder() + "/море.png";
    // With the null object from MakeProject this makes three objects, the number expected at the
    // end.
    for (const std::string& file : {sky, sea})
        project->compositions[0]->AppendChild(MVImageSource(file, LImageFormat(PixelBGRA32, 10, 10)).CreateObject());
    const std::string bytes = Saved(*project), path = ScratchFolder() + "/Часть.apj";
    size_t most = 0;
    for (size_t length = 0; length < bytes.size(); length += 7) {
        EXPECT_TRUE(WriteWholeFile(path, bytes.substr(0, length), -1, false));
        bool isDamaged = false;
        MVProject part;
        // Cuts that leave too little to open are passed over. Those that do open must hold at
        // least one object in the first composition, since a project that shows nothing would be
        // of no use as a rescue.
        if (LoadProject(task, path, part, {.isDamaged = &isDamaged}) != LResult::Done) continue;
        const size_t count = part.compositions[0]->Objects().size();
        EXPECT_GT(count, 0u) << length;
        // A path that was cut in the middle must not turn up as a shorter one: a source is there
        // with its full path or not at all.
        for (const MVMediaSource* item : CollectMediaItems(part)) EXPECT_THAT(item->path, testing::AnyOf(sky, sea));
        most = std::max(most, count);
    }
    // Keeps the loop from passing when no cut file opens. The longest cuts lose just the end of
    // the file, and all three objects must come through.
    EXPECT_EQ(most, 3u);
}

TEST(ProjectFile, WhatIsNoProjectOfOurs) {
    const std::string path = ScratchFolder() + "/Фильм.apj";
    // Builds the smallest file that can count as a project: a version text and an empty chunk 6.
    // The chunk with tag 999 stands for something this program doesn't know, which must not
    // prevent loading.
    const auto load = [&](uint16_t format, std::string_view version, bool hasProject) {
        LChunkFile file(25, format);
        file.WriteBytes(1, version, LChunkKind::Text);
        if (hasProject) file.WriteContainer(6, [] {});
        file.WriteString(999, "нечто новое");
        EXPECT_TRUE(file.Save(path));
        MVProject project;
        return LoadProject(task, path, project);
    };
    // Format 3 is older than the 4 written today and still opens, even with an empty project chunk
    // and without a checksum. Each of the next three calls spoils something: a format above 4, an
    // empty version, no chunk 6.
    EXPECT_EQ(load(3, "7.0", true), LResult::Done);
    EXPECT_EQ(load(5, "9.0", true), LResult::Failed) << "of a newer program";
    EXPECT_EQ(load(4, "", true), LResult::Failed);
    EXPECT_EQ(load(4, "7.0", false), LResult::Failed);
}

TEST(ProjectFile, WhereItCantBeSaved) {
    const std::string folder = ScratchFolder(), path = folder + "/Фильм.apj";
    const auto project = MakeProject("Сцена");
    ASSERT_TRUE(SaveProject(path, *project));
    const auto bytes = ReadWholeFile(path);
    // Makes the project differ from the file, so that a save that went through by mistake would
    // show in the bytes.
    project->compositions[0]->name = "Новая сцена";

    // A failed save must keep the old file and clear away whatever it had begun. The count of 1 is
    // the project file itself, so nothing else may be put into this folder before.
    const auto staysAsItWas = [&] {
        EXPECT_FALSE(SaveProject(path, *project));
        EXPECT_TRUE(ReadWholeFile(path) == bytes);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1) << "nothing is left behind";
    };
    {
        // Holds until the end of the block, as does the lock in the next one, so the last save of
        // the test finds neither.
        const FullDisk full(1000);
        staysAsItWas();
    }
    {
        LFile other;  // as if another program had it open
        other.Open(path, LFile::Update);
        other.Lock(true, 0);
        EXPECT_FALSE(SaveProject(path, *project));
        MVProject read;
        EXPECT_EQ(LoadProject(task, path, read), LResult::Failed);
    }
    // The parent is changed too, because a folder can be reached just when the ones above it let
    // the user through.
    const auto permit = [&](std::filesystem::perms permissions) {
        for (const auto& part : {std::filesystem::path(folder), std::filesystem::path(folder).parent_path()}) {
            std::filesystem::permissions(part, permissions);
        }
    };
    // 0555 takes away writing but lets everyone read and pass, so the file can still be compared
    // after the change of user. This must happen before seteuid, as the new user may not change
    // permissions of a folder that isn't his.
    permit(std::filesystem::perms(0555));
    // When the tests don't run as root, this call fails and has no effect; the permissions alone
    // then forbid the save.
    [[maybe_unused]] int ignored = seteuid(65534);  // root may write everywhere
    staysAsItWas();
    // The user has to be root again before the permissions can be restored, and that in turn must
    // happen before the last save.
    ignored = seteuid(0);
    permit(std::filesystem::perms::owner_all);
    // Now that nothing stands in the way the same project is saved, so the failures above came
    // from the obstacles and not from the project.
    EXPECT_TRUE(SaveProject(path, *project));
}

TEST(ProjectFile, PanesComeBack) {
    const std::string path = ScratchFolder() + "/Фильм.apj";
    const auto project = MakeProject("Сцена"), open = MakeProject("Старая");
    Panes panes;
    const LConnection connection = open->willBeReplaced.Connect([&] { panes.calls.push_back("let go"); });
    ASSERT_TRUE(SaveProject(path, *project, {.ui = &panes}));
    ASSERT_EQ(LoadProject(task, path, *open, {.ui = &panes}), LResult::Done);
    // The order matters: the signal comes while the old compositions still exist, so that panes
    // can drop their references; then the new composition is shown, and after that the timeline
    // fields are read, which apply to what is shown.
    EXPECT_THAT(panes.calls, ElementsAre("let go", "show Сцена", "timeline масштаб"));
}

// Their bookmarks are in the ruler, and they have no media bin.
TEST(ProjectFile, OlderOnesGetBookmarksAndABin) {
    const auto project = MakeProject("Сцена");
    project->compositions[0]->AppendChild(MVVideoSource("/море.mp4", LMediaVideoFormat(), 1000).CreateObject());
    project->compositions.push_back(std::make_unique<MVSourceComposition>("Другая"));
    // Today's bytes are turned into an older file in memory. All records but 101 are copied
    // unchanged, and a new 101 is written that holds nothing but the bookmarks.
    const std::string path = ScratchFolder() + "/Фильм.apj", bytes = WriteProject(*project);
    LChunkReader reader;
    // The 25 is the number that the writer below gets as well, and the second value of the header.
    ASSERT_TRUE(reader.Open(LSharedBytes(bytes), 25));
    LChunkFile older(25, 4);
    for (const LChunk& record : reader.Root()) {
        if (record.tag != 101) older.WriteBytes(record.tag, record.data, record.kind);
    }
    // Opens the chunks one inside the other, 101 outermost, and the bookmarks go into 104.
    for (const uint16_t tag : {101, 145, 104}) older.BeginChunk(tag);
    WriteBookmarks(older, {{"Старая", 1000, {1, 2, 3}}});
    ASSERT_TRUE(older.Save(path));

    MVProject read;
    ASSERT_EQ(LoadProject(task, path, read), LResult::Done);
    // The single list of such a file goes to the first composition. If it were copied to both, the
    // name would appear twice here.
    EXPECT_THAT(GetBookmarkNames(read), ElementsAre("Старая"));
    EXPECT_EQ(read.compositions[0]->bookmarks[0].color, (LGuiColor{1, 2, 3}));
    // The bin is filled with the files that objects show, as the file has no list of its own.
    EXPECT_THAT(read.mediaBin.GetPaths(), ElementsAre("/море.mp4"));

    // From now on each composition has its own.
    read.compositions[1]->bookmarks = {{"Новая", 0, {}}};
    ASSERT_TRUE(SaveProject(path, read));
    ASSERT_EQ(LoadProject(task, path, read), LResult::Done);
    // After a save in today's form the first composition's bookmarks must not replace or join
    // those of the second.
    EXPECT_THAT(GetBookmarkNames(read), ElementsAre("Старая", "Новая"));
}

TEST(ProjectFile, MediaFilesAreMadeReadyFirst) {
    // Stands in for the loader of media files. It notes the paths it was asked for and supplies
    // videos of 2000 ms, while the saved objects come from videos of 1000 ms. The result is
    // Cancelled until a test changes it.
    class Media : public MVMediaPreload {
    public:
        LResult LoadFiles(LTaskContext&, const std::vector<std::string>& paths,
                          std::vector<std::unique_ptr<MVMediaSource>>& items) override {
            loaded = paths;
            for (const auto& path : paths)
                items.push_back(std::make_unique<MVVideoSource>(path, LMediaVideoFormat(), 2000));
            return result;
        }
        std::vector<std::string> loaded;
        LResult result = LResult::Cancelled;
    } media;

    const std::string path = ScratchFolder() + "/Фильм.apj";
    const auto project = MakeProject("Сцена"), open = MakeProject("Старая");
    for (const char* file : {"/a.png", "/b.png", "/a.png", "/c.png"}) {
        project->compositions[0]->AppendChild(MVVideoSource(file, LMediaVideoFormat(), 1000).CreateObject());
    }
    ASSERT_TRUE(SaveProject(path, *project));
    // A cancelled preload ends the load with the same result, and it comes early enough that the
    // open project is still untouched.
    EXPECT_EQ(LoadProject(task, path, *open, {.media = &media}), LResult::Cancelled);
    // Four objects but three paths: a file used twice is asked for once, in the order of first
    // use.
    EXPECT_THAT(media.loaded, ElementsAre("/a.png", "/b.png", "/c.png"));
    EXPECT_EQ(open->compositions[0]->name, "Старая");
    media.result = LResult::Done;
    EXPECT_EQ(LoadProject(task, path, *open, {.media = &media}), LResult::Done);
    EXPECT_EQ(open->compositions[0]->name, "Сцена");
    // The length comes from the video that was made ready, 2000, and not from the 1000 in the
    // project file.
    EXPECT_EQ(open->compositions[0]->ListObjects().back()->GetFullDuration(), 2000) << "the file is longer now";
}

TEST(ProjectFile, AnotherProjectBesideTheOpenOne) {
    const std::string path = ScratchFolder() + "/Фильм.apj";
    ASSERT_TRUE(SaveProject(path, *MakeProject("Образец")));
    // Taken after the saved project was made, so this number is higher than those in the file. If
    // loading set the counter back to the numbers it read, the next object would get one that is
    // not above it.
    const MVSerial last = MVObjectNull("").Serial();
    MVProject sample;
    std::string uiBlock;
    ASSERT_EQ(LoadProjectKeepingUiBlock(task, path, sample, uiBlock), LResult::Done);
    EXPECT_GT(MVObjectNull("").Serial(), last) << "no object of the open project gets its number twice";
}

TEST(ProjectFile, SampleNames) {
    // The number behind a known name is kept, but has limits: for the small cloud 10 is translated
    // and 11 is not. Names are matched with upper and lower case, and those not known come back
    // unchanged.
    EXPECT_EQ(TranslateSampleName("cloud7"), "облако7");
    EXPECT_EQ(TranslateSampleName("small cloud10"), "маленькое облако10");
    EXPECT_EQ(TranslateSampleName("small cloud11"), "small cloud11");
    EXPECT_EQ(TranslateSampleName("Cloud7"), "Cloud7");

    const auto sample = MakeProject("Main Composition");
    sample->compositions[0]->Objects()[0].SetName("Tie");
    TranslateSampleNames(*sample);
    EXPECT_EQ(sample->compositions[0]->name, "Главная композиция");
    EXPECT_EQ(sample->compositions[0]->Objects()[0].GetName(), "Галстук");
}

TEST(ProjectItems, RemovedWithWhatShowsThem) {
    const auto project = MakeProject("Композиция 1");
    MVSourceComposition& composition = *project->compositions[0];
    MVSourceComposition& inner =
        *project->compositions.emplace_back(std::make_unique<MVSourceComposition>("Композиция 3"));
    // 1 and 3 are taken, so the gap is filled with 2. Counting the compositions and adding one
    // would give 3, which exists.
    EXPECT_EQ(MakeDefaultCompositionName(*project), "Композиция 2");

    MVObject& shown = composition.AppendChild(inner.CreateObject());
    MVObject& child =
        composition.AppendChild(MVImageSource("/a.png", LImageFormat(PixelBGRA32, 10, 10)).CreateObject());
    // A link to the object that is about to be removed, to see that it is undone and doesn't point
    // to something gone.
    child.GetTransform().LinkParent(&shown.GetTransform());
    EXPECT_EQ(CountCompositionsUsingItem(*project, inner), 1);
    // The inner composition is shown by an object too, but it is no media file and stays out of
    // the list.
    EXPECT_THAT(CollectMediaItems(*project), ElementsAre(child.GetSource()));

    project->activeComposition = inner.Serial();
    // Deletes the composition, so inner may not be used from here on. The objects that show it go
    // with it: of three in the outer one, two remain.
    RemoveItemFromProject(*project, inner);
    EXPECT_EQ(project->GetActiveComposition(), nullptr);
    ASSERT_EQ(project->compositions.size(), 1u);
    EXPECT_EQ(composition.Objects().size(), 2u);
    EXPECT_EQ(child.GetTransform().GetParentTransform(), nullptr);
    RemoveItemFromProject(*project, *child.GetSource());
    EXPECT_EQ(composition.Objects().size(), 1u);
}

TEST(ProjectItems, ShorterCompositions) {
    const auto project = MakeProject("Внешняя");
    MVSourceComposition& composition = *project->compositions[0];
    auto& inner = *project->compositions.emplace_back(
        std::make_unique<MVSourceComposition>("Внутренняя", LAspectRatio{16, 9}, 10'000));
    MVObject& within = inner.AppendChild(std::make_unique<MVObjectNull>("Опора"));
    // The inner composition goes from 10'000 to 4000 and then to 8000 ms. Forwards the end moves:
    // from 3000 on there are 4000 - 3000 = 1000 left. At speed 2 it takes half as long, 4000 / 2 =
    // 2000. Backwards the late moments come first, so the start moves instead: at speed -2 the
    // moment 4000 is reached at (10'000 - 4000) / 2 = 3000. For 8000 that gives 1000, before the
    // start that was chosen, so the old 2000 returns.
    const struct {
        double speed;
        std::pair<int64_t, int64_t> before, shorter, longer;  // the start and the duration
    } cases[] = {{1, {0, 10'000}, {0, 4000}, {0, 8000}},        {1, {3000, 7000}, {3000, 1000}, {3000, 5000}},
                 {2, {0, 5000}, {0, 2000}, {0, 4000}},          {1, {0, 300}, {0, 300}, {0, 300}},
                 {-1, {0, 10'000}, {6000, 4000}, {2000, 8000}}, {-2, {2000, 3000}, {3000, 2000}, {2000, 3000}},
                 {1, {5000, 1500}, {5000, 1500}, {5000, 1500}},  // nothing is left of it, nor of the next one
                 {-1, {1000, 500}, {1000, 500}, {1000, 500}}};
    for (const auto& c : cases) {
        MVObject& shown = composition.AppendChild(inner.CreateObject());
        shown.speed = c.speed;
        std::tie(shown.inPoint, shown.duration) = c.before;
        // A key at 500 ms of the outer composition. It must stay there even when the origin of a
        // reversed clip has to move, which is why the origin is added when the keys are collected
        // below.
        shown.GetTransform().GetPosition().SetKeyAtTime({}, 500);
    }
    within.duration = 9000;
    MVObject& earlier = inner.AppendChild(std::make_unique<MVObjectNull>("Начата раньше"));
    // Runs from -3000 to 7000, so an end at 4000 means a duration of 7000.
    earlier.origin = -3000;
    earlier.duration = 10'000;
    MVObject& later = inner.AppendChild(std::make_unique<MVObjectNull>("Начата позже"));
    later.origin = 2000;
    later.duration = 8000;
    inner.currentTime = 7000;
    SetCompositionDuration(*project, inner, 4000);
    EXPECT_EQ(inner.duration, 4000);
    EXPECT_EQ(inner.currentTime, 4000);
    EXPECT_EQ(within.duration, 4000);
    EXPECT_EQ(earlier.GetEnd(), 4000);
    EXPECT_EQ(later.GetEnd(), 10'000) << "nobody would see that it was cut";
    // This one now goes past the end of the composition, before as well as after the change, and
    // is left alone.
    within.duration = 20'000;
    for (const int64_t duration : {4000, 8000}) {
        SetCompositionDuration(*project, inner, duration);
        EXPECT_EQ(within.duration, 20'000) << "what goes on behind the end may be seen later";
        for (size_t i = 0; i < std::size(cases); ++i) {
            // Index 0 is the null object of MakeProject, so the clip of case i is at i + 1.
            MVObject& shown = composition.Objects()[i + 1];
            const auto& expected = duration == 4000 ? cases[i].shorter : cases[i].longer;
            EXPECT_EQ(std::pair(shown.GetStart(), shown.duration), expected) << i;
            EXPECT_THAT(shown.GetTransform().GetPosition().CollectKeyMilliseconds(shown.origin), ElementsAre(500));
        }
    }
}

TEST(ProjectItems, WhatTheUserHasCutStaysSoWhenItsCompositionGetsLonger) {
    const auto project = MakeProject("Фильм");
    MVSourceComposition& film = *project->compositions[0];
    auto& titles = *project->compositions.emplace_back(
        std::make_unique<MVSourceComposition>("Титры", LAspectRatio{16, 9}, 10'000));
    // Two ways to show that the short length is wanted: the clip is cut further, or another clip
    // is put directly at its end, which it would cover if it grew.
    const std::function<void(MVObject & shown)> changes[] = {
        [](MVObject& shown) { shown.duration = 3000; },
        [&](MVObject& shown) { film.AppendChild(titles.CreateObject()).origin = shown.GetEnd(); },
    };
    for (const auto& change : changes) {
        film.RemoveChildren();
        // Created while the titles are 10'000 ms long, so that the next line shortens it along
        // with them. Untouched, such a clip would grow again; the change in between prevents it.
        MVObject& shown = film.AppendChild(titles.CreateObject());
        SetCompositionDuration(*project, titles, 4000);
        change(shown);
        const int64_t duration = shown.duration;
        SetCompositionDuration(*project, titles, 10'000);
        EXPECT_EQ(shown.duration, duration);
    }
}

TEST(ProjectItems, PartsFollowEachOtherAtAnotherFrameRate) {
    const auto project = MakeProject("Фильм");
    MVSourceComposition& film = *project->compositions[0];
    film.RemoveChildren();
    MVVideoSource recording("запись.mp4", LMediaVideoFormat(LImageFormat(PixelBGR24, 16, 16), 30), 9990);
    constexpr int64_t kCuts[] = {0, 1033, 1066, 2500, 7366, 9990};  // the last part ends with the recording
    constexpr int64_t kStart = 100;
    for (size_t i = 0; i + 1 < std::size(kCuts); ++i) {
        MVObject& part = film.AppendChild(recording.CreateObject());
        // All parts share one origin and differ in their in points, so the same moment of the
        // recording falls on the same time whichever part shows it. The cut from 1033 to 1066 is
        // one frame long at 30 frames per second.
        part.origin = kStart;
        part.inPoint = kCuts[i];
        part.duration = kCuts[i + 1] - kCuts[i];
    }
    film.format.frameRate = 30;
    film.duration = kStart + 9990;
    // The rates are applied one after the other to the same film, so roundings can add up; the
    // tolerance of 65 ms is counted from the original cuts.
    for (const double rate : {24.0, 60000 / 1001.0, 24000 / 1001.0}) {
        SetCompositionFrameRate(*project, film, rate);
        const auto parts = film.Objects();
        for (size_t i = 0; i < parts.size(); ++i) {
            // A start that lies on a frame of the new rate doesn't change when it is rounded to
            // one again.
            EXPECT_EQ(parts[i].GetStart(), TimeOnFrame(static_cast<double>(parts[i].GetStart()), rate));
            EXPECT_NEAR(static_cast<double>(parts[i].GetStart()), static_cast<double>(kStart + kCuts[i]), 65) << rate;
            if (i > 0) EXPECT_EQ(parts[i - 1].GetEnd(), parts[i].GetStart()) << rate;
            EXPECT_EQ(parts[i].origin, parts[0].origin) << rate;  // no part of the recording is skipped or comes twice
        }
        // The last part must still be there in the last frame, or the film would end with an empty
        // picture.
        const int64_t frames = FrameAt(static_cast<double>(film.duration), rate);
        EXPECT_TRUE(film.IsObjectThere(parts[4], TimeOfFrame(frames - 1, rate))) << rate;
    }
}

TEST(ProjectItems, AnotherFrameRateCutsNoClips) {
    const auto project = MakeProject("Фильм");
    MVSourceComposition& film = *project->compositions[0];
    film.RemoveChildren();
    film.duration = 10'000;
    MVVideoSource recording("запись.mp4", LMediaVideoFormat(LImageFormat(PixelBGR24, 16, 16), 30), 8000);
    MVObject& slow = film.AppendChild(recording.CreateObject());
    slow.ChangeSpeed(0.5);  // it ends after the composition
    SetCompositionFrameRate(*project, film, 24000 / 1001.0);
    // 8000 ms at half speed are 16'000, which is 6000 more than the film has. The part behind the
    // end must survive the change.
    EXPECT_EQ(slow.duration, 16'000);
}

// Otherwise, there would be new slides that last a few milliseconds.
TEST(ProjectItems, KeysStayTogetherAtAnotherFrameRate) {
    const auto project = MakeProject("Слайды");
    MVSourceComposition& slides = *project->compositions[0];
    slides.RemoveChildren();
    slides.format.frameRate = 30;
    slides.duration = 10'000;
    MVObject& figure = slides.AppendChild(std::make_unique<MVObjectShape>("Персонаж"));
    MVPointParameter& steps = figure.GetTransform().GetPosition();
    // The last four keys lie on neighbouring frames at 30 frames per second. At 10, a frame lasts
    // 100 ms, as long as all four together, so plain rounding would let some of them coincide.
    for (const double time : {0, 3300, 3333, 3366, 3400}) steps.AddKeyAtTime(time);
    MVObject& second = slides.AppendChild(std::make_unique<MVObjectShape>("Со второго слайда"));
    // Begins at 3300 with a key at its own time 0, the same moment as the second key of the
    // figure.
    second.origin = 3300;
    second.GetTransform().GetPosition().AddKeyAtTime(0);

    for (const double rate : {24000 / 1001.0, 10.0}) {
        SetCompositionFrameRate(*project, slides, rate);
        const std::vector<double> times = steps.CopyKeyTimes();
        EXPECT_EQ(times[1], static_cast<double>(second.GetStart())) << rate;
        EXPECT_EQ(second.GetTransform().GetPosition().CopyKeyTimes()[0], 0) << rate;
        // Looks for a key that isn't later than the one before it. Finding none means that the
        // times still rise strictly and no two keys have merged.
        EXPECT_EQ(std::ranges::adjacent_find(times, std::greater_equal()), times.end()) << rate;
    }
}

// A text that is typed anew on each slide would be seen whole for a frame.
TEST(ProjectItems, ChangesAtOnceStaySoAtAnotherFrameRate) {
    const auto project = MakeProject("Слайды");
    MVSourceComposition& slides = *project->compositions[0];
    slides.RemoveChildren();
    slides.format.frameRate = 30;
    slides.duration = 2000;
    MVNumberParameter& look = slides.AppendChild(std::make_unique<MVObjectShape>("")).GetTransform().GetOpacity();
    // The value rises from 0 to 1 within 999 ms and is back at 0 one millisecond later. The key at
    // 999 lies on no frame: rounded up it would meet the one at 1000, rounded down it would leave
    // a slow fall where there was a jump.
    for (const double start : {0, 1000}) {
        look.SetKeyAtTime(0, start);
        look.SetKeyAtTime(1, start + 999);
    }
    // At all these rates a second is a whole number of frames, so the key at 1000 is already in
    // place each time.
    for (const double rate : {60.0, 25.0, 24.0, 30.0}) {
        SetCompositionFrameRate(*project, slides, rate);
        EXPECT_EQ(look.GetValueAtTime(999), 1) << rate;
        EXPECT_EQ(look.GetValueAtTime(1000), 0) << rate;
    }
}

TEST(LockedFiles, HeldUntilTheyAreLetGo) {
    const std::string path = ScratchFolder() + "/море.mp4";
    EXPECT_TRUE(WriteWholeFile(path, "x"));
    LFileLocker locker;
    // Locking a file again that is already held succeeds, and the second lock needs no second
    // release: one UnlockAllBut without paths frees it below.
    EXPECT_TRUE(locker.Lock(path) && locker.Lock(path));
    EXPECT_FALSE(locker.Lock(path + "x"));
    LFile other;  // as if another program had it open
    EXPECT_FALSE(other.Open(path, LFile::Write));
    locker.UnlockAllBut({path});
    EXPECT_FALSE(other.Open(path, LFile::Write));
    locker.UnlockAllBut({});
    EXPECT_TRUE(other.Open(path, LFile::Write));
    // The file is still open for writing in other, so the exclusion works in this direction too.
    EXPECT_FALSE(locker.Lock(path)) << "somebody writes it";
}
