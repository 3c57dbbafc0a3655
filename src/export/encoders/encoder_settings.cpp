/*
 * Runs the encoder dialog for the kind of file in the settings, with the texts and the row builder
 * taken from the table of export kinds. The dialog works on a copy, which replaces the caller's
 * settings and is saved only after it is confirmed. A second entry point carries a separately
 * stored lossless choice into the settings before the dialog and reads it back afterwards.
 */
#include "export/encoders/encoder_settings.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "export/export_kinds.h"

namespace {

constexpr char kGifTopic[] = "lgifencodedlg";

// The result points into `settings`, which must outlive it. It is empty for kinds that can't copy
// the video.
std::vector<int*> ListLosslessChoices(LOutputSettings& settings) {
    if (!FindExportKind(settings.kind).canCopy) return {};
    if (settings.kind == LOutputKind::Avi) return {&settings.avi.h264.lossless, &settings.avi.mpeg4.lossless};
    return {&settings.container.video.lossless};
}

}  // namespace

bool ShowEncoderSettingsDialog(LWindow* owner, LOutputSettings& settings, const LSourceSound& sound) {
    const MVExportKind::Dialog& texts = FindExportKind(settings.kind).dialog;
    // The rows and the handlers below refer to this copy, so it has to exist until `Run` returns.
    LOutputSettings edited = settings;
    LSettingsDialog dialog;
    dialog.title = texts.title;
    dialog.rows = texts.listRows(edited, sound);
    if (texts.article) dialog.openHelp = [&texts] { OpenKnowledgeBaseArticle(texts.article); };
    if (edited.kind == LOutputKind::Gif) dialog.openHelp = [] { OpenHelpTopic(kGifTopic); };
    if (texts.hasDefaults) dialog.restoreDefaults = [&edited] { edited.SetKindDefaults(); };
    if (!dialog.Run(owner)) return false;
    settings = edited;
    settings.SaveToProfile();
    return true;
}

bool EditEncoderSettings(LWindow* owner, LOutputSettings& settings, int& lossless, const LSourceSound& sound) {
    LOutputSettings edited = settings;
    // These pointers stay valid through the dialog, since a confirmed dialog assigns to `edited`
    // and doesn't replace the object.
    const std::vector<int*> places = ListLosslessChoices(edited);
    for (int* const place : places) *place = lossless;
    if (!ShowEncoderSettingsDialog(owner, edited, sound)) return false;
    settings = edited;
    const auto chosen = std::ranges::find_if(places, [](const int* place) { return *place >= 0 && *place <= 2; });
    lossless = chosen == places.end() ? 0 : **chosen;
    return true;
}
