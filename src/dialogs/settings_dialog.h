// Dialogs that edit a record. They are described by rows with a caption, a control, and the edited values. Changes are
// written to the record at once, so that rows can depend on each other. So edit a copy, and use it if Run returns true.
//
//   LSettingsDialog dialog;
//   dialog.title = "Настройки кодирования DV";
//   dialog.rows = {
//       {.control = LSettingsRow::Group, .caption = "Видео"},
//       {.control = LSettingsRow::Radio, .values = {dv.pal}, .choices = {{"NTSC", {0}}, {"PAL", {1}}}},
//       {.control = LSettingsRow::Check, .caption = "Широкоэкранный", .values = {dv.wideScreen}},
//   };
//   if (dialog.Run(owner)) ...
//
// If a control can't show the value, such as a bit rate that isn't in the list, it is empty, and the value is kept
// until the user chooses another one.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "gui/windows/dialog.h"

// A number or a flag of the record.
class LSettingsValue {
public:
    LSettingsValue(int& number) : number_(&number) {}
    LSettingsValue(bool& flag) : flag_(&flag) {}

    int Get() const { return flag_ ? *flag_ : *number_; }
    void Set(int value) const;
    bool operator==(const LSettingsValue&) const = default;

private:
    int* number_ = nullptr;
    bool* flag_ = nullptr;
};

struct LSettingsChoice {
    std::string text;
    std::vector<int> numbers;  // the row's values for this choice; missing ones aren't changed
    std::string toolTip = {};  // of a radio button
};

struct LSettingsRow {
    enum Control {
        Group,   // a frame around the following rows; without a caption it only ends the last one
        List,    // one of the choices
        Combo,   // one of the choices or a number that the user types
        Number,  // a number with arrows, within the limits
        Check,   // its choices are for off and on; without choices 0 and 1
        Radio,   // one or two choices, side by side; rows with the same values exclude one another
        Button,
    };

    Control control = List;
    std::string caption;
    std::vector<LSettingsValue> values;
    std::vector<LSettingsChoice> choices;
    std::string toolTip = {};

    // For Combo: the typed number, and the numbers in the list. Typing sets the row's first value to 0.
    int* number = nullptr;
    std::vector<int> proposals = {};
    std::string unit = {};  // " kbps"

    // For Number: its limits, and its value if that is a decimal number.
    double* decimal = nullptr;  // with two decimal places
    int minimum = 0, maximum = 0;

    bool* flag = nullptr;  // edited by a check box instead of the caption, which enables the control
    bool isIndented = false;

    std::function<bool()> isShown = {}, isEnabled = {};  // null means always
    std::function<void(LWindow& dialog)> changed = {};   // called after the user has changed the row
    std::function<std::string()> findError = {};         // called by OK; returns "" if the value is right
};

std::vector<LSettingsChoice> ListNumbers(std::initializer_list<int> numbers);  // with the numbers as texts

class LSettingsDialog : public LDialog {
public:
    std::string title;
    std::vector<LSettingsRow> rows;
    std::string errorTitle;                 // above what findError returns
    std::function<void()> restoreDefaults;  // null if there is no button for it
    std::function<void()> openHelp;         // null if there is no help button

    bool Run(LWindow* owner);

protected:
    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    struct Line {  // the state of a row while the dialog is open
        LGUILayoutItem* item = nullptr;
        std::string shownText;  // the text that was last written to the field
        bool isTyped = false;   // true if the user has changed the text since
        bool isShown = true;
    };

    void CreateControls(size_t row);
    void MeasureColumns();
    void BuildLayout();
    void AddToLayout(LGUILayoutTable& box, size_t row);
    void Show(size_t row);
    void ShowAll();
    void Read(size_t row);
    bool IsEnabled(const LSettingsRow& row) const;
    void ShowAndHideRows();

    std::vector<Line> lines_;
    std::vector<LSettingsValue> radioValues_;  // of the radio buttons that were created last
    double captionWidth_ = 0, listWidth_ = 0;  // of all rows
};
