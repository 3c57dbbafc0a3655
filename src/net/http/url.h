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
    std::string target = "/";  // the path and the query as sent in a request; contains no spaces or line breaks

    bool IsSecure() const { return scheme == "https"; }
    std::string HostWithPort() const;  // omits the default port of the scheme
    std::string ToText() const;

    static std::optional<LUrl> Parse(std::string_view text);
    // Returns the address to which a link on this page leads.
    std::optional<LUrl> Resolve(std::string_view reference) const;
};
