/*
 * Checks how addresses are parsed, how links are resolved against a page and how a short text is
 * fetched. The first two tests compare tables of strings and need no server. The last one stores
 * raw replies in a local server and reads them through FetchUrlText.
 */
#include "net/http/url.h"

#include <gtest/gtest.h>

#include "net/http/fetch.h"
#include "tests/net/server.h"

TEST(Url, TakesAddressesApart) {
    const struct {
        const char *text, *host;
        uint16_t port;
        const char* target;
    } cases[] = {
        {"HTTPS://Example.org:8443/a?b=c#d", "Example.org", 8443, "/a?b=c"},
        {"https://example.org", "example.org", 443, "/"},
        {"http://example.org?q", "example.org", 80, "/?q"},
        {"http://example.org/a b/ж\r\nX: y", "example.org", 80, "/a%20b/%D0%B6%0D%0AX:%20y"},
    };
    // Without a port the scheme gives 443 or 80, and the fragment is dropped. A \r\n becomes
    // %0D%0A, so it cannot start a new line in the HTTP request.
    for (const auto& c : cases) {
        const std::optional<LUrl> url = LUrl::Parse(c.text);
        ASSERT_TRUE(url) << c.text;
        EXPECT_EQ(url->host, c.host);
        EXPECT_EQ(url->port, c.port);
        EXPECT_EQ(url->target, c.target);
    }
    for (const char* wrong : {"", "example.org", "ftp://a/", "https://", "https:///a", "https://a:0/", "https://a:b/",
                              "https://user:word@a/", "https://a b/", "https://[::1]/", "http://a\r\n/"}) {
        EXPECT_FALSE(LUrl::Parse(wrong)) << wrong;
    }
}

TEST(Url, FollowsLinks) {
    const LUrl page = *LUrl::Parse("https://example.org:8443/a/b/page?x=1");
    const struct {
        const char *link, *target;
    } cases[] = {{"c", "/a/b/c"},
                 {"../c?d=/../e", "/a/c?d=/../e"},
                 {"./c/", "/a/b/c/"},
                 {"../../../c", "/c"},
                 {"/c/./d/../e", "/c/e"},
                 {"?y", "/a/b/page?y"},
                 {"..", "/a/"},
                 {"", "/a/b/page?x=1"},
                 {"#top", "/a/b/page?x=1"}};
    // Dots count in the path, not in the query: "../c?d=/../e" turns the folder /a/b/ into /a/ and
    // keeps ?d=/../e.
    for (const auto& c : cases)
        EXPECT_EQ(page.Resolve(c.link)->ToText(), std::string("https://example.org:8443") + c.target);
    EXPECT_EQ(page.Resolve("//other.org/c")->ToText(), "https://other.org/c");
    EXPECT_EQ(page.Resolve("http://other.org")->ToText(), "http://other.org/");
    EXPECT_FALSE(page.Resolve("mailto:a@b"));
    EXPECT_FALSE(page.Resolve("javascript:x"));
}

TEST(Fetch, GivesShortTexts) {
    const RawServer server;
    server.Reply("/version", "HTTP/1.0 200 OK\r\n\r\nversion=7.56&info=жжж");
    server.Reply("/gone", "HTTP/1.0 410 Gone\r\n\r\nversion=8");
    LPlainTaskContext task;
    std::string text;
    // The text before the first ж takes 18 bytes and each ж two, so the limit of 21 cuts the
    // second ж in half. Only whole characters are kept, 20 bytes.
    EXPECT_EQ(FetchUrlText(task, server.Url("/version"), text, 21, 5000), LResult::Done);
    EXPECT_EQ(text, "version=7.56&info=ж");
    // text still holds the first reply, so a failed fetch has to empty it.
    EXPECT_EQ(FetchUrlText(task, server.Url("/gone"), text, 21, 5000), LResult::Failed);
    EXPECT_EQ(text, "");
}
