/*
 * Turns a list of rows into a dialog and keeps its controls and the edited record in step. Build
 * creates the controls with ids computed from the row's index, fills them from the record and lays
 * them out in columns. A command leads from the id back to the row: Read stores the control's
 * value, the row's callback may change other values, and ShowAll writes the record to the controls
 * again. While the user types in a field, its value is stored, but the callback waits until the
 * field is left. lines_ holds what each field last showed.
 */
#include "dialogs/settings_dialog.h"

#include <algorithm>

#include "corelib/text/numbers.h"
#include "platform/look.h"

namespace {

constexpr int kDefaults = 90;
// For a caption and its control, or two radio buttons, and for the command of a field whose number is complete.
constexpr int kFirstRow = 100, kIdsPerRow = 3;

constexpr double kRowHeight = platform::look::kHeight, kIndent = UnitX(2.5);
constexpr double kNumberWidth = UnitX(14);
constexpr double kAroundText = UnitX(5);  // in a list, including its arrow

// Row 2 has the ids 106 for its caption, 107 for its control and 108 for the command of a finished
// field. OnCommand reverses this by division. Two radio buttons take the first two ids of their
// row.
int CaptionId(size_t row) { return kFirstRow + static_cast<int>(row) * kIdsPerRow; }
int ControlId(size_t row) { return CaptionId(row) + 1; }
int LeaveCommand(size_t row) { return CaptionId(row) + 2; }

bool HasCheckBox(const LSettingsRow& row) { return row.control == LSettingsRow::Check || row.flag; }
bool IsBesideCaption(const LSettingsRow& row) {
    return row.control == LSettingsRow::List || row.control == LSettingsRow::Combo ||
           row.control == LSettingsRow::Number || row.control == LSettingsRow::Button;
}
bool IsField(const LSettingsRow& row) {
    return row.control == LSettingsRow::Combo || row.control == LSettingsRow::Number;
}

bool IsShown(const LSettingsRow& row) { return !row.isShown || row.isShown(); }

// Compares as many values as the choice has numbers, so a choice with fewer numbers ignores the
// remaining values, and one without numbers always fits. A choice must not have more numbers than
// the row has values.
bool IsChosen(const LSettingsRow& row, const LSettingsChoice& choice) {
    for (size_t i = 0; i < choice.numbers.size(); ++i) {
        if (row.values[i].Get() != choice.numbers[i]) return false;
    }
    return true;
}

void Choose(const LSettingsRow& row, const LSettingsChoice& choice) {
    for (size_t i = 0; i < choice.numbers.size(); ++i) row.values[i].Set(choice.numbers[i]);
}

// `on` serves as the index, so a row with its own choices needs both, the one for off first.
const LSettingsChoice& GetCheckChoice(const LSettingsRow& row, bool on) {
    static const LSettingsChoice kFlag[] = {{"", {0}}, {"", {1}}};
    return row.choices.empty() ? kFlag[on] : row.choices[on];
}

// Returns the last choice that fits. If a value has two names, the usual one comes last.
int FindChoice(const LSettingsRow& row) {
    const auto found =
        std::ranges::find_if(row.choices.rbegin(), row.choices.rend(), [&](const auto& c) { return IsChosen(row, c); });
    // Counts from the far end of the reversed list: if the last of three choices fits, the
    // distance is 3 and the result 2. If none fits, the distance is 0 and the result -1.
    return static_cast<int>(row.choices.rend() - found) - 1;
}

std::string TextOf(const LSettingsRow& row) {
    const int choice = FindChoice(row);
    if (choice >= 0 && !row.values.empty()) return row.choices[static_cast<size_t>(choice)].text;
    // The typed number counts if the row's first value is 0, which Read sets after typing, or if
    // there are no values. So 192 with the unit " kbps" becomes "192 kbps". Any other value that
    // fits no choice leaves the field empty.
    const bool isNumber = row.values.empty() || row.values.front().Get() == 0;
    return isNumber ? std::to_string(*row.number) + row.unit : "";
}

// True for a number that is followed by its unit, or by the beginning of the unit.
bool CanBeTyped(std::string_view text, std::string_view unit) {
    // With the unit " kbps", "192 k" leaves " k" and is accepted, while "192x" leaves "x" and is
    // refused. Digits alone or an empty text leave nothing, which any unit starts with, so the
    // user can clear the field.
    text.remove_prefix(std::min(text.find_first_not_of("0123456789"), text.size()));
    return unit.starts_with(text);
}

}  // namespace

void LSettingsValue::Set(int value) const {
    if (flag_) {
        *flag_ = value != 0;
    } else {
        *number_ = value;
    }
}

std::vector<LSettingsChoice> ListNumbers(std::initializer_list<int> numbers) {
    std::vector<LSettingsChoice> choices;
    choices.reserve(numbers.size());
    for (const int number : numbers) choices.push_back({std::to_string(number), {number}});
    return choices;
}

bool LSettingsDialog::Run(LWindow* owner) { return RunModal(owner, {.title = title}); }

// Building

void LSettingsDialog::Build() {
    // One line for each row, groups included, so that both lists share their index.
    lines_.assign(rows.size(), {});
    radioValues_.clear();
    for (size_t i = 0; i < rows.size(); ++i) CreateControls(i);
    CreateOkCancelButtons(openHelp != nullptr);
    if (restoreDefaults) CreateButton(kDefaults, "По умолчанию");
    ShowAll();
    BuildLayout();
    CenterOnParent();
}

void LSettingsDialog::CreateControls(size_t index) {
    const LSettingsRow& row = rows[index];
    const int caption = CaptionId(index), control = ControlId(index);
    if (row.control == LSettingsRow::Group) {
        if (!row.caption.empty()) CreateGroupBox(caption, row.caption);
        return;
    }
    if (row.control == LSettingsRow::Radio) {
        // Compares which variables the rows edit, not their present numbers. Neighbouring rows
        // that edit the same ones thus continue one group, and their buttons exclude one another.
        if (row.values != radioValues_) BeginRadioGroup();
        radioValues_ = row.values;
        int id = caption;
        for (const LSettingsChoice& choice : row.choices) {
            CreateRadioButton(id, choice.text);
            SetToolTip(id++, choice.toolTip);
        }
    } else if (HasCheckBox(row)) {
        CreateCheckBox(caption, row.caption);
    } else if (row.control != LSettingsRow::Button) {
        // A button row carries its caption on the button itself, so it gets no text here.
        CreateStaticText(caption, row.caption);
    }
    switch (row.control) {
        case LSettingsRow::List:
            CreatePullDownList(control);
            for (const LSettingsChoice& choice : row.choices) AddPullDownListItem(control, choice.text);
            break;
        case LSettingsRow::Combo:
            CreateComboBox(control);
            for (const LSettingsChoice& choice : row.choices) AddComboItem(control, choice.text);
            for (const int number : row.proposals) AddComboItem(control, std::to_string(number) + row.unit);
            SetEditFilter(control, [unit = row.unit](const std::string& text) { return CanBeTyped(text, unit); });
            break;
        case LSettingsRow::Number:
            CreateUpDownInput(control);
            SetSpinRange(control, row.minimum, row.maximum, 1, row.decimal ? 2 : 0);
            break;
        case LSettingsRow::Button: CreateButton(control, row.caption); break;
        default: break;
    }
    // Typing sends the control's own id, and leaving the field sends this second one, which tells
    // OnCommand that the number is complete.
    if (IsField(row)) SetControlCommandId(control, LeaveCommand(index), LControlEvent::FocusLost);
    // The arrows give a complete number at once, so they needn't wait for the focus to leave.
    if (row.control == LSettingsRow::Number) SetControlCommandId(control, LeaveCommand(index), LControlEvent::Press);
    if (!row.toolTip.empty()) SetToolTip(IsBesideCaption(row) ? control : caption, row.toolTip);
}

void LSettingsDialog::MeasureColumns() {
    captionWidth_ = listWidth_ = 0;
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].control == LSettingsRow::List || rows[i].control == LSettingsRow::Combo) {
            for (const LSettingsChoice& choice : rows[i].choices) {
                listWidth_ = std::max(listWidth_, MeasureLabelText(choice.text) + kAroundText);
            }
        }
        if (!IsBesideCaption(rows[i]) || rows[i].caption.empty() || rows[i].control == LSettingsRow::Button) continue;
        const int id = CaptionId(i);
        // The indent is part of the column here and is subtracted again in AddToLayout. With an
        // indent of 10, a caption of 80 reserves 90, then gets a margin of 10 and a width of 80,
        // so controls of indented and other rows line up.
        captionWidth_ = std::max(captionWidth_, (rows[i].flag ? GetButtonWidth(id) : GetControlTextWidth(id)) +
                                                    (rows[i].isIndented ? kIndent : 0));
    }
}

void LSettingsDialog::BuildLayout() {
    MeasureColumns();
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& all = table->AddChildBox({.verticalWeight = 0});
    all.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    // The box that receives the next rows. A group with a caption replaces it by its own, and one
    // without returns to the outer box.
    LGUILayoutTable* box = &all;
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].control == LSettingsRow::Group) {
            if (i > 0) all.AddSpacer({.height = kRowGap, .verticalWeight = 0});
            box = rows[i].caption.empty() ? &all : &all.AddGroupBox(CaptionId(i)).AddChildBox({.verticalWeight = 0});
        } else {
            AddToLayout(*box, i);
        }
    }
    table->AddDialogButtons({.help = openHelp != nullptr, .extra = restoreDefaults ? kDefaults : 0});
    SetLayout(std::move(table));
    for (const Line& line : lines_) {
        // Groups have no item, but their isShown stays true, so they are passed over.
        if (!line.isShown) line.item->Show(false);
    }
}

void LSettingsDialog::AddToLayout(LGUILayoutTable& box, size_t index) {
    const LSettingsRow& row = rows[index];
    const double indent = row.isIndented ? kIndent : 0;
    LGUILayoutTable& line = box.AddHBox({.verticalWeight = 0});
    line.margins = {indent, box.GetColumnCount() > 0 && &row != rows.data() ? kRowGap : 0, 0, 0};
    lines_[index].item = &line;
    lines_[index].isShown = line.visible = IsShown(row);
    if (row.control == LSettingsRow::Check) {
        line.AddControl(CaptionId(index), {.height = kRowHeight, .verticalWeight = 0});
        return;
    }
    if (row.control == LSettingsRow::Radio) {
        for (int id = CaptionId(index); id < CaptionId(index) + static_cast<int>(row.choices.size()); ++id) {
            if (id != CaptionId(index)) line.AddSpacer({kIndent, 0, 0, 0});
            line.AddControl(id, {GetButtonWidth(id), kRowHeight, 0, 0});
        }
        line.AddSpacer({.verticalWeight = 0});
        return;
    }
    const LLayoutSize captionSize{captionWidth_ - indent, kRowHeight, 0, 0};
    if (row.control == LSettingsRow::Button) {
        line.AddSpacer(captionSize);
    } else {
        line.AddControl(CaptionId(index), captionSize);
    }
    line.AddSpacer({kButtonGap, 0, 0, 0});
    const bool isWide = row.control == LSettingsRow::List || row.control == LSettingsRow::Combo;
    const double controlWidth = isWide                                ? listWidth_
                                : row.control == LSettingsRow::Number ? kNumberWidth
                                                                      : GetButtonWidth(ControlId(index));
    // Lists and combo boxes share the spare width of the line. Other controls keep their width,
    // and the spacer after them takes the rest.
    line.AddControl(ControlId(index), {controlWidth, kRowHeight, isWide ? 100 : 0, 0});
    if (!isWide) line.AddSpacer({.verticalWeight = 0});
}

// Values and controls

void LSettingsDialog::Show(size_t index) {
    const LSettingsRow& row = rows[index];
    const int caption = CaptionId(index), control = ControlId(index);
    if (row.flag) SetCheck(caption, *row.flag);
    switch (row.control) {
        case LSettingsRow::List: SetPullDownSelection(control, FindChoice(row)); break;
        case LSettingsRow::Combo: SetControlText(control, TextOf(row)); break;
        case LSettingsRow::Number: SetSpinValue(control, row.decimal ? *row.decimal : *row.number); break;
        // The box is ticked if the choice for on fits; any other value appears as off.
        case LSettingsRow::Check: SetCheck(caption, IsChosen(row, GetCheckChoice(row, true))); break;
        case LSettingsRow::Radio:
            for (size_t i = 0; i < row.choices.size(); ++i) {
                SetCheck(caption + static_cast<int>(i), IsChosen(row, row.choices[i]));
            }
            break;
        default: break;
    }
    if (!IsField(row)) return;
    // The text is read back from the control, not taken from the record, so that Read compares
    // with what the field really holds.
    lines_[index].shownText = GetEditText(control);
    lines_[index].isTyped = false;
}

void LSettingsDialog::ShowAll() {
    for (size_t i = 0; i < rows.size(); ++i) Show(i);
}

// Fields also send their commands if the user hasn't changed them.
void LSettingsDialog::Read(size_t index) {
    const LSettingsRow& row = rows[index];
    const int caption = CaptionId(index), control = ControlId(index);
    if (row.flag) *row.flag = IsChecked(caption);
    if (IsField(row)) {
        Line& line = lines_[index];
        // Once set, this stays true until Show writes the field again, even if the user types the
        // old text.
        line.isTyped = line.isTyped || GetEditText(control) != line.shownText;
        // An untouched field may be empty because it can't show its value. Reading it would
        // overwrite that value.
        if (!line.isTyped) return;
    }
    switch (row.control) {
        case LSettingsRow::List: {
            const int chosen = GetPullDownSelection(control);
            // Without a selection, the value that the list couldn't show is kept.
            if (chosen >= 0) Choose(row, row.choices[static_cast<size_t>(chosen)]);
            break;
        }
        case LSettingsRow::Combo: {
            const std::string text = GetEditText(control);
            const auto choice = std::ranges::find(row.choices, text, &LSettingsChoice::text);
            if (choice != row.choices.end()) return Choose(row, *choice);
            *row.number = ParseInt(text);
            // Marks the number as the one in use, so that TextOf shows it unless a choice fits
            // this 0.
            if (!row.values.empty()) row.values.front().Set(0);
            break;
        }
        case LSettingsRow::Number:
            if (row.decimal) {
                *row.decimal = GetDecimalValue(control);
            } else {
                *row.number = GetSpinValue(control);
            }
            break;
        case LSettingsRow::Check: Choose(row, GetCheckChoice(row, IsChecked(caption))); break;
        case LSettingsRow::Radio:
            for (size_t i = 0; i < row.choices.size(); ++i) {
                if (IsChecked(caption + static_cast<int>(i))) Choose(row, row.choices[i]);
            }
            break;
        default: break;
    }
}

// Events

void LSettingsDialog::OnCommand(int id, int notifyCode) {
    // Restoring changes the record behind the controls, so they are all written again.
    if (id == kDefaults) {
        restoreDefaults();
        return ShowAll();
    }
    const int index = (id - kFirstRow) / kIdsPerRow;
    // The lower limit needs its own test: 99 gives -1 / 3, which C++ rounds to 0, and would pass
    // as row 0.
    if (id < kFirstRow || index >= static_cast<int>(rows.size())) return LDialog::OnCommand(id, notifyCode);
    const auto row = static_cast<size_t>(index);
    const bool isLeft = IsField(rows[row]) && id == LeaveCommand(row);
    // Leaving an untouched field changes nothing, so neither the callback nor ShowAll runs.
    if (isLeft && !lines_[row].isTyped) return;
    // When a field is left, its text has already been read by the commands sent during typing.
    if (!isLeft) Read(row);
    // While the user is typing, the number may be incomplete, so other rows don't use it yet.
    if (IsField(rows[row]) && id == ControlId(row)) return;
    if (rows[row].flag && id == CaptionId(row) && *rows[row].flag) SetDefaultControl(ControlId(row));
    if (rows[row].changed) {
        // The callback may destroy the dialog, so the id is saved first and no member is used
        // until the window has been found again.
        const LWindowId self = Id();
        rows[row].changed(*this);
        if (!FindWindow(self)) return;
    }
    // Other rows may depend on this one. It also completes a typed text, such as "192" to "192
    // kbps", and marks the fields as untouched.
    ShowAll();
}

bool LSettingsDialog::IsEnabled(const LSettingsRow& row) const {
    // A single choice that is already in use leaves nothing to choose. If the value doesn't fit
    // it, the list stays enabled, so that the user can still pick it.
    if (row.control == LSettingsRow::List && row.choices.size() < 2 && FindChoice(row) >= 0) return false;
    return !row.isEnabled || row.isEnabled();
}

void LSettingsDialog::UpdateControls() {
    for (size_t i = 0; i < rows.size(); ++i) {
        const bool isEnabled = IsEnabled(rows[i]);
        if (rows[i].control != LSettingsRow::Group) EnableControl(CaptionId(i), isEnabled);
        // A flag that is off disables the control but not its check box, or it couldn't be turned
        // on again. For radio rows, the two ids are the two buttons.
        EnableControl(ControlId(i), isEnabled && (!rows[i].flag || *rows[i].flag));
    }
    ShowAndHideRows();
}

// The height of the dialog changes with its rows.
void LSettingsDialog::ShowAndHideRows() {
    bool changed = false;
    for (size_t i = 0; i < rows.size(); ++i) {
        const bool isShown = IsShown(rows[i]);
        if (isShown == lines_[i].isShown) continue;
        // The layout needs `visible` to leave out the row's space, while Show affects the controls
        // themselves.
        lines_[i].isShown = lines_[i].item->visible = isShown;
        lines_[i].item->Show(isShown);
        changed = true;
    }
    if (!changed) return;
    // Measuring must come first, since it yields the height for the new client size. The width
    // stays as it is.
    GetLayout()->Measure(kFullLayout);
    SetClientSize({GetSize().w, GetLayout()->size.height});
    Relayout();
}

bool LSettingsDialog::OnOK() {
    for (size_t i = 0; i < rows.size(); ++i) {
        // A hidden row isn't checked, because the user couldn't correct it.
        if (!lines_[i].isShown || !rows[i].findError) continue;
        const std::string error = rows[i].findError();
        if (error.empty()) continue;
        // Shows the stored value that was refused, so that the field and the message agree.
        // Nothing is saved here at all, as Read has already written the values to the record.
        Show(i);
        SetDefaultControl(ControlId(i));
        ShowBubbleTip(ControlId(i), error, errorTitle);
        return false;
    }
    return true;
}

void LSettingsDialog::ShowHelp() {
    if (openHelp) openHelp();
}
