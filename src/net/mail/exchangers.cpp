#include "net/mail/exchangers.h"

#include <algorithm>
#include <utility>

#include <arpa/nameser.h>
#include <resolv.h>

#include "net/transport/look_up.h"

namespace {

constexpr size_t kLargestAnswer = 64 << 10;

std::string AskNameServer(const std::string& domain) {
    std::string answer(kLargestAnswer, '\0');
    const int size = res_query(domain.c_str(), ns_c_in, ns_t_mx, reinterpret_cast<unsigned char*>(answer.data()),
                               static_cast<int>(answer.size()));
    answer.resize(static_cast<size_t>(std::clamp<int>(size, 0, kLargestAnswer)));
    return answer;
}

}  // namespace

LResult LookupMailExchangers(LTaskContext& task, const std::string& domain, int timeoutMs,
                             std::vector<std::string>& hosts) {
    hosts = {domain};
    if (domain.find(':') != domain.npos) return LResult::Done;
    std::string answer;
    const LResult result = LookUpAside(task, timeoutMs, answer, [domain] { return AskNameServer(domain); });
    std::vector<std::string> found = ReadMailExchangers(answer);
    if (!found.empty()) hosts = std::move(found);
    return result;
}

std::vector<std::string> ReadMailExchangers(std::string_view answer) {
    const auto* const bytes = reinterpret_cast<const unsigned char*>(answer.data());
    ns_msg message;
    if (answer.empty() || ns_initparse(bytes, static_cast<int>(answer.size()), &message) != 0) return {};
    std::vector<std::pair<unsigned, std::string>> found;
    for (int i = 0; i < ns_msg_count(message, ns_s_an); ++i) {
        ns_rr record;
        if (ns_parserr(&message, ns_s_an, i, &record) != 0) break;
        char host[NS_MAXDNAME];
        if (ns_rr_type(record) != ns_t_mx || ns_rr_rdlen(record) < 3) continue;
        const unsigned char* const data = ns_rr_rdata(record);  // the preference, followed by the name
        if (dn_expand(ns_msg_base(message), ns_msg_end(message), data + 2, host, sizeof host) < 0) continue;
        if (*host) found.emplace_back(ns_get16(data), host);
    }
    std::ranges::stable_sort(found, {}, &std::pair<unsigned, std::string>::first);
    std::vector<std::string> hosts;
    for (auto& [preference, host] : found) hosts.push_back(std::move(host));
    return hosts;
}
