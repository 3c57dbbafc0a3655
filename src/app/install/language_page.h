// At the first start of a version, offers the program in the language of the desktop if that isn't Russian.
#pragma once

#include <string>

#include "app/install/applications.h"

struct LLanguageBuild {
    const char *code, *version;
    const char *question, *button;  // `button` contains "%s" for the version
    const char *progressTitle, *progress;

    LProgramArchive GetArchive() const;
};
const LLanguageBuild* FindLanguageBuild(const std::string& language);  // null if there is no build in that language

bool OfferOtherLanguage();  // true if the user has accepted, and the other program was started instead of this one
