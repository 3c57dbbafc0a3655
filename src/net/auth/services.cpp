/*
 * Reads hosts and credentials from their settings sections, first storing the default where an
 * entry doesn't exist. An existing entry is never overwritten, even if it is empty.
 */
#include "net/auth/services.h"

#include "corelib/settings/settings.h"

namespace {

std::string ReadOrWrite(std::string_view section, std::string_view name, std::string_view usual) {
    if (!SettingExists(section, name)) WriteSetting(section, name, usual);
    return ReadSetting(section, name, usual);
}

}  // namespace

std::string ReadServiceHost(std::string_view name, std::string_view usual) {
    return ReadOrWrite("ServiceHosts", name, usual);
}

std::string ReadServiceCredential(std::string_view name, std::string_view usual) {
    return ReadOrWrite("ServiceCredentials", name, usual);
}
