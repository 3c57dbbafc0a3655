// Signs requests for services that use OAuth 1.0 (RFC 5849).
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

enum class LOAuthSignature { HmacSha1, PlainText };  // use PlainText only over a secure connection

// `parameters` are the unescaped fields of the request's body; those in `url` are added automatically. Each header
// contains a new nonce, so a repeated request needs a new header.
LHttpHeader OAuthAuthorizationHeader(const OAuthCredentials& credentials, std::string_view method,
                                     const std::string& url, const std::vector<LHttpHeader>& parameters = {},
                                     LOAuthSignature signature = LOAuthSignature::HmacSha1);

std::string OAuthEncode(std::string_view text);  // replaces all characters except letters, digits and "-._~" by %XX
