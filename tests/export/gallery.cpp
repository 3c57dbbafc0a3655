// The export's dialogs as people see them: GALLERY=folder export_tests --gtest_filter='*Gallery*' writes the pictures
// there, with QT_SCALE_FACTOR=2 those of a fine screen.
#include "export/encoders/encoder_settings.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

class Gallery : public DialogsTest {
protected:
    void Show(const std::string& file, LOutputKind kind) {
        LOutputSettings settings;
        settings.SelectProfile(kind, "VideoOutput");
        Drive([&] { EditEncoderSettings(&owner, settings); },
              [&](Driver& user) {
                  user.grab({}, GalleryPath(file));
                  user.key("Escape");
              });
    }
};

}  // namespace

TEST_F(Gallery, Encoders) {
    for (int kind = 0; kind <= static_cast<int>(LOutputKind::Apng); ++kind) {
        LOutputSettings settings;
        settings.SelectProfile(static_cast<LOutputKind>(kind), "VideoOutput");
        Show("encoder" + GetOutputExtension(settings) + std::to_string(kind), settings.kind);
    }
}
