/*
 * Splits web addresses and follows links from one to another. Parse refuses whatever isn't a
 * complete http or https address, and Resolve either hands a reference to Parse or combines it
 * with the current path. Both cut off the fragment, which isn't sent to servers, and build the
 * target with AppendTarget, so that it fits into a request line.
 */
#include "net/http/url.h"

#include <algorithm>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "net/transport/host_addresses.h"

namespace {

constexpr uint16_t kPort = 80, kSecurePort = 443;

bool IsHostCharacter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '.' || c == '-' ||
           c == '_';
}

// Escapes spaces and non-ASCII characters, which redirects may contain, but requests may not. Existing escapes are
// kept.
void AppendTarget(std::string& to, std::string_view text) {
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte <= ' ' || byte >= 0x7f) {
            AppendFormat(to, "%%%02X", byte);
        } else {
            to += c;
        }
    }
}

// Removes "." and ".." from a path.
std::string SimplifyPath(std::string_view path) {
    std::string simple;
    while (!path.empty()) {
        path.remove_prefix(1);  // removes the slash
        const std::string_view name = TakeUntil(path, "/");
        // Removes the last name, so "/a/b/../c" becomes "/a/c". At the root there is nothing to
        // remove, and the ".." is just dropped.
        if (name == "..") simple.resize(std::min(simple.rfind('/'), simple.size()));
        if (name != "." && name != "..") {
            simple += '/';
            simple += name;
        } else if (path.empty()) {
            // A final "." or ".." names a folder, so a slash stays: "/a/b/.." becomes "/a/".
            simple += '/';
        }
    }
    return simple;
}

}  // namespace

std::string LUrl::HostWithPort() const {
    return port == (IsSecure() ? kSecurePort : kPort) ? host : FormatString("%s:%d", host, port);
}

std::string LUrl::ToText() const { return scheme + "://" + HostWithPort() + target; }

std::optional<LUrl> LUrl::Parse(std::string_view text) {
    text = text.substr(0, text.find('#'));
    const size_t schemeEnd = text.find("://");
    if (schemeEnd == text.npos) return {};
    LUrl url;
    url.scheme = MakeLowerCase(std::string(text.substr(0, schemeEnd)));
    if (url.scheme != "http" && url.scheme != "https") return {};
    text.remove_prefix(schemeEnd + 3);
    const LHostPort host = ParseHostPort(TakeUntil(text, "/?"), url.IsSecure() ? kSecurePort : kPort);
    if (host.host.empty() || !host.port || !std::ranges::all_of(host.host, IsHostCharacter)) return {};
    url.host = host.host;
    url.port = host.port;
    // An address with a query but no path, such as "example.org?a=1" after the scheme, gets the
    // target "/?a=1".
    url.target = text.starts_with('/') ? "" : "/";
    AppendTarget(url.target, text);
    return url;
}

std::optional<LUrl> LUrl::Resolve(std::string_view reference) const {
    reference = reference.substr(0, reference.find('#'));
    if (reference.starts_with("//")) return Parse(scheme + ":" + std::string(reference));
    // A colon before the first slash or question mark ends a scheme. Parse then refuses others,
    // such as "mailto:".
    if (reference.substr(0, reference.find_first_of("/?")).find(':') != reference.npos) return Parse(reference);

    const std::string_view path = std::string_view(target).substr(0, target.find('?'));
    std::string full(reference);
    if (reference.empty()) return *this;
    if (reference.starts_with('?')) {
        full.insert(0, path);
    } else if (!reference.starts_with('/')) {
        // On a page "/a/list?x=1", the reference "b.zip" becomes "/a/b.zip".
        full.insert(0, path.substr(0, path.rfind('/') + 1));
    }
    // The query is split off first, so that dots and slashes in it aren't taken for folders.
    const size_t query = std::min(full.find('?'), full.size());
    LUrl url = *this;
    url.target.clear();
    AppendTarget(url.target, SimplifyPath(std::string_view(full).substr(0, query)));
    AppendTarget(url.target, std::string_view(full).substr(query));
    return url;
}
