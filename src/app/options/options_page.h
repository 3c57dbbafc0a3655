// A page of settings, described by its rows. Build reads them, and OK writes them.
#pragma once

#include <span>

#include "dialogs/property_sheet.h"

struct LOption {
    enum Control {
        Group,  // a frame around the rows that follow
        Number,
        Check,
    };

    Control control;
    int id;  // of the control; that of its caption is one higher
    const char* caption;
    const char *section = nullptr, *key = nullptr;
    int usual = 0;  // of a check box: whether it is on
    int maximum = 0, step = 0, minimum = 0;
    bool (*store)(int value) = nullptr;  // instead of writing it; true: it needs a restart
};

class LOptionsPage : public LDialogPage {
public:
    LOptionsPage(std::span<const LOption> options, const char* helpTopic) : options_(options), helpTopic_(helpTopic) {}

    void Build() override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    const std::span<const LOption> options_;
    const char* const helpTopic_;
};

void TellToRestart(LWindow& window);
