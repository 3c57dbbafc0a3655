/*
 * Checks the form of an address by its lengths, dots and permitted characters, without asking
 * whether the mailbox exists.
 */
#include "net/mail/address.h"

#include <algorithm>

namespace {

constexpr size_t kLongestAddress = 320, kLongestName = 64, kLongestDomain = 255;

bool IsLetterOrDigit(char c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

}  // namespace

bool IsValidEmailAddress(std::string_view address) {
    const size_t at = address.find('@');
    if (at == address.npos || address.size() > kLongestAddress) return false;
    // A second "@" ends up in the domain, where the character check refuses it.
    const std::string_view name = address.substr(0, at), domain = address.substr(at + 1);
    if (name.empty() || name.size() > kLongestName || domain.empty() || domain.size() > kLongestDomain) return false;
    if (address.find("..") != address.npos || name.starts_with('.') || name.ends_with('.')) return false;
    // front and back need a domain that isn't empty, which the length check above ensures. The
    // required dot refuses "name@localhost".
    if (!IsLetterOrDigit(domain.front()) || !IsLetterOrDigit(domain.back()) || domain.find('.') == domain.npos)
        return false;
    constexpr std::string_view kInName = ".!#$%&'*+-/=?^_`{|}~", kInDomain = ".-";
    return std::ranges::all_of(name, [&](char c) { return IsLetterOrDigit(c) || kInName.find(c) != kInName.npos; }) &&
           std::ranges::all_of(domain,
                               [&](char c) { return IsLetterOrDigit(c) || kInDomain.find(c) != kInDomain.npos; });
}
