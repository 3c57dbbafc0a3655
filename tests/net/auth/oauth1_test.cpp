/*
 * Checks the Authorization headers that OAuthAuthorizationHeader makes. The first test builds POST
 * requests from seeded random text, writes each with its finished header as a line of JSON, and
 * lets a Python script sign the same data again. The script takes the nonce and timestamp out of
 * the header, so both sides sign the same input. The second test checks properties of single
 * headers without an outside reference.
 */
#include "net/auth/oauth1.h"

#include <random>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "tests/support/scratch.h"

// Compares signatures with those of Python's oauthlib, for the same requests and nonces.
TEST(OAuth1, SignsAsOthersDo) {
    constexpr const char* kTexts[] = {"a", "Z9", "!", "~", "+", " ", "%", "&", "=", "Ж", "*", "'", "/", "ё"};
    // A fixed seed and plain % instead of a distribution give the same cases with every standard
    // library, so a failure can be repeated.
    std::mt19937 random(1);
    const auto text = [&] {
        std::string made;
        for (unsigned i = random() % 6; i > 0; --i) made += kTexts[random() % std::size(kTexts)];
        return made;
    };
    std::string cases;  // one JSON text per line
    for (int i = 0; i < 40; ++i) {
        // Braces evaluate their items from left to right, which keeps the order of the random
        // draws fixed.
        const OAuthCredentials credentials{"key" + text(), text(), i % 3 ? text() : "", text()};
        std::string url = i % 2 ? "https://API.example.org/a/B" : "http://example.org:8080/";
        std::string fields;
        std::vector<LHttpHeader> parameters;
        for (int field = i % 4; field > 0; --field) {
            parameters.push_back({"f" + text(), text()});
            AppendFormat(fields, fields.empty() ? "[\"%J\",\"%J\"]" : ",[\"%J\",\"%J\"]", parameters.back().name,
                         parameters.back().value);
        }
        // %7E must be decoded before it is encoded again: it joins the sorted parameters as b=~,
        // not as b=%257E.
        if (i % 5 == 0) url += "?q=" + OAuthEncode(text()) + "&b=%7E";
        const LHttpHeader header = OAuthAuthorizationHeader(credentials, "POST", url, parameters);
        EXPECT_EQ(header.name, "Authorization");
        AppendFormat(cases,
                     "{\"url\":\"%J\",\"header\":\"%J\",\"fields\":[%s],\"secret\":\"%J\",\"token_secret\":\"%J\"}\n",
                     url, header.value, fields, credentials.consumerSecret, credentials.tokenSecret);
    }
    const std::string folder = ScratchFolder();
    EXPECT_TRUE(WriteWholeFile(folder + "/cases", cases));
    // The first collect_parameters keeps the signature, to compare with; the second drops it, as
    // it can't be part of the text it signs.
    EXPECT_TRUE(WriteWholeFile(folder + "/sign.py", R"(
import json, sys
from oauthlib.oauth1.rfc5849 import signature, utils
for line in open(sys.argv[1], encoding="utf-8"):
    case = json.loads(line)
    header = signature.collect_parameters(headers={"Authorization": case["header"]}, exclude_oauth_signature=False)
    signed = dict(header)["oauth_signature"]
    url, _, query = case["url"].partition("?")
    pairs = signature.collect_parameters(uri_query=query, headers={"Authorization": case["header"]})
    pairs += [tuple(field) for field in case["fields"]]
    text = signature.signature_base_string("POST", signature.base_string_uri(case["url"]), signature.normalize_parameters(pairs))
    expected = signature.sign_hmac_sha1(text, case["secret"], case["token_secret"])
    print("good" if signed == expected else f"{case} {text} {expected}")
)"));
    std::string expected;
    for (int i = 0; i < 40; ++i) expected += "good\n";
    EXPECT_EQ(RunTool("/usr/bin/python3 " + folder + "/sign.py " + folder + "/cases"), expected);
}

TEST(OAuth1, NeverRepeatsItself) {
    const OAuthCredentials credentials{"key", "secret&", "", "more"};
    const auto sign = [&](LOAuthSignature how) {
        return OAuthAuthorizationHeader(credentials, "GET", "https://example.org/", {}, how).value;
    };
    // Both calls can fall in the same second, so the nonce has to make them differ.
    EXPECT_NE(sign(LOAuthSignature::HmacSha1), sign(LOAuthSignature::HmacSha1));
    // The encoded secrets are joined by &, giving secret%26&more; encoding that for the header
    // gives secret%2526%26more.
    EXPECT_THAT(sign(LOAuthSignature::PlainText), testing::HasSubstr("oauth_signature=\"secret%2526%26more\""));
    EXPECT_THAT(sign(LOAuthSignature::PlainText), testing::HasSubstr(",oauth_token=\"\","));
}
