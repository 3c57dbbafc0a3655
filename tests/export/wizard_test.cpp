/*
 * Walks through the export wizard as a user would, with clicks, typed text and keys, and reads the
 * windows back as text. Run() opens the wizard on the fixture's settings, source and services,
 * lets a script operate it, and tells whether it was accepted. The tests then check what the
 * wizard left in the settings. Several tests call Run() more than once on the same settings, so a
 * later run begins with the results of the earlier one.
 */
#include "export/wizard.h"

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "export/pages/disc_page.h"
#include "export/run/discs.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/support/fake_drive.h"

using platform::Driver;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

// The scripts click controls by these numbers, so they must equal those of the pages. kDevice
// follows kVideoFile and is therefore 1101.
enum Control {
    kFormat = 11011,
    kName = 11101,
    kFolderButton = 11106,
    kOverwrite = 11109,
    kVideoFile = 1100,
    kDevice,
    kPictures = 1103,
    kDisc = 1001,
    kPictureFolder = 1008,
    kDiscName = 11305,
    kDrive = 11307,
};

// Makes the choice of discs available without a real disc page or drive. Its plain page is enough
// for walking back and forth, and no test here gets as far as writing with it.
struct FakeDiscs : MVDiscService {
    bool Serves(MVDestination) const override { return true; }
    std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext& context) override {
        return std::make_unique<LExportWizardPage>(context, MVExportStep::Disc);
    }
    LResult WriteDisc(LWindow*, MVExportJob&) override { return LResult::Failed; }
};

class ExportWizardTest : public DialogsTest {
protected:
    ExportWizardTest() {
        WriteAllPresets();
        // The paths lie in a scratch folder, so a file that a test prepares there decides whether
        // the wizard finds a name taken.
        settings.computer.path = folder + "/clip.mp4";
        settings.portable.path = folder + "/phone.mp4";
        settings.pictures.folder = folder + "/pictures";
    }

    // True if the wizard ended with "Создать".
    bool Run(const std::function<void(Driver&)>& script, bool asksForDestination = false) {
        bool accepted = false;
        Drive([&] { accepted = RunExportWizard(&owner, {settings, source}, services, asksForDestination); }, script);
        return accepted;
    }

    const std::string folder = ScratchFolder();
    MVExportSettings settings;
    MVExportSource source{.size = {1920, 1080}, .duration = 1000};
    MVExportServices services;
};

}  // namespace

TEST_F(ExportWizardTest, LeadsToTheDestination) {
    constexpr int kBack = LWizard::kBack, kNext = kCommandOK;
    // The clicks made in turn, and the destination they must lead to. Going back and choosing
    // again must replace the first choice, as in the third walk, while going back and just
    // continuing must keep it, as in the fourth.
    struct {
        std::vector<int> clicks;
        MVDestination destination;
        bool hasDiscs;
    } const walks[] = {
        {{kNext}, MVDestination::Computer, false},
        {{kDevice}, MVDestination::Portable, false},
        {{kDevice, kBack, kVideoFile}, MVDestination::Computer, false},
        {{kPictures, kBack, kNext}, MVDestination::ImageSequence, false},
        {{kDisc, kNext}, MVDestination::DvdVideo, true},
        {{kDisc, 1300, kBack, kBack, 1000, kDevice}, MVDestination::Portable, true},
    };
    for (const auto& walk : walks) {
        settings.destination = MVDestination::Computer;
        services.discs = walk.hasDiscs ? std::make_shared<FakeDiscs>() : nullptr;
        EXPECT_FALSE(Run(
            [&](Driver& user) {
                for (const int button : walk.clicks) user.click({.tag = button});
                EXPECT_EQ(settings.destination, walk.destination);
                // The button "Создать" shows that the walk has reached the last page. Escape then
                // cancels, which is why Run() is expected to return false.
                EXPECT_THAT(user.tree({}), HasSubstr("Создать"));
                user.key("Escape");
            },
            true));
    }
}

// An existing file is replaced only after a question, and invalid names are refused.
TEST_F(ExportWizardTest, ChecksTheFile) {
    // This file takes the name from the settings, so the wizard proposes "clip 1" instead.
    ASSERT_TRUE(WriteWholeFile(folder + "/clip.mp4", "older"));
    const auto enter = [](Driver& user, const std::string& name) {
        user.click({.tag = kName});
        user.key("Ctrl+A");
        user.type(name);
    };
    EXPECT_TRUE(Run([&](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("clip 1"));
        // A name with a slash, a blank one and one of 300 characters must each leave the wizard
        // open. The next name is typed without a click, so this also fails if the focus does not
        // return to the field.
        for (const std::string& name : {std::string("a/b"), std::string(" "), std::string(300, 'n')}) {
            user.key("Ctrl+A");  // the name has the focus, even after it was refused
            user.type(name);
            EXPECT_THAT(user.tree({}), HasSubstr(name));
            user.key("Return");
            EXPECT_TRUE(platform::modalWindow()) << name;
        }
        enter(user, "clip.mp4");
        EXPECT_THAT(user.tree({}), HasSubstr("Файл уже существует: clip.mp4"));
        // Return without the check box leads to the question, and Escape there goes back to the
        // page. Once the box is checked, the same name is accepted without being asked about.
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Хотите перезаписать"));
        user.key("Escape");
        user.click({.tag = kOverwrite});
        user.key("Return");
    }));
    EXPECT_EQ(settings.computer.path, folder + "/clip.mp4");
    EXPECT_EQ(settings.output.kind, LOutputKind::Mp4);
}

// The user may agree to replace one file, and then change the name to that of another.
TEST_F(ExportWizardTest, ReplacesOnlyTheAgreedFile) {
    // The consent belongs to a name, not to the check box alone. It is given for "clip 1"; adding
    // "2" makes "clip 12", which also exists, so the wizard must ask. After Backspace the name is
    // "clip 1" again, and the last Return passes without a question.
    for (const char* const name : {"/clip 1.mp4", "/clip 12.mp4", "/clip.mov"})
        ASSERT_TRUE(WriteWholeFile(folder + name, "older"));
    EXPECT_TRUE(Run([&](Driver& user) {
        user.click({.tag = kName});
        user.key("Ctrl+A");
        user.type("clip 1");
        user.click({.tag = kOverwrite});
        user.click({.tag = kName});
        user.key("End");
        user.type("2");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Хотите перезаписать"));
        user.key("Escape");
        user.key("End");
        user.key("Backspace");
        user.key("Return");
    }));
    EXPECT_EQ(settings.computer.path, folder + "/clip 1.mp4");

    // In the file panel, the extension chooses the format. The panel asks before a file is replaced.
    settings.output.kind = LOutputKind::None;
    const auto choose = [&](Driver& user, const char* name) {
        user.click({.tag = kFolderButton});
        user.key("Ctrl+A");
        user.type(name);
        user.key("Return");
    };
    EXPECT_TRUE(Run([&](Driver& user) {
        // ".2" is no extension of a video format, so it has to stay part of the name.
        choose(user, "Lesson 1.2");
        EXPECT_THAT(user.tree({}), HasSubstr("Lesson 1.2"));
        choose(user, "clip.mov");
        EXPECT_THAT(user.tree({}), HasSubstr("уже существует"));
        // The question about the existing file comes before the one about the extension. Since the
        // panel has asked already, the final Return must not lead to a second question about
        // replacing.
        user.click({.tag = 2});
        EXPECT_THAT(user.tree({}), HasSubstr("Использовать .mov"));
        user.click({.tag = 3});
        user.key("Return");
    }));
    EXPECT_EQ(settings.computer.path, folder + "/clip.mov");
    EXPECT_EQ(settings.output.kind, LOutputKind::Mov);
}

TEST_F(ExportWizardTest, ChecksTheFolder) {
    // New files can't be created in /proc, not even by an administrator, so the check fails under
    // whichever account the tests run.
    settings.computer.path = "/proc/clip.mp4";
    EXPECT_FALSE(Run([&](Driver& user) {
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Указанная папка не может быть записана в:"));
        // Return closes the message and Escape then cancels the wizard.
        user.key("Return");
        user.key("Escape");
    }));
}

// The extension follows the format, and the proposed name avoids existing files.
TEST_F(ExportWizardTest, NamesFollowTheFormat) {
    // "clip.mp4" is free, so the proposal has to change when .mov is chosen: "clip.mov" is taken
    // and "clip 1.mov" is not.
    ASSERT_TRUE(WriteWholeFile(folder + "/clip.mov", "older"));
    EXPECT_TRUE(Run([&](Driver& user) {
        user.click({.tag = kFormat});
        user.type(".mov");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("clip 1"));
        user.key("Return");
    }));
    EXPECT_EQ(settings.computer.path, folder + "/clip 1.mov");
}

TEST_F(ExportWizardTest, AsksForTheFolderOfPictures) {
    settings.destination = MVDestination::ImageSequence;
    // This file serves two checks: it makes the scratch folder not empty, and its own path can't
    // be used as a folder.
    ASSERT_TRUE(WriteWholeFile(folder + "/file", "older"));
    EXPECT_TRUE(Run([&](Driver& user) {
        const auto enter = [&](const std::string& path) {
            user.click({.tag = kPictureFolder});
            user.key("Ctrl+A");
            user.type(path);
            user.key("Return");
        };
        enter(folder);
        EXPECT_THAT(user.tree({}), HasSubstr("Папка назначения не пустая"));
        user.key("Escape");
        enter(folder + "/file");
        EXPECT_THAT(user.tree({}), HasSubstr("не может быть записана"));
        user.key("Return");
        // Neither "new" nor "pictures" exists, so one consent has to create both levels.
        enter(folder + "/new/pictures");
        EXPECT_THAT(user.tree({}), HasSubstr("Создать ее?"));
        user.key("Return");
    }));
    EXPECT_EQ(settings.pictures.folder, folder + "/new/pictures");
    EXPECT_TRUE(IsFolder(settings.pictures.folder));
    // The wizard has just created the folder, yet the flag must still say that it was not there
    // before.
    EXPECT_FALSE(settings.pictures.folderExists);
}

// Else much of the pictures would be black.
TEST_F(ExportWizardTest, PicturesTakeTheShapeOfTheComposition) {
    settings.destination = MVDestination::ImageSequence;
    settings.pictures.width = 3840;
    settings.pictures.height = 2160;
    // The stored 3840 x 2160 is turned for an upright composition and becomes 3840 x 3840 for a
    // square one, so the long side is kept. The wide composition comes last to show that the
    // square one has not spoiled the stored size: the height must be 2160 again.
    const std::pair<MVExportSource, const char*> runs[] = {
        {{.size = {608, 1080}, .aspect = {9, 16}}, "2160 x 3840 - HD 2160p (4K)"},
        {{.size = {1080, 1080}}, "3840 x 3840"},
        {{.size = {1920, 1080}}, "3840 x 2160 - HD 2160p (4K)"}};
    for (const auto& [composition, shown] : runs) {
        source = composition;
        EXPECT_TRUE(Run([&](Driver& user) {
            EXPECT_THAT(user.tree({}), HasSubstr(shown));
            user.key("Return");
            user.key("Return");  // creates the folder
        }));
    }
    EXPECT_EQ(settings.pictures.height, 2160);
}

// The disc's name also becomes a file name, so it must not lead to another folder.
TEST_F(ExportWizardTest, SetsUpDataDiscs) {
    // Uses the real disc page, as the checks of the name are done there.
    services.discs =
        MakeDiscService([](const MVExportContext& context) { return std::make_unique<LDiscExportPage>(context); });
    settings.destination = MVDestination::DvdData;
    settings.disc.imagePath = folder + "/clip.iso";
    const auto enter = [](Driver& user, const std::string& name) {
        user.click({.tag = kDiscName});
        user.key("Ctrl+A");
        user.type(name);
        user.key("Return");
    };
    EXPECT_TRUE(Run([&](Driver& user) {
        for (const std::string& name : {std::string("../video"), std::string(" "), std::string(300, 'n')}) {
            enter(user, name);
            EXPECT_TRUE(platform::modalWindow()) << name;
        }
        enter(user, "Отпуск");
    }));
    EXPECT_EQ(settings.disc.name, "Отпуск");
    // The name of the image follows the name of the disc, so "clip.iso" is replaced. Without a
    // chosen drive the disc goes to this file.
    EXPECT_EQ(settings.disc.imagePath, folder + "/Отпуск.iso");
    EXPECT_EQ(settings.disc.drive, MVExportSettings::kNoDrive);

    settings.destination = MVDestination::DvdVideo;
    EXPECT_TRUE(Run([&](Driver& user) {
        // A video disc takes a narrower set of characters than a data disc. The wizard therefore
        // proposes the stored "Отпуск" in Latin letters, and refuses it when it is typed as it
        // was. Latin letters, digits, an underscore and a space pass.
        EXPECT_THAT(user.tree({}), HasSubstr("Otpusk"));
        enter(user, "Отпуск");
        EXPECT_THAT(user.tree({}), HasSubstr("только латинские буквы"));
        user.key("Return");
        enter(user, "Summer_24 b");
    }));
    EXPECT_EQ(settings.disc.name, "Summer_24 b");
    settings.destination = MVDestination::DvdData;

    // The drives are given a pointer to the disc, so it is declared first and destroyed last.
    FakeDisc disc;
    const FakeDrives drives({&disc});
    EXPECT_TRUE(Run([&](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("Файл образа"));
        user.click({.tag = kDrive});
        user.type("FAKE");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("FAKE Burner"));
        user.key("Return");
    }));
    // Drives are counted from 0, so this is the first one and not kNoDrive.
    EXPECT_EQ(settings.disc.drive, 0);
}

// The wizard may begin with the kind of disc that was made last.
TEST_F(ExportWizardTest, DvdsHaveTheirOwnTemplates) {
    services.discs =
        MakeDiscService([](const MVExportContext& context) { return std::make_unique<LDiscExportPage>(context); });
    // Starts from a Blu-ray, while the script goes on to a data disc. The format chosen there must
    // end up among the presets for data DVDs, not among those of the kind the wizard began with.
    settings.destination = MVDestination::BlurayVideo;
    settings.disc.imagePath = folder + "/clip.iso";
    EXPECT_TRUE(Run(
        [&](Driver& user) {
            user.click({.tag = kDisc});
            user.click({.tag = 1300});
            user.click({.tag = kFormat});
            user.type(".avi");
            user.key("Return");
            user.key("Return");
        },
        true));
    LOutputSettings stored;
    EXPECT_TRUE(LoadPreset(kDvdDataPresets, kCustomPreset, stored));
    EXPECT_EQ(stored.kind, LOutputKind::Avi);
}

TEST_F(ExportWizardTest, SetsUpVideoDiscs) {
    constexpr int kNtsc = 11309, kNormal = 11313, kCustom = 11315;
    services.discs =
        MakeDiscService([](const MVExportContext& context) { return std::make_unique<LDiscExportPage>(context); });
    settings.destination = MVDestination::DvdVideo;
    settings.disc.name = "Video";
    settings.disc.imagePath = folder + "/Video.iso";
    // One hour in milliseconds. The sizes expected below depend on it.
    source.duration = 3'600'000;
    const auto replace = [](Driver& user, const std::string& text) {
        user.key("Ctrl+A");
        user.type(text);
    };
    EXPECT_TRUE(Run([&](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("3.81GB"));
        user.click({.tag = kNtsc});
        user.click({.tag = kNormal});
        user.click({.tag = kCustom});
        // The keys follow the order of the controls: Down changes the selection, the first Tab
        // goes to the average bit rate and the second to the maximum. The first Return ends this
        // dialog and the second the wizard.
        user.key("Down");  // selects own bit rates
        user.key("Tab");
        replace(user, "12000");
        user.key("Tab");
        replace(user, "9500");
        user.key("Return");
        user.key("Return");
    }));
    const MVExportSettings::DiscVideo& dvd = settings.disc.dvd;
    EXPECT_TRUE(dvd.ntsc && !dvd.wideScreen && !dvd.autoBitrate);
    // Both typed values, 12000 and 9500, are above the limit for a DVD and are reduced to 9000.
    EXPECT_EQ(dvd.averageBitrate, 9000);
    EXPECT_EQ(dvd.maxBitrate, 9000);

    settings.destination = MVDestination::BlurayVideo;
    EXPECT_TRUE(Run([&](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("4.83GB"));
        // The pattern stays within one line, so the text about free space must belong to control
        // 11324 itself.
        EXPECT_THAT(user.tree({}), ContainsRegex("11324 [^\n]*свободно на"));
        user.click({.tag = kCustom});
        // Unlike for the DVD, the bit rate can be typed at once. After Return the page must show
        // the new size before the wizard is accepted.
        replace(user, "25000");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("11.12GB"));
        user.key("Return");
    }));
    LOutputSettings output{.profile = kOutputProfile};
    LMediaVideoFormat format;
    // Turns the choices for the disc into settings for the encoder. This shows that the typed
    // 25000 reaches the output and does not just change the size on the page.
    settings.ApplyDestinationPreset(output, format);
    EXPECT_EQ(output.m2ts.video.bitrate, 25000);
    EXPECT_EQ(format.GetSize(), (LSize{1920, 1080}));
}
