#include "canvas/text_editor.h"

#include <algorithm>
#include <cmath>

#include "controls/command_control.h"
#include "controls/text/edit_view.h"
#include "corelib/os/help.h"
#include "corelib/settings/bubble_tips.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/messages.h"
#include "editor/write_value.h"
#include "editor_dialogs/color/color_picker.h"
#include "gui/paint/picture_ids.h"
#include "model/text_object.h"
#include "paint/font.h"
#include "platform/look.h"
#include "platform/menu.h"
#include "platform/window.h"

using platform::TextStyle;
using platform::TextView;

namespace {

enum Control {
    kFont = 1000,
    kSize,
    kBold = 1003,
    kItalic,
    kUnderline,
    kFirstAlign = 1007,  // followed by the others, in the order of MVTextAlign
    kText = 3000,
    kSelected,
    kTooLong,
    kNumberStepped,
    kNumberEntered,
    kAlpha,
    kColor,
    kAlphaLabel,
    kStrokeColor,
    kStrokeLabel,
    kStrokeWidth,
    kFocusLost,
    kPressedBeside,
};

struct Alignment {
    int picture;
    const char* toolTip;
};
constexpr Alignment kAlignments[] = {{LPicture::AlignLeft, "Выровнять по левому краю"},
                                     {LPicture::AlignCentre, "Выровнять по центру по горизонтали"},
                                     {LPicture::AlignRight, "Выровнять по правому краю"}};

constexpr platform::Size kWindowSize{600, 200};
constexpr double kRowHeight = platform::look::kHeight, kButtonWidth = 32, kSizeWidth = 72, kSwatchWidth = 48;
constexpr double kRowMargin = kButtonRowMargin / 2;
constexpr int kLargestFont = 192;
constexpr int kMostLetters = 20'000;   // more than a frame holds in the smallest readable size
constexpr double kMostWidth = 10'000;  // of an outline, in hundredths of a unit
// The shortest time that the window stays open, unless the user types. Otherwise a key that is still held could close
// it.
constexpr auto kLeastTime = std::chrono::milliseconds(500);
constexpr auto kTypingPause = std::chrono::seconds(1);  // what is typed after it is an undo step of its own
constexpr double kHintSeconds = 5;
constexpr char kHintKey[] = "BTTextEditorFinishShows";

TextStyle GetStyle(const LFontDescription& font) {
    return {
        .family = font.face, .size = font.size, .bold = font.bold, .italic = font.italic, .underline = font.underline};
}

// Where the lines are aligned, unless nothing is written there.
std::optional<double> FindAlignedEdge(const MVObjectText& text, double time) {
    const MVTextDrawing& drawing = text.LayoutAtTime(time);
    if (drawing.IsEmpty()) return std::nullopt;
    return GetAlignedEdge(drawing, text.alignment);
}

bool IsHistoryKeyDown() {  // for undo and redo by the shortcuts of the text view and the fields
    const platform::KeyEvent* const key = platform::currentKey();
    return key && key->ch == 'Z' && key->mods & platform::Command;
}

MVObjectText& ChangeOnSlide(MVEdit& edit, MVObjectText& text) {
    edit.KeepOnSlide(text);
    return edit.Change(text);
}

// What the text says now stays in its place. What keys let it say at other times is aligned with that.
void SetAlignment(MVObjectText& text, MVTextAlign alignment, double time) {
    if (text.alignment == alignment) return;
    const double left = text.LayoutAtTime(time).GetBounds().left;
    text.alignment = alignment;
    if (!text.GetText().HasKeys() && !text.alignedEdge) return;
    text.alignedEdge.reset();
    text.alignedEdge = FindAlignedEdge(text, time);
    if (text.alignedEdge) *text.alignedEdge += left - text.LayoutAtTime(time).GetBounds().left;
}

// Prices keep their right edges in line, and titles their middle, when they get longer.
void KeepAlignedEdge(MVObjectText& text, const MVRectangle& before, double time) {
    const MVRectangle now = text.GetBoundsAtTime(time);
    switch (text.alignment) {
        case MVTextAlign::Left: return;
        case MVTextAlign::Centre: return text.OffsetAnchorAndMasks({now.middle().x - before.middle().x, 0});
        case MVTextAlign::Right: return text.OffsetAnchorAndMasks({now.right - before.right, 0});
    }
}

}  // namespace

LTextEditorPanel::LTextEditorPanel(MVEditorSession& session)
    : session_(session), hasProperties_(IsVariantOn("Textpropertiesintexteditor")) {
    commands_ = session.requests.Take<editor::EditTypedText>(
        [this](const editor::EditTypedText& edit) { Apply(edit.command); });
    recording_ = session.willRecord.Connect([this] {
        // The next undo is for this new step, and not for earlier typing. If it is for typing itself, the view is
        // ahead.
        LEditView* const view = IsCreated() ? GetEditView(kText) : nullptr;
        if (view) view->GetFormattedText() == shown_ ? ForgetHistory() : void(++steps_);
    });
}

MVObjectText* LTextEditorPanel::FindEdited() const {
    const MVSourceComposition* const composition = session_.GetComposition();
    const bool isEdited = composition && composition->GetSelectionMode() == MVSelectionMode::Text;
    return isEdited ? As<MVObjectText>(composition->GetEditedObject()) : nullptr;
}

void LTextEditorPanel::Update(LWindow& owner, platform::Point below, bool isReplaced) {
    const MVObjectText* const text = FindEdited();
    const MVSerial edited = text ? text->Serial() : 0;
    if (edited_ != edited || isReplaced) HoldAnimations(edited);
    if (std::exchange(edited_, edited) == edited && !(isReplaced && edited)) {
        if (text && IsCreated()) FollowTime(*text);
        return;
    }
    // At the end, the caret stays behind what redo brings back.
    const LEditView* const view = IsCreated() ? GetEditView(kText) : nullptr;
    const int caret = view && view->selection().end() < view->length() ? view->selection().end() : kMostLetters;
    const double height = kWindowSize.h + (hasProperties_ ? kRowHeight + kRowMargin : 0);
    const platform::Rect usual{below.x - kWindowSize.w / 2, below.y, kWindowSize.w, height};
    const bool staysOpen = isReplaced && IsCreated();
    const platform::Rect place = staysOpen ? GetWindowRect() : usual;  // the user may have moved it
    if (IsCreated()) DestroyWindow();
    if (!text || !CreateFloating(owner, true)) return;
    MoveWindow(place, true);
    ShowWindow(true);
    SetDefaultControl(kText);
    if (!staysOpen) opened_ = std::chrono::steady_clock::now();
    if (isReplaced) {  // after undo and redo, the user can continue typing
        GetEditView(kText)->select({caret, 0});
        ShowStyle();
    }
    hintPlace_ = {GetWindowRect().x, GetWindowRect().y};
}

void LTextEditorPanel::TakeKeyboard() {
    if (!IsCreated()) return;
    ShowWindow(true);
    SetDefaultControl(kText);
}

void LTextEditorPanel::Type(const std::string& letters) {
    LEditView* const view = GetEditView(kText);
    if (!view) return;
    const platform::Range selected = view->selection();
    if (letters.empty() && !selected.length && selected.start) view->select({selected.start - 1, 1});
    view->PasteText(letters);
    view->select({view->selection().end(), 0});
    OnCommand(kText, 0);  // it is only sent for changes by the user
    TakeKeyboard();
}

// While a text is edited, it is shown without its animation.
void LTextEditorPanel::HoldAnimations(MVSerial edited) {
    for (const auto& composition : session_.GetProject().compositions) {
        for (MVObject& object : composition->Objects()) {
            auto* const text = As<MVObjectText>(&object);
            const bool holds = object.Serial() == edited;
            if (!text || std::exchange(text->layoutTimeLock, holds) == holds) continue;
            if (text->animationMode == MVTextAnimation::None) continue;
            session_.Notify({MVChange::Object, object.Serial(), true});
        }
    }
}

void LTextEditorPanel::Build() {
    const MVObjectText* const edited = FindEdited();
    if (!edited) return;
    SetTitle("Текстовый редактор");
    time_ = edited->GetLocalTime(session_.GetComposition()->currentTime);
    BuildStyleControls();
    BuildText(*edited);
    if (hasProperties_) BuildProperties(*edited);
    BuildLayout();
    hint_.start(kHintSeconds);
    // With a menu bar of its own, the shortcuts of the main window don't work here.
    GetNativeWindow()->setMenuBar(platform::makeRef<platform::Menu>());
    typing_.emplace(session_, "Ввод текста");
}

void LTextEditorPanel::TearDown() {
    hint_.stop();
    typing_.reset();
    hasAddedKey_ = false;
    fonts_.clear();
}

void LTextEditorPanel::BuildStyleControls() {
    CreatePullDownList(kFont);
    FillFontFamilyList(kFont);
    CreateUpDownInput(kSize);
    SetSpinRange(kSize, 1, kLargestFont);
    ReturnKeyboardFrom(kSize);
    struct Toggle {
        int id;
        const char *title, *toolTip;
    };
    for (const Toggle& toggle :
         {Toggle{kBold, "Ж", "Переключить Полужирный"}, Toggle{kItalic, "К", "Переключить Курсив"},
          Toggle{kUnderline, "П", "Переключить Подчеркивание"}}) {
        CreateButton(toggle.id, toggle.title, {.toggle = true});
        SetToolTip(toggle.id, toggle.toolTip);
        LGuiFont font = LGuiFont::System(13, toggle.id == kBold);
        font.SetItalic(toggle.id == kItalic);
        font.SetUnderline(toggle.id == kUnderline);
        SetControlFont(toggle.id, font);
    }
    SetToolTip(kFont, "Шрифт");
    SetToolTip(kSize, "Размер шрифта");
    for (int align = 0; const Alignment& row : kAlignments) {
        CreateButton(kFirstAlign + align, "", {.image = row.picture, .toggle = true});
        SetToolTip(kFirstAlign + align++, row.toolTip);
    }
}

// After Return, or a click on an arrow of the field, the user can continue typing.
void LTextEditorPanel::ReturnKeyboardFrom(int number) {
    SetControlCommandId(number, kNumberStepped, LControlEvent::Press);
    SetControlCommandId(number, kNumberEntered, LControlEvent::Commit);
}

void LTextEditorPanel::BuildText(const MVObjectText& edited) {
    CreateEditView(kText, {.richText = true});
    SetControlCommandId(kText, kSelected, LControlEvent::SelectionChange);
    SetControlCommandId(kText, kTooLong, LControlEvent::TextTooLong);
    SetControlCommandId(kText, kFocusLost, LControlEvent::FocusLost);
    GetEditView(kText)->maximumLength = kMostLetters + 1;
    GetEditView(kText)->SetBackgroundColor({255, 255, 255});
    ShowText(edited);
}

// At another time, keyed values differ, and what is typed next belongs to another key. The text also changes when its
// keys are moved or deleted in the timeline.
void LTextEditorPanel::FollowTime(const MVObjectText& edited) {
    const double time = edited.GetLocalTime(session_.GetComposition()->currentTime);
    const bool isTimeNew = std::exchange(time_, time) != time;
    if ((isTimeNew && edited.GetText().HasKeys()) || edited.GetText().GetValueAtTime(time_) != shown_) {
        typing_.reset();
        hasAddedKey_ = false;
        const platform::Range selection = GetEditView(kText)->selection();
        ShowText(edited);
        GetEditView(kText)->select(selection);
        typing_.emplace(session_, "Ввод текста");
    }
    if (isTimeNew && hasProperties_) {
        isFilling_ = true;
        ShowProperties(edited);
        isFilling_ = false;
    }
}

void LTextEditorPanel::ShowText(const MVObjectText& edited) {
    LEditView* const view = GetEditView(kText);
    const MVString text = shown_ = edited.GetText().GetValueAtTime(time_);
    const unsigned all =
        TextView::Family | TextView::FontSize | TextView::Bold | TextView::Italic | TextView::Underline;
    view->SetText(text.GetText());  // text without formatting is shown in the object's font
    view->setStyle({0, view->length()}, all, GetStyle(edited.font));
    view->setTyping(all, GetStyle(edited.font));
    if (!text.IsEmpty()) view->SetFormattedText(text);
    view->setPara({0, view->length()}, {.align = static_cast<int>(edited.alignment)});
    ForgetHistory();
    ShowStyle();
}

void LTextEditorPanel::BuildProperties(const MVObjectText& edited) {
    CreateStaticText(kAlphaLabel, "Альфа:");
    CreateTrackBar(kAlpha);
    FindControl<LCommandTable>(kAlpha)->takesFocusOnClick = false;  // the user can continue typing
    SetTrackBarRange(kAlpha, 0, 100);
    color_.onClick = [this] { ChooseColor(color_); };
    color_.Attach(*this, kColor);
    CreateStaticText(kStrokeLabel, "Контур:");
    CreateUpDownInput(kStrokeWidth);
    SetSpinRange(kStrokeWidth, 0, kMostWidth, 1, 2);
    ReturnKeyboardFrom(kStrokeWidth);
    strokeColor_.onClick = [this] { ChooseColor(strokeColor_); };
    strokeColor_.Attach(*this, kStrokeColor);
    ShowProperties(edited);
}

void LTextEditorPanel::ShowProperties(const MVObjectText& edited) {
    const double opacity = edited.GetTransform().GetOpacity().GetValueAtTime(time_);
    SetTrackBarPos(kAlpha, static_cast<int>(std::lround(opacity * 100)));
    color_.SetColor(edited.GetFillColor().GetValueAtTime(time_));
    SetSpinValue(kStrokeWidth, edited.GetStrokeWidth().GetValueAtTime(time_));
    strokeColor_.SetColor(edited.GetStrokeColor().GetValueAtTime(time_));
}

void LTextEditorPanel::BuildLayout() {
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& row = table->AddTable();
    row.margins = {kRowMargin, kRowMargin, kRowMargin, kRowMargin};
    const LLayoutSize button{kButtonWidth, kRowHeight, 0, 0};
    row.AddLayoutItemsWithGaps({{kFont, {.height = kRowHeight, .verticalWeight = 0}},
                                {kSize, {kSizeWidth, kRowHeight, 0, 0}},
                                {kBold, button},
                                {kItalic, button},
                                {kUnderline, button},
                                {kFirstAlign, button},
                                {kFirstAlign + 1, button},
                                {kFirstAlign + 2, button}});
    if (hasProperties_) {
        table->NewRow();
        LGUILayoutTable& properties = table->AddTable();
        properties.margins = {kRowMargin, 0, kRowMargin, kRowMargin};
        const auto label = [&](int id) { return LLayoutSize{std::ceil(GetControlTextWidth(id)), kRowHeight, 0, 0}; };
        properties.AddLayoutItemsWithGaps({{kAlphaLabel, label(kAlphaLabel)},
                                           {kAlpha, {.height = kRowHeight, .verticalWeight = 0}},
                                           {kColor, {kSwatchWidth, kRowHeight, 0, 0}},
                                           {kStrokeLabel, label(kStrokeLabel)},
                                           {kStrokeWidth, {kSizeWidth, kRowHeight, 0, 0}},
                                           {kStrokeColor, {kSwatchWidth, kRowHeight, 0, 0}}});
    }
    table->NewRow();
    table->AddControl(kText, {});
    SetLayout(std::move(table));
}

void LTextEditorPanel::ShowStyle() {
    const TextStyle style = GetEditView(kText)->GetSelectionStyle();
    isFilling_ = true;
    if (!style.family.empty()) {
        // Adds a family that isn't in the list.
        if (FindPullDownItem(kFont, style.family) < 0) AddPullDownListItem(kFont, style.family);
        SelectPullDownText(kFont, style.family);
    }
    // If the selected text has several sizes, the field is empty, and its arrows begin at the first one.
    const LEditView& view = *GetEditView(kText);
    SetSpinValue(kSize, style.size > 0 ? style.size : view.styleAt(view.selection().start).size);
    if (!(style.size > 0)) SetControlText(kSize, "");
    SetCheck(kBold, style.bold);
    SetCheck(kItalic, style.italic);
    SetCheck(kUnderline, style.underline);
    for (int align = 0; align < std::ssize(kAlignments); ++align) {
        SetCheck(kFirstAlign + align, align == GetEditView(kText)->GetAlignment());
    }
    isFilling_ = false;
}

void LTextEditorPanel::ChangeStyle(unsigned parts) {
    const TextStyle style{.family = GetPullDownText(kFont),
                          .size = static_cast<double>(GetSpinValue(kSize)),
                          .bold = IsChecked(kBold),
                          .italic = IsChecked(kItalic),
                          .underline = IsChecked(kUnderline)};
    LEditView* const view = GetEditView(kText);
    MVObjectText* const text = FindEdited();
    if (text) KeepFont(*text);
    view->SetSelectionStyle(parts, style);
    WriteText();  // before the object gets its new font, with which an imported text would grow from its left edge
    if (text && !text->GetText().HasKeys() && view->selection().length == view->length()) {
        // So that text typed into an empty object later looks the same. With keys, it would move the texts of others.
        LFontDescription& font = ChangeOnSlide(*typing_, *text).font;
        if (parts & TextView::Family) font.face = style.family;
        if (parts & TextView::FontSize) font.size = style.size;
        if (parts & TextView::Bold) font.bold = style.bold;
        if (parts & TextView::Italic) font.italic = style.italic;
        if (parts & TextView::Underline) font.underline = style.underline;
        typing_->End();
    }
    if (text) KeepFont(*text);
}

void LTextEditorPanel::KeepFont(const MVObjectText& edited) {
    fonts_.push_back({GetEditView(kText)->GetFormattedText(), edited.font});
}

// The place of the text depends on the object's font, which undo in the text view doesn't know. Pasted text brings its
// own size into an empty object.
void LTextEditorPanel::UpdateFont() {
    MVObjectText* const text = FindEdited();
    if (!text || text->GetText().HasKeys()) return;
    const MVString& before = text->GetText().constant;
    const LEditView* const view = GetEditView(kText);
    if (!view->length()) fonts_.push_back({before, text->font});
    if (fonts_.empty() && !before.IsEmpty()) return;
    LFontDescription font = text->font;
    const auto kept = std::ranges::find(fonts_.rbegin(), fonts_.rend(), view->GetFormattedText(), &TextFont::text);
    if (kept != fonts_.rend()) {
        font = kept->font;
    } else if (before.IsEmpty()) {
        font.size = view->styleAt(0).size;
    }
    if (font != text->font) ChangeOnSlide(*typing_, *text).font = font;
}

// Returns the keyboard focus to the text, so that the user can continue typing.
void LTextEditorPanel::ChooseStyle(unsigned part) {
    ChangeStyle(part);
    SetDefaultControl(kText);
}

void LTextEditorPanel::Align(int align) {
    LEditView* const view = GetEditView(kText);
    view->setPara({0, view->length()}, {.align = align});
    if (MVObjectText* const text = FindEdited()) {
        SetAlignment(ChangeOnSlide(*typing_, *text), static_cast<MVTextAlign>(align), time_);
        typing_->End();
    }
    ShowStyle();
}

void LTextEditorPanel::ChooseColor(MVFillButton& swatch) {
    session_.GetPlayback().Stop();  // the colour belongs to the time at which the dialog was opened
    const LGuiColorAlpha before = swatch.GetFill().color.ToGuiColor();
    const auto chosen = RunColorPickerDialog(this, before);
    if (!IsCreated()) return;
    SetDefaultControl(kText);  // the user can continue typing
    if (!chosen || *chosen == before) return;
    swatch.SetColor(MVColor::FromGuiColor(*chosen));
    WriteProperty(&swatch == &color_ ? kColor : kStrokeColor);
}

void LTextEditorPanel::WriteProperty(int control) {
    MVObjectText* const text = FindEdited();
    if (!text) return;
    ForgetHistory();  // the next undo is for the property, and not for earlier typing
    MVEdit edit(session_, "Ввод текста", "typing");
    const auto write = [&](auto& parameter, auto value) {
        WriteValue(edit, *session_.GetComposition(), *text, parameter, value);
    };
    switch (control) {
        case kAlpha: return write(text->GetTransform().GetOpacity(), GetTrackBarPos(kAlpha) / 100.0);
        case kColor: return write(text->GetFillColor(), color_.GetFill().color);
        case kStrokeWidth: return write(text->GetStrokeWidth(), GetDecimalValue(kStrokeWidth));
        case kStrokeColor: return write(text->GetStrokeColor(), strokeColor_.GetFill().color);
        default: return;
    }
}

void LTextEditorPanel::WriteText() {
    MVObjectText* const text = FindEdited();
    if (!text) return;
    const MVString typed = GetEditView(kText)->GetFormattedText();
    MVSourceComposition& composition = *session_.GetComposition();
    MVTextParameter& strings = text->GetText();
    time_ = text->GetLocalTime(composition.currentTime);
    const MVRectangle before = text->GetBoundsAtTime(time_);
    const std::optional<double> edge = text->alignedEdge ? text->alignedEdge : FindAlignedEdge(*text, time_);
    hasAddedKey_ |= strings.HasKeys() && !FindKeyInFrame(composition, *text, strings, composition.currentTime);
    WriteValue(*typing_, composition, *text, strings, typed);
    if (hasAddedKey_) RemoveUselessKey(*text);
    shown_ = strings.GetValueAtTime(time_);
    // If the whole object moved, so would what is attached to it, and what the text says at other times.
    const bool holdsMore = strings.HasKeys() || !text->GetTransform().GetChildTransforms().empty();
    // Undo in the text view may have changed the alignment.
    const auto alignment = static_cast<MVTextAlign>(GetEditView(kText)->GetAlignment());
    if (text->alignment != alignment) {
        SetAlignment(*text, alignment, time_);
    } else if (holdsMore) {
        if (alignment != MVTextAlign::Left) text->alignedEdge = edge;
    } else {
        KeepAlignedEdge(*text, before, time_);
    }
    text->UpdateName();
    typing_->End();
}

// After undo in the text view, the key that typing has added may show the same text as the one before. It would hide
// later changes of that one.
void LTextEditorPanel::RemoveUselessKey(MVObjectText& edited) {
    MVTextParameter& strings = edited.GetText();
    const auto* const key = strings.FindKeyAtTime(edited.GetLocalTime(session_.GetComposition()->currentTime));
    if (!key || strings.Keys().size() < 2) return;
    const auto& other = key == &strings.Keys().front() ? key[1] : key[-1];
    const bool isSame = key->value.GetText() == other.value.GetText() &&
                        ListTextRuns(key->value, edited.font) == ListTextRuns(other.value, edited.font);
    if (!isSame) return;
    strings.RemoveKey(*key);
    hasAddedKey_ = false;
}

void LTextEditorPanel::OnCommand(int id, int notifyCode) {
    if (isFilling_) return;
    // Sent while the controls are being created or destroyed.
    if (!typing_) return LModelessDialog::OnCommand(id, notifyCode);
    switch (id) {
        case kFont: return ChooseStyle(TextView::Family);
        case kSize:
            if (IsSpinValueInRange(kSize)) return ChangeStyle(TextView::FontSize);
            // Undo in the field has emptied it again, as the text had several sizes. Ignores incomplete numbers.
            if (IsHistoryKeyDown() && GetEditText(kSize).empty()) GetEditView(kText)->undo();
            return;
        case kBold: return ChooseStyle(TextView::Bold);
        case kItalic: return ChooseStyle(TextView::Italic);
        case kUnderline: return ChooseStyle(TextView::Underline);
        case kFirstAlign:
        case kFirstAlign + 1:
        case kFirstAlign + 2: Align(id - kFirstAlign); return SetDefaultControl(kText);
        case kAlpha:
        case kStrokeWidth: return WriteProperty(id);
        case kText:
            hint_.start(kHintSeconds);
            BeginStep();
            ShowStyle();  // undo changes it, and may leave the caret where it is
            UpdateFont();
            return WriteText();
        case kSelected: hint_.start(kHintSeconds); return ShowStyle();
        case kFocusLost: return QueueCommand(kPressedBeside);  // unless another control has the focus by then
        case kPressedBeside: return GetNativeWindow()->focus() ? void() : SetDefaultControl(kText);
        case kNumberStepped: return platform::currentMouse() ? SetDefaultControl(kText) : void();
        case kNumberEntered: return SetDefaultControl(kText);
        case kTooLong:
            return ShowBubbleTip(kText, FormatString("Текстовый объект вмещает не более %d символов.", kMostLetters));
        default: LModelessDialog::OnCommand(id, notifyCode);
    }
}

// Shows the hint when the window has stopped moving.
void LTextEditorPanel::ShowHint() {
    if (!IsCreated() || IsPullDownMenuOpen(kFont) || !ShouldShowBubbleTip(kHintKey, false)) return;
    const platform::Rect frame = GetWindowRect();
    const platform::Point place = {frame.x, frame.y};
    if (std::exchange(hintPlace_, place) != place) return hint_.start(kHintSeconds);
    ShouldShowBubbleTip(kHintKey);
    ShowWindowBubbleTip("Нажмите (Esc), чтобы завершить редактирование текста.",
                        {frame.x + frame.w / 2, frame.bottom()});
}

bool LTextEditorPanel::OnKeyDown(LKey key) {
    if (key == (LKey::Command | 'S')) {
        session_.commands.Run(session_, kCmdSaveProject);
        TakeKeyboard();  // it may have asked for the file, and then the main window has the keyboard
        return true;
    }
    const bool isRedo = key == (LKey::Command | LKey::Shift | 'Z');
    if (!isRedo && key != (LKey::Command | 'Z')) return LModelessDialog::OnKeyDown(key);
    GoBack(isRedo);
    return true;
}

// Letters that the focused button doesn't use.
bool LTextEditorPanel::OnChar(const std::string& text) {
    Type(text);
    return true;
}

void LTextEditorPanel::Apply(int command) {
    if (command == kCmdUndo || command == kCmdRedo) {
        GoBack(command == kCmdRedo);
    } else if (LEditView* const view = GetEditView(kText)) {
        if (command == kCmdCut) view->cut();
        if (command == kCmdCopy) view->copy();
        if (command == kCmdPaste) view->paste();
        if (command == kCmdDelete) {
            view->PasteText("");
            OnCommand(kText, 0);  // it is only sent for changes by the user
        }
        if (command == kCmdSelectAll) SelectAllText(kText);
    }
    TakeKeyboard();
}

// Once the window is closed, one undo mustn't take back all that was typed since it was opened.
void LTextEditorPanel::BeginStep() {
    const auto now = std::chrono::steady_clock::now();
    const bool isPause = now - std::exchange(typed_, now) > kTypingPause;
    if (isPause && !IsHistoryKeyDown()) typing_.emplace(session_, "Ввод текста");
}

void LTextEditorPanel::ForgetHistory() {
    GetEditView(kText)->forgetUndo();
    begun_ = shown_;
    steps_ = 0;
}

// Undo first affects the typed text, and then earlier steps.
void LTextEditorPanel::GoBack(bool isRedo) {
    typed_ = std::chrono::steady_clock::now();  // undo in the text view begins no step
    LEditView* const view = GetEditView(kText);
    if (view && (isRedo ? view->redo() : view->undo())) return;
    bool wasUndone = false;
    while (view && !isRedo && view->redo()) wasUndone = true;
    if (wasUndone) {  // the view is about to close, but what was typed can be redone as a step of the project
        WriteText();
        const MVString begun = begun_;
        for (int left = steps_; left > 0; --left) {
            const MVObjectText* const text = FindEdited();
            if (!text || text->GetText().GetValueAtTime(time_) == begun) break;
            session_.Undo();
        }
    }
    const MVManagerUndo& steps = session_.GetUndoSteps();
    if (isRedo && steps.CanRedo()) session_.Redo();
    if (!isRedo && steps.CanUndo()) session_.Undo();
    // The user may go on with Backspace, and this mustn't delete what was selected before.
    if (!isRedo && !FindEdited()) DeselectAll(session_);
}

bool LTextEditorPanel::CanCancel() {
    return (typing_ && typing_->HasChanged()) || std::chrono::steady_clock::now() - opened_ >= kLeastTime;
}

void LTextEditorPanel::EndDialog(int code) {
    if (FindEdited()) EndEditMode(session_);  // this also closes the window
    if (IsCreated()) LModelessDialog::EndDialog(code);
}

void LTextEditorPanel::ShowHelp() { OpenHelpTopic("texttools"); }
