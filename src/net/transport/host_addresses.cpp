#include "net/transport/host_addresses.h"

#include <charconv>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>

#include "net/transport/look_up.h"

namespace {

constexpr size_t kMostAddresses = 4;

LHostAddressList LookUp(const std::string& host) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return {};
    LHostAddressList addresses;
    for (const addrinfo* item = found; item && addresses.size() < kMostAddresses; item = item->ai_next) {
        addresses.push_back(reinterpret_cast<const sockaddr_in*>(item->ai_addr)->sin_addr);
    }
    freeaddrinfo(found);
    return addresses;
}

}  // namespace

LHostPort ParseHostPort(std::string_view text, uint16_t defaultPort) {
    const size_t colon = text.find(':');
    if (colon == text.npos) return {std::string(text), defaultPort};
    const char* const end = text.data() + text.size();
    uint16_t port = 0;
    const auto [rest, error] = std::from_chars(text.data() + colon + 1, end, port);
    return {std::string(text.substr(0, colon)), error == std::errc() && rest == end ? port : uint16_t{0}};
}

LResult ResolveHostAddresses(LTaskContext& task, const std::string& host, int timeoutMs, LHostAddressList& addresses) {
    if (in_addr written; inet_pton(AF_INET, host.c_str(), &written) == 1) {
        addresses = {written};
        return LResult::Done;
    }
    const LResult result = LookUpAside(task, timeoutMs, addresses, [host] { return LookUp(host); });
    return result == LResult::Done && addresses.empty() ? LResult::Failed : result;
}

bool IsPrivateIPv4(in_addr address) {
    const uint32_t number = ntohl(address.s_addr);
    constexpr struct {
        uint32_t network, mask;
    } kPrivate[] = {
        {0x0a000000, 0xff000000},  // 10.x.x.x
        {0x7f000000, 0xffff0000},  // 127.0.x.x
        {0xa9fe0000, 0xffff0000},  // 169.254.x.x
        {0xac100000, 0xfff00000},  // 172.16.x.x to 172.31.x.x
        {0xc0a80000, 0xffff0000},  // 192.168.x.x
    };
    for (const auto& range : kPrivate) {
        if ((number & range.mask) == range.network) return true;
    }
    return false;
}

std::optional<in_addr> GetLocalLanAddress() {
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return {};
    std::optional<in_addr> found;
    for (const ifaddrs* item = interfaces; item && !found; item = item->ifa_next) {
        constexpr unsigned kUsable = IFF_UP | IFF_RUNNING;
        const bool isUsable = (item->ifa_flags & (kUsable | IFF_LOOPBACK | IFF_POINTOPOINT)) == kUsable;
        if (!isUsable || !item->ifa_addr || item->ifa_addr->sa_family != AF_INET) continue;
        const in_addr address = reinterpret_cast<const sockaddr_in*>(item->ifa_addr)->sin_addr;
        if (IsPrivateIPv4(address) && ntohl(address.s_addr) >> 24 != IN_LOOPBACKNET) found = address;
    }
    freeifaddrs(interfaces);
    return found;
}
