#include "tests/net/service_test.h"

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "net/auth/redirect.h"
#include "platform/desktop.h"
#include "tests/support/scratch.h"

ServiceTest::ServiceTest(const std::string& server, std::initializer_list<const char*> hosts) : server_(server, {}) {
    for (const char* host : hosts) WriteSetting("ServiceHosts", host, server_.Host());
    platform::setUrlOpener([this](const std::string& page) {
        const LParamMap query(page.substr(page.find('?') + 1));
        const bool wantsToken = query.GetString("response_type") == "token";
        DeliverRedirect(FormatString(wantsToken ? "%s#access_token=%s&state=%s" : "%s?code=%s&state=%s",
                                     query.GetString("redirect_uri"), grant_, query.GetString("state")));
        return true;
    });
}

ServiceTest::~ServiceTest() {
    platform::setUrlOpener({});
    DeleteSettingSection("ServiceHosts");
}

std::string ServiceTest::MakeFile(const std::string& bytes, const std::string& name) {
    const std::string path = ScratchFolder() + "/" + name;
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    return path;
}

std::string ServiceTest::MakeText(size_t bytes) {
    std::string text;
    for (int i = 0; text.size() < bytes; ++i) AppendFormat(text, "%d,", i);
    text.resize(bytes);
    return text;
}
