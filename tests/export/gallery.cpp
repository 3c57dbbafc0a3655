// Saves pictures of the export's pages and dialogs. QT_SCALE_FACTOR=2 makes them for high-resolution screens.
// GALLERY=folder export_tests --gtest_filter='*Gallery*'
#include "export/encoders/encoder_settings.h"
#include "export/encoders/mp3_options.h"
#include "export/pages/custom_size.h"
#include "export/pages/export_page.h"
#include "export/pages/video_page.h"
#include "export/settings/presets.h"
#include "export/wizard.h"
#include "media/mp3_writer.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

class Gallery : public DialogsTest {
protected:
    // Opens the dialog, lets before bring it into the wanted state, saves the picture and then
    // presses Escape until no modal window is left. One Escape may not do, since a message can lie
    // on top of the dialog, and the dialog has to close for Drive to end.
    void Show(const std::string& file, const std::function<void()>& dialog,
              const std::function<void(Driver&)>& before = {}) {
        Drive(dialog, [&](Driver& user) {
            if (before) before(user);
            user.grab({}, GalleryPath(file));
            while (user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) user.key("Escape");
        });
    }
};

}  // namespace

TEST_F(Gallery, Encoders) {
    for (const LVideoKind& kind : kVideoKinds) {
        LOutputSettings settings;
        settings.SelectProfile(kind.kind, "VideoOutput");
        // The kind's number goes into the file name, so each kind gets a picture of its own.
        Show("encoder" + std::to_string(static_cast<int>(kind.kind)),
             [&] { ShowEncoderSettingsDialog(&owner, settings); });
    }
    LOutputSettings avi, phone;
    avi.SelectProfile(LOutputKind::Avi, "VideoOutput");
    Show(
        "encoder_h264", [&] { ShowEncoderSettingsDialog(&owner, avi); },
        [](Driver& user) { user.click({.tag = 104}); });
    phone.SelectProfile(LOutputKind::ThreeGp, "VideoOutput");
    phone.threeGp.videoCodec = LCodec::Mpeg4;
    Show("encoder_mpeg4", [&] { ShowEncoderSettingsDialog(&owner, phone); });
    LOutputSettings mpeg;
    mpeg.SelectProfile(LOutputKind::Mpeg, "VideoOutput");
    // Return tries to accept the dialog with this bitrate, and the picture shows what is on the
    // screen after that.
    mpeg.mpeg.averageBitrate = 9001;
    Show(
        "encoder_error", [&] { ShowEncoderSettingsDialog(&owner, mpeg); }, [](Driver& user) { user.key("Return"); });
    LMp3EncoderSettings mp3;
    Show("mp3", [&] { RunMp3OptionsDialog(&owner, mp3); });
}

TEST_F(Gallery, CustomSizes) {
    Show("resolution", [&] { RunResolutionDialog(&owner, {640, 480}); });
    // 16.0 keeps the division in floating point; 16 / 9 would be 1.
    Show("resolution_ratio", [&] { RunResolutionDialog(&owner, {1920, 1080}, 16.0 / 9); });
    Show("frame_rate", [&] { RunFrameRateDialog(&owner, 25, false); });
}

TEST_F(Gallery, VideoPage) {
    // Has to come before the page is built, which selects one of these presets by name.
    WriteAllPresets();
    struct Host : LDialog {
        void Build() override {
            page.CreateAndFit(*this);
            page.SelectTemplate("Widescreen TV");
            page.SetFreeSpace("/home", 15'360);
        }
        MVExportSettings settings;
        MVExportSource source{.size = {1920, 1080}, .duration = 60'000};
        // Declared after settings and source, since members are built in this order and the page
        // is given both.
        LVideoFileExportPage page{settings, source, kComputerPresets};
    } host;
    Show("video_page", [&] { host.RunModal(&owner, {.width = 700, .height = 400, .title = "Видео"}); });
}

TEST_F(Gallery, Wizard) {
    WriteAllPresets();
    MVExportSettings settings;
    settings.LoadRemembered("Отпуск");
    const MVExportSource source{.size = {1920, 1080}, .duration = 60'000};
    // Captures settings by reference and passes them on at each call, so the destination set in
    // the loop below reaches the wizard. With asksForDestination false, the wizard has to go by
    // that destination.
    const auto show = [&](const std::string& file, bool asksForDestination) {
        Show(file, [&] { RunExportWizard(&owner, {settings, source}, {}, asksForDestination); });
    };
    show("export_choice", true);
    for (const auto& [destination, file] :
         {std::pair(MVDestination::Computer, "export_file"), std::pair(MVDestination::Portable, "export_device"),
          std::pair(MVDestination::ImageSequence, "export_pictures")}) {
        settings.destination = destination;
        show(file, false);
    }
}
