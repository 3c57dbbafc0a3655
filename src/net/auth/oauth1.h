// Signs requests for services that speak OAuth 1.0 (RFC 5849).
//
//   request.headers.push_back(OAuthAuthorizationHeader({key, secret, token, tokenSecret}, "POST", url, fields));
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "net/http/client.h"

struct OAuthCredentials {
    std::string consumerKey, consumerSecret;
    std::string token, tokenSecret;  // empty until the user has signed in
};

enum class LOAuthSignature { HmacSha1, PlainText };  // the second one only over a secure connection

// `parameters` are the fields of the request's body, as they were before any escaping; those of the address are found
// there. Each header has a nonce of its own: sign a repeated request anew.
LHttpHeader OAuthAuthorizationHeader(const OAuthCredentials& credentials, std::string_view method,
                                     const std::string& url, const std::vector<LHttpHeader>& parameters = {},
                                     LOAuthSignature signature = LOAuthSignature::HmacSha1);

std::string OAuthEncode(std::string_view text);  // all but letters, digits and "-._~" as %XX
