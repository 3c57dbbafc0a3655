// Uploads images and videos to Flickr.
//
//   LFlickrAuth account;
//   LResult result = account.Authorize(task, web);
//   if (result == LResult::Done) result = FlickrUpload(task, web, account, {.path = video}, page);
//
// All functions show errors to the user.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

// The user's account. The caller must store these texts encrypted.
struct LFlickrAuth {
    std::string token, tokenSecret, userId;

    bool IsSignedIn() const { return !token.empty() && !tokenSecret.empty() && !userId.empty(); }
    LResult Authorize(LTaskContext& task, const LHttpClient& web);  // opens the browser
};

struct LFlickrUploadRequest {
    std::string path;
    std::string title, description, tags;  // may be empty
    int safety = 1;                        // 1 is safe, 2 is moderate
    bool isPublic = true, forFriends = true, forFamily = true;
    bool hidden = false;  // hides the file from searches
};

// `page` receives the address of the file's web page, or "". If the service no longer accepts the account, `account` is
// cleared.
LResult FlickrUpload(LTaskContext& task, const LHttpClient& web, LFlickrAuth& account,
                     const LFlickrUploadRequest& request, std::string& page);

// Reads an element from the service's XML reply. If the service has refused the request, returns false and its error
// code.
bool ReadFlickrReply(std::string_view reply, std::string_view element, std::string& text, int& error);
const char* GetFlickrErrorText(int code);
