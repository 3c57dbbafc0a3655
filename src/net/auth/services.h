// The hosts of the services, and this program's ids there. Both can be changed in the settings file, in the sections
// "ServiceHosts" and "ServiceCredentials"; docs/services.md tells users how.
#pragma once

#include <string>
#include <string_view>

// A missing entry is added to the file with its default value, so that users find it.
std::string ReadServiceHost(std::string_view name, std::string_view usual = {});  // "example.org" or "127.0.0.1:8443"
std::string ReadServiceCredential(std::string_view name, std::string_view usual = {});
