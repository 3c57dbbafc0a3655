// A page of options, described by a table. Build reads the settings, and OnOK writes them.
#pragma once

#include <span>

#include "dialogs/property_sheet.h"

struct LOption {
    enum Control {
        Group,  // a frame around the following rows
        Number,
        Check,
    };

    Control control;
    int id;  // of the control; the caption has the next id
    const char* caption;
    const char *section = nullptr, *key = nullptr;
    int usual = 0;  // the default value; for a check box, 1 if it is checked
    int maximum = 0, step = 0, minimum = 0;
    bool (*store)(int value) = nullptr;  // called instead of writing the setting; true if the change needs a restart
};

class LOptionsPage : public LDialogPage {
public:
    LOptionsPage(std::span<const LOption> options, const char* helpTopic)
        : LDialogPage(false, true), options_(options), helpTopic_(helpTopic) {}

    void Build() override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    const std::span<const LOption> options_;
    const char* const helpTopic_;
};

void TellToRestart(LWindow& window);
