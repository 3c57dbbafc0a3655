/*
 * Operates the recording dialog by keys and clicks, with simulated sound devices, and checks the
 * files that result. Run opens the dialog by its command while a script plays the user; each
 * script ends with Escape, which closes it. Finished recordings arrive as AddFiles requests, which
 * the fixture collects in `recorded`. Settings carry the folder, the name and an interrupted
 * recording from one opening to the next, so tests write them before the dialog opens.
 */
#include <filesystem>
#include <thread>

#include "audio/files/open.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "editor/command_ids.h"
#include "editor/messages.h"
#include "panels/record/record_audio_dialog.h"
#include "platform/audio.h"
#include "platform/loop.h"
#include "platform/window.h"
#include "tests/audio/sounds.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::ElementsAre;
using namespace std::chrono_literals;

namespace {

// Tags of controls in the dialog, which must be the same there. Those without a value count on, so
// kTime is 7013.
enum Control { kRecord = 7010, kPause, kStop, kTime, kDevice = 7031, kName = 7038 };

class RecordAudioTest : public DialogsTest {
protected:
    RecordAudioTest() {
        // Sound passes twenty times as fast as real time, which keeps the tests short.
        platform::setAudioClock({.speed = 20});
        // Must be written before the dialog opens, or it would record into another folder than
        // Path expects.
        WriteSetting("RecordAudioDialog", "SaveToFolder", folder);
        session.commands.Add(ListRecordingCommands(owner));
        added = session.requests.Take<editor::AddFiles>([this](const editor::AddFiles& files) {
            for (const std::string& path : files.paths) recorded.push_back(path);
        });
    }
    // The audio clock is shared by the whole program, so it is reset for the tests that follow.
    ~RecordAudioTest() override { platform::setAudioClock({}); }

    void Run(const std::function<void(Driver&)>& script) {
        Drive([this] { session.commands.Run(session, kCmdRecordSound); }, script);
    }
    // Waits until the displayed time changes.
    void Listen(Driver& user) {
        // Looks every 5 ms, up to 2000 times, so it gives up after about ten seconds. The check at
        // the end then reports a time that stood still.
        const std::string before = user.tree({.tag = kTime});
        for (int i = 0; i < 2000 && user.tree({.tag = kTime}) == before; ++i) std::this_thread::sleep_for(5ms);
        EXPECT_NE(user.tree({.tag = kTime}), before);
    }
    std::string Path(const std::string& name) { return JoinPath(folder, name, ".wav"); }

    const std::string folder = ScratchFolder();
    MVEditorSession session;
    LConnection added;
    std::vector<std::string> recorded;
};

}  // namespace

TEST_F(RecordAudioTest, GoesOnAfterAPause) {
    Run([&](Driver& user) {
        user.key("Space");
        Listen(user);
        user.key("Space");
        const std::string paused = user.tree({.tag = kTime});
        // At twentyfold speed this is two seconds of sound, enough to change the displayed time if
        // the recording still ran.
        std::this_thread::sleep_for(100ms);
        EXPECT_EQ(user.tree({.tag = kTime}), paused);
        user.key("Space");
        Listen(user);
        user.click({.tag = kStop});
        EXPECT_THAT(recorded, ElementsAre(Path("Мое аудио")));
        user.key("Escape");
    });
    const LSoundSource sound = OpenSoundFile(Path("Мое аудио"));
    ASSERT_GT(sound->GetLength(), 5000);
    const Samples samples = ReadSamples(sound, sound->GetLength());
    EXPECT_NEAR(*std::ranges::max_element(samples), 1 << 18, 1000);  // half the full scale
}

TEST_F(RecordAudioTest, ClosingKeepsWhatWasRecorded) {
    // The second recording finds the name taken and gets a number, so the first file isn't
    // overwritten.
    for (int i = 0; i < 2; ++i) {
        Run([&](Driver& user) {
            user.key("Space");
            Listen(user);
            user.key("Escape");
        });
    }
    EXPECT_THAT(recorded, ElementsAre(Path("Мое аудио"), Path("Мое аудио - 0001")));
}

TEST_F(RecordAudioTest, WhatAKilledProgramHasRecordedIsOffered) {
    // The setting names the file being recorded. If there is no such file, there is nothing to
    // offer.
    WriteSetting("RecordAudioDialog", "RunningRecording", Path("нет"));
    EXPECT_FALSE(OfferInterruptedRecording(session, owner)) << "the file is gone";
    Run([&](Driver& user) {
        user.key("Space");
        Listen(user);
        const std::string running = ReadSetting("RecordAudioDialog", "RunningRecording");
        // Copied in the middle of the recording, the file is in the state that a killed program
        // would leave.
        std::filesystem::copy_file(running, Path("killed"));
        user.key("Escape");
    });
    // Forgets the recording that ended normally, so that only the offered one is counted below.
    recorded.clear();
    EXPECT_EQ(ReadSetting("RecordAudioDialog", "RunningRecording"), "") << "it has ended as usual";
    WriteSetting("RecordAudioDialog", "RunningRecording", Path("killed"));
    // The offer is a question that waits for an answer, so it needs a script that accepts it with
    // Return.
    Drive([&] { EXPECT_TRUE(OfferInterruptedRecording(session, owner)); }, [](Driver& user) { user.key("Return"); });
    EXPECT_THAT(recorded, ElementsAre(Path("killed")));
    EXPECT_FALSE(OfferInterruptedRecording(session, owner)) << "once is enough";
}

TEST_F(RecordAudioTest, SaysWhatIsMissing) {
    Run([&](Driver& user) {
        user.click({.tag = kName});
        user.key("Ctrl+A");
        // This can't be a file name, so the dialog proposes another.
        user.type("..//");
        user.click({.tag = kRecord});
        user.key("Escape");  // declines the name that is proposed instead
        user.key("Return");
        user.key("Escape");
    });
    platform::setAudioClock({.unplugged = true});
    Run([&](Driver& user) {
        user.click({.tag = kRecord});
        user.key("Escape");  // closes the tip
        user.key("Escape");
    });
    EXPECT_TRUE(recorded.empty());
}

TEST_F(RecordAudioTest, UnderstandsWhatUsersType) {
    const std::string home = GetUserFolder(LUserFolder::Home), music = GetUserFolder(LUserFolder::Music);
    // A path with "~" starts at the home folder, a relative one at the music folder. The name
    // already ends in ".wav" and must not get the ending twice.
    for (const char* const typed : {"~/rec", "rec"}) {
        WriteSetting("RecordAudioDialog", "SaveToFolder", typed);
        WriteSetting("RecordAudioDialog", "AudioFileName", "voice.wav");
        Run([&](Driver& user) {
            user.key("Space");
            Listen(user);
            user.key("Escape");
        });
    }
    EXPECT_THAT(recorded, ElementsAre(home + "/rec/voice.wav", music + "/rec/voice.wav"));
    // The fixture sets the folder anew for each test but not the name. Left behind, "voice" would
    // replace the default name that other tests expect.
    DeleteSetting("RecordAudioDialog", "AudioFileName");
}

TEST_F(RecordAudioTest, SaysAtOnceThatTheDiskIsFull) {
    constexpr int64_t room = 300'000;
    const auto isTold = [] { return platform::modalWindow() && platform::modalWindow()->title() == "Morvane"; };
    Run([&](Driver& user) {
        // Limits the space only while the script runs.
        const FullDisk disk(room);
        user.key("Space");
        EXPECT_TRUE(user.waitFor(isTold));
        user.key("Return");
        // What had room on the disk is kept and added to the project after the message.
        EXPECT_TRUE(user.waitFor([&] { return !recorded.empty(); }));
        user.key("Escape");
    });
    ASSERT_THAT(recorded, ElementsAre(Path("Мое аудио")));
    // At four bytes a frame, 300,000 bytes hold 75,000 frames. The tolerance leaves room for what
    // isn't sound and for a last incomplete block.
    EXPECT_NEAR(static_cast<double>(OpenSoundFile(recorded[0])->GetLength()), room / 4, 5000);
}

TEST_F(RecordAudioTest, RemembersADeviceThatIsUnplugged) {
    WriteSetting("Settings", "RecordDevice", "Line in");
    platform::setAudioClock({.unplugged = true});
    // Opening and closing the dialog without the device must not replace the stored choice by
    // another.
    Run([&](Driver& user) { user.key("Escape"); });
    EXPECT_EQ(ReadSetting("Settings", "RecordDevice"), "Line in");
}
