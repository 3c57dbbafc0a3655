// Dialogs that edit a record, described by their rows: captions, controls, and the values behind them. What the user
// changes goes into the record at once, so that rows can depend on one another. Give the dialog a copy, and take that
// over when Run returns true.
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
// A value that a row can't show, such as a bit rate that a list lacks, leaves its control empty and stays as it is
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
    std::vector<int> numbers;  // what it sets the row's values to; those behind the last number don't matter
    std::string toolTip = {};  // of a radio button
};

struct LSettingsRow {
    enum Control {
        Group,   // a frame around the rows that follow; without a caption they stand free again
        List,    // one of the choices
        Combo,   // one of the choices or a number that the user types
        Number,  // with arrows, within the limits
        Check,   // its choices are off and on; without any they are 0 and 1
        Radio,   // one or two choices, side by side; rows with the same values exclude one another
        Button,
    };

    Control control = List;
    std::string caption;
    std::vector<LSettingsValue> values;
    std::vector<LSettingsChoice> choices;
    std::string toolTip = {};

    // Of a Combo: what the user types, which sets the row's first value to 0.
    int* number = nullptr;
    std::vector<int> proposals = {};
    std::string unit = {};  // " kbps"

    // Of a Number, which has its number or this one.
    double* decimal = nullptr;  // with two places
    int minimum = 0, maximum = 0;

    bool* flag = nullptr;  // makes the caption a check box, which enables the control
    bool isIndented = false;

    std::function<bool()> isShown = {}, isEnabled = {};  // always, when there is none
    std::function<void(LWindow& dialog)> changed = {};   // by the user, who has left the field
    std::function<std::string()> findError = {};         // asked by OK; "": the value is right
};

std::vector<LSettingsChoice> ListNumbers(std::initializer_list<int> numbers);  // choices named by themselves

class LSettingsDialog : public LDialog {
public:
    std::string title;
    std::vector<LSettingsRow> rows;
    std::function<void()> restoreDefaults;  // of the record; without it there is no button for that
    std::function<void()> openHelp;         // likewise

    bool Run(LWindow* owner);

protected:
    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    struct Line {  // what belongs to a row while the dialog shows
        LGUILayoutItem* item = nullptr;
        std::string shownText;  // of a field, as it was set last
        bool isTyped = false;   // it has been another one since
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
    std::vector<LSettingsValue> radioValues_;  // of the last radio buttons that were made
    double captionWidth_ = 0, listWidth_ = 0;  // of all rows
};
