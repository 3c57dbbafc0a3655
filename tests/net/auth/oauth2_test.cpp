/*
 * Runs OAuth 2 sign-ins from start to end without a real browser or service. Host settings point
 * the services at a test server, and a replaced URL opener reads the state from the sign-in page's
 * address and delivers redirects before it returns. Where a service sends a code, the account
 * exchanges it for tokens, and the tests check the recorded request, the account and the settings
 * file. The last test drives the redirect waiters directly. Settings and opener outlive a test, so
 * the fixture clears them afterwards.
 */
#include "net/auth/oauth2.h"

#include <ctime>
#include <functional>
#include <optional>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "net/auth/redirect.h"
#include "platform/desktop.h"
#include "tests/net/server.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr char kSection[] = "TestAuth";
constexpr char kTokens[] = R"({"access_token":"access-1","expires_in":3600,"refresh_token":"refresh-1","scope":"a b"})";

std::string Answer(const std::string& json) {
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(json.size()) + "\r\n\r\n" + json;
}

// Stops when it would wait without a limit for something that hasn't arrived yet, and records messages to the user.
class SignInTask : public ImpatientTask {
public:
    SignInTask() : ImpatientTask(5000) {}
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
        // A negative timeout means no limit. Browser() delivers its redirects before the wait
        // starts, so Poll(0) finds a usable one at once; otherwise no more will come, and Stopped
        // ends the sign-in instead of hanging the test.
        if (timeoutMs >= 0) return ImpatientTask::WaitAny(set, timeoutMs);
        return set.Poll(0) ? LWait::Ready : LWait::Stopped;
    }
    void SetStatus(const std::string& text) override { told += text; }
    std::string told;
};

class OAuth2Test : public testing::Test {
protected:
    OAuth2Test() {
        for (const char* name : {"GoogleSignIn", "DropboxSignIn", "VimeoSignIn"})
            WriteSetting("ServiceHosts", name, server_.Host());
        server_.Reply("/o/oauth2/token", Answer(kTokens));
    }
    ~OAuth2Test() override {
        platform::setUrlOpener({});
        DeleteSettingSection("ServiceHosts");
        DeleteSettingSection("ServiceCredentials");
        DeleteSettingSection(kSection);
    }

    // Simulates a browser in which the user signs in. `answers` gets the page's "state" and returns the redirects.
    void Browser(const std::function<std::vector<std::string>(const std::string& state)>& answers) {
        platform::setUrlOpener([this, answers](const std::string& page) {
            page_ = page;
            // 7 is the length of "&state=". If state is the last parameter, the inner find returns
            // npos and substr runs to the end of the address.
            const size_t state = page.find("&state=") + 7;
            for (const std::string& answer : answers(page.substr(state, page.find('&', state) - state))) {
                DeliverRedirect("tessaly.morvane:" + answer);
            }
            return true;
        });
    }

    const RawServer server_;
    const LHttpClient web_;
    SignInTask task_;
    std::string page_;
};

}  // namespace

TEST_F(OAuth2Test, SignsInAndKeepsTheTokensSecret) {
    Browser([](const std::string& state) -> std::vector<std::string> {
        // The first three must be ignored: a wrong state, no state, and the right state under
        // another service's name. The last is accepted despite its slashes and the order of its
        // parameters, and its trailing # must not get into the code.
        return {"googleauth?code=stranger&state=1", "googleauth?code=stranger",
                "vimeoauth?code=stranger&state=" + state, "//googleauth/?state=" + state + "&code=4%2Fcode#"};
    });
    LOAuth2Account account(kGoogleSignIn, kSection);
    // Fails without sending anything, which is why the code exchange below is Request(0).
    EXPECT_EQ(account.Refresh(task_, web_, "a"), LResult::Failed);
    ASSERT_EQ(account.SignIn(task_, web_, "a+b"), LResult::Done) << task_.told;
    EXPECT_THAT(page_, AllOf(HasSubstr("https://" + server_.Host() + "/o/oauth2/auth?client_id=802736159420-"),
                             HasSubstr("&scope=a+b"), HasSubstr("&include_granted_scopes=true"),
                             HasSubstr("&redirect_uri=tessaly.morvane%3Agoogleauth")));
    EXPECT_THAT(server_.Request(0), AllOf(HasSubstr("code=4%2Fcode&"), HasSubstr("grant_type=authorization_code"),
                                          HasSubstr("&client_id=802736159420-"), Not(HasSubstr("stranger"))));
    EXPECT_EQ(account.AuthorizationHeader().value, "Bearer access-1");
    EXPECT_NEAR(static_cast<double>(account.ExpiresAt()), static_cast<double>(time(nullptr) + 3600), 10);
    EXPECT_TRUE(account.HasScopes("b+a"));
    EXPECT_FALSE(account.HasScopes("a+c"));

    // A reply to a renewal without a refresh token leaves the old one valid.
    server_.Reply("/o/oauth2/token", Answer(R"({"access_token":"access-2","expires_in":0,"scope":"a b"})"));
    ASSERT_EQ(account.Refresh(task_, web_, "a"), LResult::Done);
    ASSERT_EQ(account.Refresh(task_, web_, "b"), LResult::Done);
    // Request 0 was the sign-in, 1 and 2 are the renewals. The second renewal follows a reply
    // without a refresh token, so it shows that refresh-1 was kept.
    EXPECT_THAT(server_.Request(2), HasSubstr("refresh_token=refresh-1"));
    EXPECT_EQ(account.AccessToken(), "access-2");
    // An expires_in of 0 doesn't mean expired: the token must stay valid for at least 31,000,000
    // seconds, about 359 days.
    EXPECT_GT(account.ExpiresAt(), time(nullptr) + 31'000'000);
    server_.Reply("/o/oauth2/token", Answer(R"({"access_token":"access-2","expires_in":"60","scope":"a b"})"));
    ASSERT_EQ(account.Refresh(task_, web_, "a"), LResult::Done);
    // The number may also come as a string. The bound is firm, as time(nullptr) is read here after
    // the account has worked out its expiry.
    EXPECT_LE(account.ExpiresAt(), time(nullptr) + 60);
    EXPECT_EQ(account.Refresh(task_, web_, "c"), LResult::Failed) << "never granted";
    // The latest reply decides: b was granted before, but this one lists a alone.
    server_.Reply("/o/oauth2/token", Answer(R"({"access_token":"access-3","expires_in":9,"scope":"a"})"));
    EXPECT_EQ(account.Refresh(task_, web_, "b"), LResult::Failed) << "taken back";

    const std::string settings = ReadWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings")).value_or("");
    // The Scopes line proves that the file was read and the section saved; without it, both Not
    // checks would also pass on a missing file.
    EXPECT_THAT(settings,
                AllOf(HasSubstr("TestAuth/Scopes=a+b"), Not(HasSubstr("access-")), Not(HasSubstr("refresh-"))));
    account.SignOut();
    EXPECT_EQ(account.AccessToken(), "");
    EXPECT_EQ(task_.told, "");
}

TEST_F(OAuth2Test, TellsWhyNobodyIsSignedIn) {
    // Failures have a message, while a refusal by the user and a wait that ends without a matching
    // redirect are silent cancellations. In the last case "0" is put before the real state, so the
    // redirect is ignored.
    const struct {
        const char *answer, *reply;  // the state is appended to `answer`; null: no request is sent
        LResult result;
        const char* told;
    } cases[] = {
        {"googleauth?code=x&state=", R"({"access_token":"x","expires_in":1})", LResult::Failed,
         "Маркеры не действительны"},
        {"googleauth?code=x&state=", "busy", LResult::Failed, "Маркеры не действительны"},
        {"googleauth?code=x&state=", "<reset>", LResult::Failed, "Не удалось отправить запрос на авторизацию"},
        {"googleauth?state=", nullptr, LResult::Failed, "Не удалось интерпретировать маркер доступ"},
        {"googleauth?error=access_denied&state=", nullptr, LResult::Cancelled, ""},
        {"googleauth?code=x&state=0", nullptr, LResult::Cancelled, ""},
    };
    LOAuth2Account account(kGoogleSignIn, kSection);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.answer);
        Browser([&](const std::string& state) { return std::vector{c.answer + state}; });
        server_.Reply("/o/oauth2/token", c.reply ? Answer(c.reply) : "");
        // A new task keeps the messages of the cases apart. The account is shared, and no failure
        // may leave a token in it.
        SignInTask task;
        EXPECT_EQ(account.SignIn(task, web_, "a"), c.result);
        EXPECT_THAT(task.told, *c.told ? HasSubstr(c.told) : HasSubstr(""));
        // HasSubstr("") matches any text, so this line is what checks that cancelled sign-ins stay
        // silent.
        EXPECT_EQ(task.told.empty(), !*c.told);
        EXPECT_EQ(account.AccessToken(), "");
    }
    WriteSetting("ServiceCredentials", "GoogleClientId", "");
    // The cases above left their last page here, which would hide whether the browser is opened
    // again.
    page_.clear();
    EXPECT_EQ(account.SignIn(task_, web_, "a"), LResult::Failed);
    EXPECT_THAT(task_.told, HasSubstr("не настроен"));
    EXPECT_EQ(page_, "") << "no browser for nothing";
}

// Dropbox's redirect contains the token itself; Vimeo wants the program's own credentials in the request for one.
TEST_F(OAuth2Test, KnowsTheWaysOfOtherServices) {
    const std::string longToken(3000, 't');
    Browser([&](const std::string& state) {
        return std::vector{"dropboxauth#access_token=" + longToken + "&state=" + state};
    });
    LOAuth2Account dropbox(kDropboxSignIn, kSection);
    ASSERT_EQ(dropbox.SignIn(task_, web_, ""), LResult::Done);
    EXPECT_EQ(dropbox.AccessToken(), longToken);
    // No code had to be exchanged, so Vimeo's request below is the first one.
    EXPECT_EQ(server_.Request(0), "");

    // Google's sign-in fails on a reply with neither refresh_token nor scope; Vimeo's must succeed
    // with access_token alone.
    server_.Reply("/oauth/access_token", Answer(R"({"access_token":"video"})"));
    // The quote in the code checks the escaping in the JSON body, where c" has to become c\".
    Browser([](const std::string& state) { return std::vector{"//vimeoauth?code=c\"&state=" + state}; });
    LOAuth2Account vimeo(kVimeoSignIn, kSection);
    ASSERT_EQ(vimeo.SignIn(task_, web_, "upload"), LResult::Done) << task_.told;
    EXPECT_EQ(vimeo.AccessToken(), "video");
    EXPECT_THAT(
        server_.Request(0),
        AllOf(HasSubstr("\r\nAuthorization: basic YTFjM2U1ZjcwOTJi"),
              HasSubstr(
                  R"({"grant_type":"authorization_code","code":"c\"","redirect_uri":"tessaly.morvane://vimeoauth"})")));
}

TEST(Redirect, ReachesTheLatestWaiterOnly) {
    const auto receive = [](LRedirectWaiter& waiter) {
        SignInTask task;
        std::string answer;
        return waiter.Wait(task, answer) == LResult::Done ? answer : "nothing";
    };
    LRedirectWaiter google("googleauth");
    // In an optional, so that the test can destroy this waiter before the earlier one.
    std::optional<LRedirectWaiter> second(std::in_place, "googleauth");
    // None of these may reach a waiter. With googleauth2 the name matches only as a prefix, and
    // the last one has no scheme.
    for (const char* other : {"tessaly.morvane:", "tessaly.morvane:/", "tessaly.morvane:flickrauth?a",
                              "http:googleauth?a", "tessaly.morvane:googleauth2", "googleauth?a"}) {
        DeliverRedirect(other);
    }
    EXPECT_EQ(receive(*second), "nothing");
    DeliverRedirect("tessaly.morvane://googleauth/?a=1");
    DeliverRedirect("tessaly.morvane:googleauth");
    // Asked before the second waiter takes anything, so a redirect given to both would show up
    // here.
    EXPECT_EQ(receive(google), "nothing");
    // Redirects queue up until they are asked for, then come out in order of arrival, each once.
    // Slashes before the name are dropped, the one after it stays.
    EXPECT_EQ(receive(*second), "googleauth/?a=1");
    EXPECT_EQ(receive(*second), "googleauth");
    EXPECT_EQ(receive(*second), "nothing");
    // With the later waiter gone, the earlier one receives what is delivered from now on.
    second.reset();
    DeliverRedirect("tessaly.morvane:googleauth#b");
    EXPECT_EQ(receive(google), "googleauth#b");
}
