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
    uint16_t port = 0;  // 0: the text has no valid port
};
LHostPort ParseHostPort(std::string_view text, uint16_t defaultPort);  // "example.org:8080"

using LHostAddressList = std::vector<in_addr>;

// At most four addresses. The system's look-up can't be interrupted; after a stop it ends on its own thread.
LResult ResolveHostAddresses(LTaskContext& task, const std::string& host, int timeoutMs, LHostAddressList& addresses);

bool IsPrivateIPv4(in_addr address);          // of a home, an office or this machine
std::optional<in_addr> GetLocalLanAddress();  // this machine's address in the local network
