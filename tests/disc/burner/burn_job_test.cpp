/*
 * Burns a small disc image to fake drives and compares the commands, bytes and status that come of
 * it. The fixture puts `other` at number 0 and `disc` at number 1, chooses drive 1 and saves the
 * options, since LDiscBurnJob is given only the content and the type of disc. A test describes the
 * medium by assigning a new FakeDisc, calls Burn, then reads the status, error, log and bytes.
 * FastTask takes the waiting out of a burn and can stop it after a given number of calls.
 */
#include "disc/burner/burn_job.h"

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "disc/burner/drive_list.h"
#include "disc/image/udf.h"
#include "tests/support/fake_drive.h"
#include "tests/support/scratch.h"

using namespace testing;

namespace {

// Doesn't really sleep: only adds up the time.
class FastTask : public LPlainTaskContext {
public:
    explicit FastTask(int callsUntilStop = INT32_MAX) : calls_(callsUntilStop) {}
    // The call that brings the count to 0 returns true, and so does each one after it: starting
    // from 3, the answers are false, false, true, true. Testing for 0 first keeps the count from
    // going below it. Sleep uses up a call as well.
    bool ShouldStop() override { return calls_ == 0 || --calls_ == 0; }
    bool Sleep(uint32_t ms) override {
        slept += ms;
        return ShouldStop();
    }

    uint64_t slept = 0;

private:
    int calls_;
};

class BurnJobTest : public Test {
protected:
    BurnJobTest() {
        const std::string video = ScratchFolder() + "/video.mp4";
        // A long run of one letter is easy to find in the written bytes, wherever the file system
        // puts the file.
        EXPECT_TRUE(WriteWholeFile(video, std::string(300'000, 'f')));
        content.Root().AddFile(video);
        options.drive = 1;
        // Keeps "load" and "eject" out of the logs that most tests compare.
        options.loadEject = false;
        options.Save();
    }

    // Saves the options first, so a test may change them right up to this call. The job doesn't
    // outlive the call, hence the copies of its status and error text.
    LResult Burn(LDiscType type = LDiscType::JolietDvd) {
        options.Save();
        LDiscBurnJob job(content, type);
        const LResult result = job.Run(task);
        status = job.GetStatus();
        error = job.GetErrorText();
        return result;
    }

    FakeDisc other, disc;
    // Holds pointers to both discs, so they must be declared before it.
    FakeDrives drives{{&other, &disc}};
    FastTask task;
    LDiscCompilation content{"Фильм"};
    LDiscDriveOptions options;
    LBurnStatus status;
    std::string error;
};

}  // namespace

// Writes the same bytes as into an image file, with the commands that each kind of disc needs, and only to the chosen
// drive.
TEST_F(BurnJobTest, WritesEachKindOfDisc) {
    const std::string image = ScratchFolder() + "/disc.iso";
    struct {
        const char* name;
        uint16_t profile;
        bool isErasable;
        LDiscType type;
        // The commands in the order of the log, which puts a space after each one, the last
        // included.
        const char* steps;
    } const kinds[] = {
        {"CD-R", 0x09, false, LDiscType::JolietCd, "reserve write close1 close2 "},
        {"DVD-R", 0x11, false, LDiscType::JolietDvd, "reserve write close1 close2 "},
        {"DVD-RW", 0x14, true, LDiscType::JolietDvd, "reserve write close1 "},
        {"DVD+R", 0x1B, false, LDiscType::JolietDvd, "reserve write close1 close5 "},
        {"DVD+RW", 0x1A, true, LDiscType::JolietDvd, "format write close3 "},
        {"BD-R", 0x41, false, LDiscType::JolietBluray, "reserve write close6 "},
        {"BD-RE", 0x43, true, LDiscType::JolietBluray, "format write "},
    };
    for (const auto& kind : kinds) {
        SCOPED_TRACE(kind.name);
        // Assigning in place clears the log and the bytes but keeps the address that the drives
        // point to.
        disc = {.profile = kind.profile, .isErasable = kind.isErasable};
        EXPECT_EQ(Burn(kind.type), LResult::Done) << BurnErrorText(status.code) << status.text;
        EXPECT_EQ(disc.log, kind.steps);
        EXPECT_THAT(disc.bytes, HasSubstr(std::string(300'000, 'f')));
        EXPECT_EQ(other.log, "");
    }
}

TEST_F(BurnJobTest, TellsWhyADiscIsNotWritten) {
    // Burn writes a DVD by default, which makes a BD-R the wrong kind of disc. 100 sectors of 2048
    // bytes hold 204'800 bytes, less than the 300'000 of the file alone.
    struct {
        const char* name;
        std::function<void()> prepare;
        LBurnCode code;
    } const cases[] = {
        {"no such drive", [&] { options.drive = 5; }, LBurnCode::NoDrive},
        {"no disc", [&] { disc.isThere = false; }, LBurnCode::NoDisc},
        {"full disc", [&] { disc.state = 2; }, LBurnCode::DiscNotBlank},
        {"rewritable disc with data", [&] { disc = {.profile = 0x14, .state = 2, .isErasable = true}; },
         LBurnCode::DiscNotBlank},
        {"another kind of disc", [&] { disc.profile = 0x41; }, LBurnCode::DiscIsNoDvd},
        {"too small a disc", [&] { disc.sectors = 100; }, LBurnCode::NoSpace},
        {"bad address",
         [&] {
             // A refusal is the SCSI sense key, the additional code and its qualifier, and how
             // many times the drive answers with them.
             disc.refusals[LMmc::WriteStreaming] = {5, 0x21, 2, 1};
         },
         LBurnCode::BadWriteAddress},
        {"bad sector",
         [&] {
             disc.refusals[LMmc::WriteStreaming] = {3, 0x0C, 0, 1};
         },
         LBurnCode::WriteFailed},
        {"unreadable twice",
         [&] {
             // Refused once, the same write is repeated and succeeds, see GetsOverWhatPasses; the
             // second refusal ends the burn.
             disc.refusals[LMmc::WriteStreaming] = {3, 0x57, 0, 2};
         },
         LBurnCode::CannotReadKeyArea},
    };
    for (const auto& [name, prepare, code] : cases) {
        SCOPED_TRACE(name);
        // The previous case may have changed the disc or the drive number, so both are put back
        // before the next one is prepared.
        disc = {};
        options.drive = 1;
        prepare();
        EXPECT_EQ(Burn(), LResult::Failed);
        EXPECT_EQ(status.code, code) << BurnErrorText(status.code) << status.text;
    }
}

TEST_F(BurnJobTest, TellsOfDiscsThatCannotBeErased) {
    options.eraseRewritable = true;
    constexpr uint16_t kDvdRw = 0x14, kDvdPlusRw = 0x1A, kBdRe = 0x43;
    const std::pair<uint16_t, LMmc> kinds[] = {
        {kDvdRw, LMmc::Blank}, {kDvdPlusRw, LMmc::FormatUnit}, {kBdRe, LMmc::FormatUnit}};
    for (const auto& [profile, command] : kinds) {
        disc = {.profile = profile, .bytes = std::string(100'000, 'o'), .state = 2, .isErasable = true};
        // Nine refusals, so that a repeated command is refused as well. Nothing may be written
        // after that, hence the empty log.
        disc.refusals[command] = {3, 0x51, 0, 9};
        EXPECT_EQ(Burn(profile == kBdRe ? LDiscType::JolietBluray : LDiscType::JolietDvd), LResult::Failed);
        EXPECT_EQ(status.code, LBurnCode::EraseFailed) << BurnErrorText(status.code);
        EXPECT_EQ(disc.log, "");
    }
}

TEST_F(BurnJobTest, GetsOverWhatPasses) {
    // The whole file must reach the disc in spite of these. The sense key alone doesn't decide: a
    // write refused with 5 and 0x24 is done in another way, while 5 and 0x21 is fatal in
    // TellsWhyADiscIsNotWritten.
    const std::pair<LMmc, FakeDisc::Refusal> troubles[] = {
        {LMmc::TestUnitReady, {2, 0x04, 1, 5}},   // not ready yet
        {LMmc::TestUnitReady, {6, 0x28, 0, 2}},   // the disc was changed
        {LMmc::WriteStreaming, {5, 0x24, 0, 1}},  // streaming isn't supported
        {LMmc::WriteStreaming, {3, 0x57, 0, 1}},  // one temporary error
        {LMmc::ReserveTrack, {3, 0x0C, 0, 1}},   {LMmc::ModeSelect, {5, 0x26, 0, 1}},
    };
    for (const auto& [command, refusal] : troubles) {
        disc = {.refusals = {{command, refusal}}};
        EXPECT_EQ(Burn(), LResult::Done) << static_cast<int>(command) << " " << BurnErrorText(status.code)
                                         << status.text;
        EXPECT_THAT(disc.bytes, HasSubstr(std::string(300'000, 'f')));
    }
}

// A rewritable disc may be larger than the image, and some readers of UDF look for an anchor at the end of the disc.
TEST_F(BurnJobTest, EndsRewritableDiscsWithAnchors) {
    const std::pair<uint16_t, LDiscType> kinds[] = {{0x1A, LDiscType::UdfDvd}, {0x43, LDiscType::UdfBluray}};
    for (const auto& [profile, type] : kinds) {
        disc = {.profile = profile, .sectors = 5000, .isErasable = true, .backgroundFormat = 3};
        ASSERT_EQ(Burn(type), LResult::Done) << BurnErrorText(status.code) << status.text;
        // The disc has to be filled up to its last sector, far beyond the 300'000 bytes of the
        // file.
        ASSERT_GE(disc.bytes.size(), size_t{disc.sectors} * kDiscSector);
        // With 5000 sectors these are 256, 4743 and 4999. Each expected anchor is made for its own
        // sector, so the same bytes repeated in all three places wouldn't do.
        for (const uint32_t sector : {256U, disc.sectors - 257, disc.sectors - 1}) {
            const std::string anchor = MakeUdfAnchor(GetDiscTypeInfo(type).udfRevision, sector);
            EXPECT_EQ(disc.bytes.substr(size_t{sector} * kDiscSector, anchor.size()), anchor) << sector;
        }
    }
}

// Drives keep their numbers: the remaining one doesn't become number 0.
TEST_F(BurnJobTest, TakesNoOtherDriveWhenTheChosenOneIsUnplugged) {
    // The null pointer leaves number 0 without a drive, while `disc` stays at number 1.
    const FakeDrives left({nullptr, &disc});
    ASSERT_EQ(ScanDrives(task).size(), 1U);
    EXPECT_EQ(ScanDrives(task)[0].number, 1);
    options.drive = 0;
    EXPECT_EQ(Burn(), LResult::Failed);
    EXPECT_EQ(status.code, LBurnCode::NoDrive);
    EXPECT_EQ(disc.log, "");
}

TEST_F(BurnJobTest, ErasesWhenTold) {
    // Without the option below, a used DVD-RW like this one is refused as not blank.
    disc = {.profile = 0x14, .bytes = std::string(100'000, 'o'), .state = 2, .isErasable = true};
    options.eraseRewritable = true;
    EXPECT_EQ(Burn(), LResult::Done) << BurnErrorText(status.code);
    EXPECT_TRUE(disc.log.starts_with("blank reserve write")) << disc.log;
}

TEST_F(BurnJobTest, ChecksAndEjectsAsTheOptionsSay) {
    struct {
        bool verify, ejects;
        // Where the disc reads back wrong. 200'000 lies within the written file, and SIZE_MAX is
        // beyond the end of the disc.
        size_t scratch;
        LBurnCode code;
        const char* steps;
    } const cases[] = {
        {true, false, SIZE_MAX, LBurnCode::Done, "reserve write close1 close5 "},
        {true, false, 200'000, LBurnCode::VerifyFailed, "reserve write close1 close5 "},
        {false, false, 200'000, LBurnCode::Done, "reserve write close1 close5 "},
        {false, true, SIZE_MAX, LBurnCode::Done, "load reserve write close1 close5 eject "},
        {true, true, SIZE_MAX, LBurnCode::Done, "load reserve write close1 close5 eject load eject "},
    };
    // A scratch is noticed only when verifying. With ejecting on, the disc goes out and in again
    // before it is verified, which explains the "eject load eject" of the last row.
    for (const auto& [verify, ejects, scratch, code, steps] : cases) {
        SCOPED_TRACE(steps);
        disc = {.scratch = scratch};
        options.verify = verify;
        options.loadEject = ejects;
        EXPECT_EQ(Burn(), code == LBurnCode::Done ? LResult::Done : LResult::Failed);
        EXPECT_EQ(status.code, code) << BurnErrorText(status.code) << status.text;
        EXPECT_EQ(disc.log, steps);
    }
}

TEST_F(BurnJobTest, RefusesBootImagesThatAreTooLarge) {
    options.bootable = true;
    options.bootImage = ScratchFolder() + "/boot.img";
    ASSERT_TRUE(WriteWholeFile(options.bootImage, "boot"));
    EXPECT_EQ(Burn(), LResult::Done);
    // Makes the file 40 MB long without writing any data. The burn before it shows that a small
    // boot image is accepted.
    ASSERT_EQ(truncate(options.bootImage.c_str(), 40'000'000), 0);
    EXPECT_EQ(Burn(), LResult::Failed);
    // The text is checked too, because Failed alone could have another cause.
    EXPECT_THAT(error, HasSubstr("boot.img\" слишком большой"));
}

// The drive may be connected after the options were stored.
TEST(DriveOptions, EjectDiscsEvenIfThereIsNoDrive) {
    // Options saved by other tests would otherwise be loaded in place of the default that is
    // checked here.
    DeleteSettingSection("CDRecorder");
    const FakeDrives none({});
    LDiscDriveOptions options;
    options.Load();
    EXPECT_TRUE(options.loadEject);
}

TEST_F(BurnJobTest, CanBeCancelledAtEveryStage) {
    int calls = 1;
    // Steps by one up to 10 and then by about a tenth more each time: 10, 12, 14, 16, 18, 20, 23.
    // The first calls are thus tried one by one, and the number of burns stays small.
    for (; calls < 5000; calls += 1 + calls / 10) {
        disc = {};
        options.Save();
        FastTask stopping(calls);
        // Burn can't be used here, as it runs the job with the fixture's own task.
        LDiscBurnJob job(content, LDiscType::JolietDvd);
        const LResult result = job.Run(stopping);
        if (result == LResult::Done) break;
        EXPECT_EQ(result, LResult::Cancelled) << calls << BurnErrorText(job.GetStatus().code);
    }
    // A burn that hardly ever asks whether to stop would be Done too early for this bound, and one
    // that never gets done would break the next.
    EXPECT_GT(calls, 10);
    EXPECT_LT(calls, 5000);
}

TEST_F(BurnJobTest, ListsDrivesAndTheirDiscs) {
    other.isThere = false;
    disc.profile = 0x43;
    const std::vector<LDiscDriveRecord> found = ScanDrives(task);
    ASSERT_EQ(found.size(), 2U);
    EXPECT_EQ(found[0].media, LMediaKind::None);
    // What a drive can do is known even while it has no disc.
    EXPECT_TRUE(found[0].caps.bluray);
    EXPECT_EQ(found[1].media, LMediaKind::BdRe);
    EXPECT_TRUE(found[1].isBlank);
    EXPECT_EQ(found[1].product, "Burner");
    EXPECT_EQ(disc.log + other.log, "") << "a look changes nothing";
}
