/*
 * Lets the user choose a fill or a template image as the background of a composition. The fill
 * editor holds the kind and the colours, while the pattern's radio button, the template list and
 * the preview belong to the page, so OnCommand has to keep the two groups in step. LoadTemplate
 * replaces image_, ShowImage draws it, and OnOK puts it into the settings that the page shares
 * with the rest of the dialog.
 */
#include "editor_dialogs/composition/composition_background_page.h"

#include "corelib/crypto/sha1.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "editor_dialogs/fill/background_templates.h"
#include "paint/image_painter.h"
#include "platform/look.h"

namespace {

enum Control {
    kFill = 106,
    // The fill editor takes kControlCount ids from kFill on, so the page's own ids start after
    // them.
    kPattern = kFill + MVFillEditor::kControlCount,
    kTemplate,
    kPreview,
};

constexpr double kRowHeight = platform::look::kHeight;
constexpr platform::Size kPreviewSize{144, 81};
constexpr char kPatterns[] = "BackgroundPatterns";  // the section that tells which template an image comes from

// The key depends on the PNG bytes alone, so the same image finds its template again in whichever
// composition it is used.
std::string GetPatternKey(const MVEmbeddedImage& image) {
    std::string key;
    // The cast matters where char is signed: the byte 0xAB gives "ab", but without the cast it
    // would be extended to "ffffffab".
    for (const char byte : Sha1(image.GetPng())) AppendFormat(key, "%02x", static_cast<uint8_t>(byte));
    return key;
}

}  // namespace

void LCompositionBackgroundPage::Build() {
    fill_.Create(*this, kFill, {.title = "Заливка фона:", .none = "Без фона"});
    CreateRadioButton(kPattern, "Узор");
    CreatePullDownList(kTemplate);
    AddPullDownItems(kTemplate, GetBackgroundTemplateNames());
    SetToolTip(kTemplate, "Тип шаблона");
    preview_.Attach(*this, kPreview);

    const bool isPattern = settings_.background.kind == MVSourceComposition::Image;
    SetCheck(kPattern, isPattern);
    const bool hasImage = isPattern && image_;
    // For an image that isn't in the settings the default is -1 and not 0, so that the list
    // doesn't name a template it didn't come from. Without an image the first template is
    // preselected, ready to be loaded by ChoosePattern.
    SetPullDownSelection(kTemplate, hasImage ? ReadSettingInt(kPatterns, GetPatternKey(*image_), -1) : 0);
    // Read back from the list, so that ChoosePattern compares two values from the same source.
    shownTemplate_ = GetPullDownSelection(kTemplate);
    if (isPattern) ShowImage();

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kDialogMargin, kDialogMargin, kDialogMargin};
    fill_.AddTo(rows);
    rows.AddSpacer({.height = UnitY(0.94), .verticalWeight = 0});
    AddPatternTo(rows.AddTable({.verticalWeight = 0}));
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

// Adds the list of patterns, aligned with the choices above, and the image below it.
void LCompositionBackgroundPage::AddPatternTo(LGUILayoutTable& table) {
    // These widths come from the fill editor's controls, so fill_.Create must run before this.
    const double indent = GetControlTextWidth(fill_.IdOf(MVFillEditor::kTitle)) + kButtonGap;
    const double radioWidth = GetButtonWidth(fill_.IdOf(MVFillEditor::kSolid));
    table.margins.l = indent;
    table.AddLayoutItemsWithGaps(
        {{kPattern, {radioWidth, kRowHeight, 0, 0}}, {kTemplate, {.height = kRowHeight, .verticalWeight = 0}}});
    table.AddGapRow();
    // Skips the column of the radio button and the gap after it, so that the picture starts below
    // the list.
    table.AddSpacer({.horizontalWeight = 0, .verticalWeight = 0, .columnSpan = 2});
    LGUILayoutTable& picture = table.AddTable({.verticalWeight = 0});
    picture.AddControl(kPreview, {kPreviewSize.w, kPreviewSize.h, 0, 0});
    picture.AddSpacer({.verticalWeight = 0});
}

// Moves the focus only if the dialog opens with this page.
void LCompositionBackgroundPage::OnPageEntered() {
    if (!IsVisible()) fill_.FocusChoice();
}

void LCompositionBackgroundPage::UpdateControls() {
    fill_.UpdateControls();
    EnableControl(kTemplate, fill_.GetFill().kind == MVSourceComposition::Image);
}

void LCompositionBackgroundPage::ShowHelp() { OpenHelpTopic("backgroundfill"); }

void LCompositionBackgroundPage::OnCommand(int id, int notifyCode) {
    // The fill editor sees each command first and returns true for its own. The pattern's radio
    // button isn't part of it and is therefore set by hand.
    if (fill_.OnCommand(id)) {
        const bool isPattern = fill_.GetFill().kind == MVSourceComposition::Image;
        SetCheck(kPattern, isPattern);
        // Only the preview is emptied. image_ stays, so ChoosePattern can show it again without
        // loading.
        if (!isPattern) preview_.SetImage({});
        return UpdateControls();
    }
    switch (id) {
        case kPattern: return ChoosePattern();
        case kTemplate: return LoadTemplate();
        default: LDialogPage::OnCommand(id, notifyCode);
    }
}

// Returns to the composition's own image unless another one is chosen.
void LCompositionBackgroundPage::ChoosePattern() {
    fill_.SetKind(MVSourceComposition::Image);
    UpdateControls();
    const bool hadPattern = settings_.background.kind == MVSourceComposition::Image;
    // The image is kept if the composition had a pattern and the list still stands where it stood
    // at the start. This also keeps an image whose template is unknown. If the user has moved the
    // list from 2 to 3, template 3 is loaded instead.
    if (!hadPattern || GetPullDownSelection(kTemplate) != shownTemplate_ || !image_) return LoadTemplate();
    ShowImage();
}

void LCompositionBackgroundPage::LoadTemplate() {
    // The window may be gone when the loading returns. The id is therefore kept in a local
    // variable, and no member is touched until FindWindow has found the window again.
    const LWindowId self = Id();
    LImageBuffer picture;
    const bool isLoaded = LoadBackgroundTemplate(this, GetPullDownSelection(kTemplate), picture);
    if (!FindWindow(self)) return;
    isMissing_ = !isLoaded;
    // A failure also drops the previous image, so the preview goes blank, and isMissing_ makes
    // OnOK refuse the pattern.
    image_ = isLoaded ? std::make_shared<MVEmbeddedImage>(picture) : nullptr;
    ShowImage();
    if (!isLoaded) ShowBubbleTip(kTemplate, "Не удалось загрузить фоновый шаблон");
}

void LCompositionBackgroundPage::ShowImage() {
    // The picture has twice the size of the preview, 288 by 162, to stay sharp on screens with two
    // pixels per unit.
    constexpr int kWidth = 2 * static_cast<int>(kPreviewSize.w), kHeight = 2 * static_cast<int>(kPreviewSize.h);
    const bool hasPixels = image_ && image_->GetPixels().HasPixels();
    preview_.SetImage(hasPixels ? MakeImage(image_->GetPixels()).scaledTo(kWidth, kHeight) : platform::Image());
}

bool LCompositionBackgroundPage::OnOK() {
    const MVFill& fill = fill_.GetFill();
    const bool isPattern = fill.kind == MVSourceComposition::Image;
    // A template that failed to load matters only while the pattern is chosen; a plain colour can
    // still be accepted.
    if (isPattern && isMissing_) {
        ShowBubbleTip(kTemplate, "Не удалось загрузить фоновый шаблон");
        return false;
    }
    // Compares pointers, not pixels: an image that was kept is the same object and needs no new
    // entry. A null image_ doesn't get to the dereference, because it was either refused above or
    // equals the null pointer in the settings.
    if (isPattern && image_ != settings_.backgroundImage) {
        settings_.backgroundImage = image_;
        WriteSettingNumber(kPatterns, GetPatternKey(*image_), GetPullDownSelection(kTemplate));
    }
    settings_.background = fill;
    return true;
}
