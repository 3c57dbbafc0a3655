/*
 * Stands in for a web service and its sign-in while a test runs. The constructor sends the named
 * hosts to the local server and replaces the URL opener, so that a sign-in page is answered by a
 * redirect from within the opener call. Both changes reach beyond the object, so the destructor
 * takes them back.
 */
#include "tests/net/service_test.h"

#include <random>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "net/auth/redirect.h"
#include "net/http/client.h"
#include "platform/desktop.h"
#include "tests/support/scratch.h"

Service::Service(const std::string& file, std::initializer_list<const char*> hosts) : Server(file, {}) {
    for (const char* host : hosts) WriteSetting("ServiceHosts", host, Host());
    platform::setUrlOpener([this](const std::string& page) {
        const LParamMap query(page.substr(page.find('?') + 1));
        // A token travels in the fragment after "#", a code in the query after "?".
        const bool wantsToken = query.GetString("response_type") == "token";
        DeliverRedirect(FormatString(wantsToken ? "%s#access_token=%s&state=%s" : "%s?code=%s&state=%s",
                                     query.GetString("redirect_uri"), grant, query.GetString("state")));
        return true;
    });
}

Service::~Service() {
    platform::setUrlOpener({});
    DeleteSettingSection("ServiceHosts");
}

std::string Service::Get(const std::string& path) const {
    LPlainTaskContext task;
    LHttpReply reply;
    (void)LHttpClient().Send(task, {.url = Url(path), .headers = {{"Authorization", "Bearer good"}}}, reply);
    EXPECT_EQ(reply.error, "");
    return reply.body;
}

std::string MakeFile(const std::string& bytes, const std::string& name) {
    const std::string path = ScratchFolder() + "/" + name;
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    return path;
}

std::string MakeBytes(size_t size) {
    // The default seed gives the same bytes in every run.
    std::minstd_rand random;
    std::string bytes(size, '\0');
    for (char& byte : bytes) byte = static_cast<char>(random() >> 16);
    return bytes;
}
