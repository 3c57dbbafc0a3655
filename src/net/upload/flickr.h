// Images and videos for Flickr.
//
//   LFlickrAuth account;
//   LResult result = account.Authorize(task, web);
//   if (result == LResult::Done) result = FlickrUpload(task, web, account, {.path = video}, page);
//
// The user has been told about a failure.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

// The user's account. The caller stores the texts, encrypted.
struct LFlickrAuth {
    std::string token, tokenSecret, userId;

    bool IsSignedIn() const { return !token.empty() && !tokenSecret.empty() && !userId.empty(); }
    LResult Authorize(LTaskContext& task, const LHttpClient& web);  // in the browser
};

struct LFlickrUploadRequest {
    std::string path;
    std::string title, description, tags;  // may be empty
    int safety = 1;                        // 1 safe, 2 moderate
    bool isPublic = true, forFriends = true, forFamily = true;
    bool hidden = false;  // from searches
};

// `page` receives the address of its web page, or "". An account that the service doesn't know any more is cleared.
LResult FlickrUpload(LTaskContext& task, const LHttpClient& web, LFlickrAuth& account,
                     const LFlickrUploadRequest& request, std::string& page);

// Reads an element of the service's XML reply, or the error code of a refusal.
bool ReadFlickrReply(std::string_view reply, std::string_view element, std::string& text, int& error);
const char* GetFlickrErrorText(int code);
