// Looks up the IPv4 addresses of a host.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <netinet/in.h>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

struct LHostPort {
    std::string host;
    uint16_t port = 0;  // 0 if the text has no valid port
};
LHostPort ParseHostPort(std::string_view text, uint16_t defaultPort);  // for example "example.org:8080"

using LHostAddressList = std::vector<in_addr>;

// Returns at most four addresses. The system's look-up can't be interrupted; if the task is stopped, the look-up ends
// later on its own thread.
LResult ResolveHostAddresses(LTaskContext& task, const std::string& host, int timeoutMs, LHostAddressList& addresses);

bool IsPrivateIPv4(in_addr address);          // true for addresses in local networks and on this computer
std::optional<in_addr> GetLocalLanAddress();  // returns the address of this computer in the local network
