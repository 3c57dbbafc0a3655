// The mail settings of the user's system, which other mail programs also use.
#pragma once

#include <string>

struct LSystemMailSettings {
    std::string smtpHost, account;  // "" if they aren't set
};

LSystemMailSettings GetSystemMailSettings();
