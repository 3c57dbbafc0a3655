// The hosts of web services, and the ids and keys with which this program identifies itself. Both can be changed in the
// settings file, in the sections "ServiceHosts" and "ServiceCredentials" (see docs/services.md).
#pragma once

#include <string>
#include <string_view>

// If an entry is missing, it is added to the file with the default value `usual`, so that users can find it.
std::string ReadServiceHost(std::string_view name, std::string_view usual = {});
std::string ReadServiceCredential(std::string_view name, std::string_view usual = {});
