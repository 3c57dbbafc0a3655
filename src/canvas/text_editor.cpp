#include "canvas/text_editor.h"

#include "controls/text/edit_view.h"
#include "corelib/os/help.h"
#include "corelib/text/strings.h"
#include "editor/commands/edit_commands.h"
#include "editor/write_value.h"
#include "model/text_object.h"
#include "paint/font.h"
#include "platform/look.h"

using platform::TextStyle;
using platform::TextView;

namespace {

enum Control { kFont = 1000, kSize, kBold = 1003, kItalic, kUnderline, kText = 3000, kSelected };

constexpr platform::Size kWindowSize{540, 200};
constexpr double kRowHeight = platform::look::kHeight, kButtonWidth = 32, kSizeWidth = 72;
constexpr int kLargestFont = 192;

TextStyle GetStyle(const LFontDescription& font) {
    return {
        .family = font.face, .size = font.size, .bold = font.bold, .italic = font.italic, .underline = font.underline};
}

}  // namespace

MVObjectText* LTextEditorPanel::FindEdited() const {
    const MVSourceComposition* const scene = session_.GetScene();
    const bool isEdited = scene && scene->GetSelectionMode() == MVSelectionMode::Text;
    return isEdited ? As<MVObjectText>(scene->GetEditedObject()) : nullptr;
}

void LTextEditorPanel::Update(LWindow& owner, platform::Point below, bool isReplaced) {
    const MVObjectText* const text = FindEdited();
    const MVSerial edited = text ? text->Serial() : 0;
    if (std::exchange(edited_, edited) == edited && !(isReplaced && edited)) return;
    if (IsCreated()) DestroyWindow();
    if (!text || !CreateFloating(owner, true)) return;
    MoveWindow({below.x - kWindowSize.w / 2, below.y, kWindowSize.w, kWindowSize.h}, true);
    ShowWindow(true);
    SetDefaultControl(kText);
}

void LTextEditorPanel::Build() {
    const MVObjectText* const edited = FindEdited();
    if (!edited) return;
    SetTitle("Текстовый редактор");
    CreatePullDownList(kFont);
    FillFontFamilyList(kFont);
    CreateUpDownInput(kSize);
    SetSpinRange(kSize, 1, kLargestFont);
    struct Toggle {
        int id;
        const char *title, *toolTip;
        bool isBold, isItalic;
    };
    for (const Toggle& toggle : {Toggle{kBold, "Ж", "Переключить Полужирный", true, false},
                                 Toggle{kItalic, "К", "Переключить Курсив", false, true},
                                 Toggle{kUnderline, "П", "Переключить Подчеркивание", false, false}}) {
        CreateButton(toggle.id, toggle.title, {.toggle = true});
        SetToolTip(toggle.id, toggle.toolTip);
        LGuiFont font = LGuiFont::System(13, toggle.isBold);
        font.SetItalic(toggle.isItalic);
        font.SetUnderline(toggle.id == kUnderline);
        SetControlFont(toggle.id, font);
    }
    SetToolTip(kFont, "Шрифт");
    SetToolTip(kSize, "Размер шрифта");

    CreateEditView(kText);
    SetControlCommandId(kText, kSelected, LControlEvent::SelectionChange);
    LEditView* const view = GetEditView(kText);
    const MVString text = edited->GetText().GetValueAtTime(edited->GetLocalTime(session_.GetScene()->currentTime));
    const unsigned all =
        TextView::Family | TextView::FontSize | TextView::Bold | TextView::Italic | TextView::Underline;
    view->SetText(text.GetText());  // in the object's font where its own formatting says nothing
    view->setStyle({0, view->length()}, all, GetStyle(edited->font));
    view->setTyping(all, GetStyle(edited->font));
    if (!text.IsEmpty()) view->SetFormattedText(text);
    ShowStyle();

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& row = table->AddTable();
    row.margins = {kButtonRowMargin / 2, kButtonRowMargin / 2, kButtonRowMargin / 2, kButtonRowMargin / 2};
    const LLayoutSize button{kButtonWidth, kRowHeight, 0, 0};
    row.AddLayoutItemsWithGaps({{kFont, {.height = kRowHeight, .verticalWeight = 0}},
                                {kSize, {kSizeWidth, kRowHeight, 0, 0}},
                                {kBold, button},
                                {kItalic, button},
                                {kUnderline, button}});
    table->NewRow();
    table->AddControl(kText, {});
    SetLayout(std::move(table));
}

void LTextEditorPanel::ShowStyle() {
    const TextStyle style = GetEditView(kText)->GetSelectionStyle();
    isFilling_ = true;
    if (!style.family.empty()) {
        if (FindPullDownItem(kFont, style.family) < 0) AddPullDownListItem(kFont, style.family);  // one it lacks
        SelectPullDownText(kFont, style.family);
    }
    if (style.size > 0) {
        SetSpinValue(kSize, style.size);
    } else {
        SetControlText(kSize, "");  // there are several
    }
    SetCheck(kBold, style.bold);
    SetCheck(kItalic, style.italic);
    SetCheck(kUnderline, style.underline);
    isFilling_ = false;
}

void LTextEditorPanel::ChangeStyle(unsigned parts) {
    const TextStyle style{.family = GetPullDownText(kFont),
                          .size = static_cast<double>(GetSpinValue(kSize)),
                          .bold = IsChecked(kBold),
                          .italic = IsChecked(kItalic),
                          .underline = IsChecked(kUnderline)};
    LEditView* const view = GetEditView(kText);
    view->SetSelectionStyle(parts, style);
    if (MVObjectText* const text = FindEdited(); text && view->selection().length == view->length()) {
        MVEdit edit(session_, "Ввод текста", "typing");  // what will be typed into it later looks the same
        LFontDescription& font = edit.Change(*text).font;
        if (parts & TextView::Family) font.face = style.family;
        if (parts & TextView::FontSize) font.size = style.size;
        if (parts & TextView::Bold) font.bold = style.bold;
        if (parts & TextView::Italic) font.italic = style.italic;
        if (parts & TextView::Underline) font.underline = style.underline;
    }
    WriteText();
}

void LTextEditorPanel::WriteText() {
    MVObjectText* const text = FindEdited();
    if (!text) return;
    const MVString typed = GetEditView(kText)->GetFormattedText();
    MVEdit edit(session_, "Ввод текста", "typing");
    WriteValue(edit, *session_.GetScene(), *text, text->GetText(), typed);
    if (text->customName) return;
    const std::string line(TrimSpaces(FirstLine(typed.GetText())));
    text->MVObject::SetName(line.empty() ? "Текст" : line);
}

void LTextEditorPanel::OnCommand(int id, int notifyCode) {
    if (isFilling_) return;
    switch (id) {
        case kFont: return ChangeStyle(TextView::Family);
        case kSize: return ChangeStyle(TextView::FontSize);
        case kBold: return ChangeStyle(TextView::Bold);
        case kItalic: return ChangeStyle(TextView::Italic);
        case kUnderline: return ChangeStyle(TextView::Underline);
        case kText: return WriteText();
        case kSelected: return ShowStyle();
        default: LModelessDialog::OnCommand(id, notifyCode);
    }
}

void LTextEditorPanel::EndDialog(int code) {
    if (FindEdited()) EndEditMode(session_);  // which closes it
    if (IsCreated()) LModelessDialog::EndDialog(code);
}

void LTextEditorPanel::ShowHelp() { OpenHelpTopic("texttools"); }
