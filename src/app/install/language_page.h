// Asks users whose desktop speaks another language, at the first start of a version, whether they would rather have the
// program in that one.
#pragma once

#include <string>

#include "app/install/applications.h"

struct LLanguageBuild {
    const char *code, *version;
    const char *question, *button;  // the button's text names the version
    const char *progressTitle, *progress;

    LProgramArchive GetArchive() const;
};
const LLanguageBuild* FindLanguageBuild(const std::string& language);  // null: there is none to offer

bool OfferOtherLanguage();  // true: they have chosen it, and it was started in place of this one
