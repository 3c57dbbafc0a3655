#include "net/mail/system_settings.h"

#include <cstdlib>

namespace {

std::string ReadVariable(const char* name) {
    const char* const value = getenv(name);
    return value ? value : "";
}

}  // namespace

LSystemMailSettings GetSystemMailSettings() {
    return {.smtpHost = ReadVariable("SMTPSERVER"), .account = ReadVariable("EMAIL")};
}
