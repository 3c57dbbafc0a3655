#include "export/encoders/encoder_settings.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "export/encoders/encoder_rows.h"

namespace {

using Copy = void (*)(LOutputSettings& settings, const LOutputSettings& defaults);

struct EncoderDialog {
    LOutputKind kind;
    const char* title;
    LSettingsRows (*listRows)(LOutputSettings& settings, const LSourceSound& sound);
    int article = 0;              // that helps; 0: none
    Copy copyDefaults = nullptr;  // without it there is no "По умолчанию"
};

constexpr int kContainerArticle = 10289;
constexpr EncoderDialog kDialogs[] = {
    {LOutputKind::Mp4, "Настройки MP4 кодирования", ListContainerRows, kContainerArticle},
    {LOutputKind::M4v, "Настройки M4V", ListContainerRows, kContainerArticle},
    {LOutputKind::Mkv, "Настройки MKV", ListContainerRows, kContainerArticle},
    {LOutputKind::Mov, "Настройки MOV кодирования", ListContainerRows, kContainerArticle},
    {LOutputKind::Flv, "Настройки FLV", ListContainerRows, kContainerArticle},
    {LOutputKind::Ogg, "Настройки Ogv", ListContainerRows, kContainerArticle},
    {LOutputKind::WebM, "Настройки WebM", ListContainerRows, kContainerArticle},
    {LOutputKind::RealMedia, "Настройки RM", ListContainerRows, kContainerArticle},
    {LOutputKind::Swf, "Настройки SWF", ListContainerRows, kContainerArticle},
};
constexpr double kWidth = 640;

std::vector<int*> ListLosslessChoices(LOutputSettings& settings) {
    switch (settings.kind) {
        case LOutputKind::Avi: return {&settings.avi.h264.lossless, &settings.avi.mpeg4.lossless};
        case LOutputKind::Mp4:
        case LOutputKind::Mov:
        case LOutputKind::Mkv: return {&settings.container.video.lossless};
        default: return {};
    }
}

}  // namespace

bool EditEncoderSettings(LWindow* owner, LOutputSettings& settings, const LSourceSound& sound) {
    const EncoderDialog* const found = std::ranges::find(kDialogs, settings.kind, &EncoderDialog::kind);
    if (found == std::end(kDialogs)) return false;
    LOutputSettings edited = settings;
    LSettingsDialog dialog;
    dialog.title = found->title;
    dialog.width = kWidth;
    dialog.rows = found->listRows(edited, sound);
    if (found->article) dialog.openHelp = [found] { OpenKnowledgeBaseArticle(found->article); };
    if (found->copyDefaults) {
        dialog.restoreDefaults = [&edited, found] {
            LOutputSettings defaults;
            defaults.kind = edited.kind;
            defaults.profile = "VideoOutput";
            defaults.SetDefaults();
            found->copyDefaults(edited, defaults);
        };
    }
    if (!dialog.Run(owner)) return false;
    settings = edited;
    settings.SaveToProfile();
    return true;
}

bool EditEncoderSettings(LWindow* owner, LOutputSettings& settings, int& lossless, const LSourceSound& sound) {
    LOutputSettings edited = settings;
    const std::vector<int*> places = ListLosslessChoices(edited);
    for (int* const place : places) *place = lossless;
    if (!EditEncoderSettings(owner, edited, sound)) return false;
    settings = edited;
    const auto chosen = std::ranges::find_if(places, [](const int* place) { return *place >= 0 && *place <= 2; });
    lossless = chosen == places.end() ? 0 : **chosen;
    return true;
}
