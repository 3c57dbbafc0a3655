// What the user's system knows about their mail. Other mail programs read it, too.
#pragma once

#include <string>

struct LSystemMailSettings {
    std::string smtpHost, account;  // "" when nobody has set them
};

LSystemMailSettings GetSystemMailSettings();
