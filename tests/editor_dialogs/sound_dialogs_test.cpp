// Dialogs with options for sounds.
#include "audio/files/headerless.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "editor_dialogs/plugin_presets.h"
#include "editor_dialogs/raw_sound_options.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

using SoundDialogsTest = DialogsTest;

TEST_F(SoundDialogsTest, AskOnlyAboutSoundsThatDontSay) {
    const std::string folder = ScratchFolder();
    // Writes the bytes under the given name and runs the dialog on that path while the script
    // plays the user. The answer is assigned inside Drive, so it is read after Drive has returned.
    const auto ask = [&](const char* name, const char* bytes, const std::function<void(Driver&)>& script) {
        const std::string path = JoinPath(folder, name);
        EXPECT_TRUE(WriteWholeFile(path, bytes));
        LRawSoundAnswer answer{};
        Drive([&] { answer = AskHowSoundIsEncoded(&owner, path); }, script);
        return answer;
    };
    EXPECT_EQ(ask("a.wav", "RIFF....WAVE", [](Driver&) {}), LRawSoundAnswer::NotNeeded);
    // The same extension with other bytes does bring up the dialog below, so the content decides
    // here.
    EXPECT_EQ(ask("a.snd", ".snd", [](Driver&) {}), LRawSoundAnswer::NotNeeded);
    EXPECT_EQ(ask("a.snd", "????", [](Driver& user) { user.key("Escape"); }), LRawSoundAnswer::Cancelled);
    EXPECT_EQ(ask("a.vox", "????",
                  [](Driver& user) {
                      user.grab({}, GalleryPath("raw_sound"));
                      user.key("Tab");
                      // Selecting everything first makes the typed rate replace the text in the
                      // field.
                      user.key("Ctrl+A");
                      user.type("5000 Hz");
                      user.key("Return");  // the rate is too low, so the dialog stays open
                      user.key("Ctrl+A");
                      user.type("6000 Hz");
                      user.key("Return");
                  }),
              LRawSoundAnswer::Chosen);
    // The dialog returns just an answer, so the rate and codec are checked by reading the stored
    // settings back.
    LRawAudioSettings settings = ReadRawAudioSettings(LRawAudioKind::Vox, JoinPath(folder, "a.vox"));
    EXPECT_EQ(settings.sampleRate, 6000);
    EXPECT_EQ(settings.codec, LRawAudioSettings::DialogicAdpcm);
    EXPECT_FALSE(settings.matchSourceSampleRate);
    ask("a.vox", "????", [](Driver& user) {
        user.key("Tab");
        user.key("Ctrl+A");
        // Zero means taking the rate of the source: the flag turns on, and the stored 6000 stays.
        user.type("0");
        user.key("Return");
    });
    settings = ReadRawAudioSettings(LRawAudioKind::Vox, JoinPath(folder, "a.vox"));
    EXPECT_TRUE(settings.matchSourceSampleRate);
    EXPECT_EQ(settings.sampleRate, 6000);
}

TEST_F(SoundDialogsTest, PresetsHaveNamesForFiles) {
    std::optional<std::string> name;
    const auto ask = [&] { name = AskPresetName(&owner); };
    Drive(ask, [](Driver& user) {
        // A slash can't be part of a file name, so a message appears and the proposal drops it:
        // a/b becomes ab.
        user.type("a/b");
        user.key("Return");
        user.key("Return");  // closes the message
        user.key("Return");  // accepts the proposed name
    });
    EXPECT_EQ(name, "ab");
    Drive(ask, [](Driver& user) {
        user.type("   ");
        user.key("Return");
        // Spaces alone make no name. Escape then has to replace the ab of the first run with
        // nullopt.
        user.key("Return");
        user.key("Escape");
    });
    EXPECT_EQ(name, std::nullopt);
}
