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
    int article = 0;              // in the help; 0 if there is none
    Copy copyDefaults = nullptr;  // null if the dialog has no button "По умолчанию"
};

// Copies the settings of one kind only.
template <auto member>
void CopyMember(LOutputSettings& settings, const LOutputSettings& defaults) {
    settings.*member = defaults.*member;
}

constexpr int kContainerArticle = 10289;
constexpr EncoderDialog kDialogs[] = {
    {LOutputKind::Avi, "Настройки AVI", ListAviRows, 10249, CopyMember<&LOutputSettings::avi>},
    {LOutputKind::Divx, "Настройки кодирования DIVX", ListDivxRows, 10282, CopyMember<&LOutputSettings::divx>},
    {LOutputKind::Xvid, "Настройки кодирования XVID", ListDivxRows, 10283, CopyMember<&LOutputSettings::xvid>},
    {LOutputKind::WindowsMedia, "Настройки Windows Media", ListWindowsMediaRows, 10069,
     CopyMember<&LOutputSettings::windowsMedia>},
    {LOutputKind::Mpeg, "Настройки MPEG", ListMpegRows, 10080, CopyMember<&LOutputSettings::mpeg>},
    {LOutputKind::ThreeGp, "Настройки 3GP", ListThreeGpRows, 10086, CopyMember<&LOutputSettings::threeGp>},
    {LOutputKind::Dvd, "Настройки DVD видео", ListDvdRows, 10166, CopyMember<&LOutputSettings::dvd>},
    {LOutputKind::M2ts, "Настройки кодирования видео Blu-ray", ListM2tsRows, 10258, CopyMember<&LOutputSettings::m2ts>},
    {LOutputKind::Dv, "Настройки кодирования DV", ListDvRows, 10255, CopyMember<&LOutputSettings::dv>},
    {LOutputKind::Dpg, "Настройки DPG", ListDpgRows, 0, CopyMember<&LOutputSettings::dpg>},
    {LOutputKind::Amv, "Настройки кодирования AMV", ListAmvRows, 10261, CopyMember<&LOutputSettings::amv>},
    {LOutputKind::Gif, "Настройки кодирования GIF", ListGifRows},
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
// The dialog of all other kinds.
constexpr EncoderDialog kFrameDialog = {LOutputKind::None, "Опции вывода видео", ListFrameRows, 10070};

constexpr char kGifTopic[] = "lgifencodedlg";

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

bool ShowEncoderSettingsDialog(LWindow* owner, LOutputSettings& settings, const LSourceSound& sound) {
    const EncoderDialog* found = std::ranges::find(kDialogs, settings.kind, &EncoderDialog::kind);
    if (found == std::end(kDialogs)) found = &kFrameDialog;
    LOutputSettings edited = settings;
    LSettingsDialog dialog;
    dialog.title = found->title;
    dialog.rows = found->listRows(edited, sound);
    if (found->article) dialog.openHelp = [found] { OpenKnowledgeBaseArticle(found->article); };
    if (edited.kind == LOutputKind::Gif) dialog.openHelp = [] { OpenHelpTopic(kGifTopic); };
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
    if (!ShowEncoderSettingsDialog(owner, edited, sound)) return false;
    settings = edited;
    const auto chosen = std::ranges::find_if(places, [](const int* place) { return *place >= 0 && *place <= 2; });
    lossless = chosen == places.end() ? 0 : **chosen;
    return true;
}
