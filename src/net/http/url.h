// The parts of a web address such as "https://example.org:8443/files?name=a".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct LUrl {
    std::string scheme;  // "http" or "https"
    std::string host;
    uint16_t port = 0;
    std::string target = "/";  // path and query, as they stand in a request; never with blanks or line breaks

    bool IsSecure() const { return scheme == "https"; }
    std::string HostWithPort() const;  // without the scheme's usual port
    std::string ToText() const;

    static std::optional<LUrl> Parse(std::string_view text);
    std::optional<LUrl> Resolve(std::string_view reference) const;  // the address of a link on this page
};
