// Where a host can be reached: the Internet addresses (version 4) of its name.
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
    uint16_t port = 0;  // 0: what stood there is no port
};
LHostPort ParseHostPort(std::string_view text, uint16_t defaultPort);  // "example.org:8080"

using LHostAddressList = std::vector<in_addr>;

// At most four addresses. The system's look-up can't be stopped: when the task is, it goes on alone.
LResult ResolveHostAddresses(LTaskContext& task, const std::string& host, int timeoutMs, LHostAddressList& addresses);

bool IsPrivateIPv4(in_addr address);          // of a home, an office or this machine
std::optional<in_addr> GetLocalLanAddress();  // under which others in the same network see this machine
