#include "net/auth/oauth1.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <random>
#include <utility>

#include "corelib/crypto/base64.h"
#include "corelib/crypto/sha1.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"
#include "net/http/url.h"

namespace {

using Pairs = std::vector<std::pair<std::string, std::string>>;

// The nonce contains a counter and random letters. The counter distinguishes requests in the same second, and the
// letters distinguish programs.
std::string MakeNonce(time_t now) {
    static std::atomic<unsigned> counter = 0;
    std::random_device random;
    const auto letter = [&] { return static_cast<char>('a' + random() % 26); };
    return FormatString("%02u%03u%c%c%c", counter++ % 100, now % 1000, letter(), letter(), letter());
}

std::string BaseString(std::string_view method, const LUrl& url, Pairs parameters) {
    const size_t query = std::min(url.target.find('?'), url.target.size());
    for (std::string_view rest = std::string_view(url.target).substr(std::min(query + 1, url.target.size()));
         !rest.empty();) {
        std::string name = ReadUrlEncodedKey(rest);
        parameters.emplace_back(std::move(name), ReadUrlEncodedValue(rest));
    }
    for (auto& [name, value] : parameters) {
        name = OAuthEncode(name);
        value = OAuthEncode(value);
    }
    std::ranges::sort(parameters);
    std::string joined;
    for (const auto& [name, value] : parameters) AppendFormat(joined, joined.empty() ? "%s=%s" : "&%s=%s", name, value);
    const std::string address = MakeLowerCase(url.scheme + "://" + url.HostWithPort()) + url.target.substr(0, query);
    return FormatString("%s&%s&%s", method, OAuthEncode(address), OAuthEncode(joined));
}

}  // namespace

LHttpHeader OAuthAuthorizationHeader(const OAuthCredentials& credentials, std::string_view method,
                                     const std::string& url, const std::vector<LHttpHeader>& parameters,
                                     LOAuthSignature signature) {
    const time_t now = time(nullptr);
    const bool isPlain = signature == LOAuthSignature::PlainText;
    Pairs fields = {
        {"oauth_version", "1.0"},           {"oauth_consumer_key", credentials.consumerKey},
        {"oauth_token", credentials.token}, {"oauth_timestamp", FormatString("%d", now)},
        {"oauth_nonce", MakeNonce(now)},    {"oauth_signature_method", isPlain ? "PLAINTEXT" : "HMAC-SHA1"},
    };
    std::string signedText = OAuthEncode(credentials.consumerSecret) + "&" + OAuthEncode(credentials.tokenSecret);
    if (!isPlain) {
        Pairs all = fields;
        for (const LHttpHeader& parameter : parameters) all.emplace_back(parameter.name, parameter.value);
        const std::string text = BaseString(method, LUrl::Parse(url).value_or(LUrl()), std::move(all));
        signedText = Base64Encode(HmacSha1(signedText, text), kBase64OneLine);
    }
    fields.emplace_back("oauth_signature", signedText);

    std::string header = "OAuth realm=\"\"";
    for (const auto& [name, value] : fields) AppendFormat(header, ",%s=\"%s\"", name, OAuthEncode(value));
    return {"Authorization", header};
}

std::string OAuthEncode(std::string_view text) {
    std::string encoded;
    for (const char c : text) {
        if (c == '!') {
            encoded += "%21";
        } else {
            AppendUrlEncoded(encoded, {&c, 1});
        }
    }
    return encoded;
}
