// Videos for YouTube.
//
//   std::string trouble;
//   LResult result = YouTubeRefreshToken(task, web, trouble);
//   if (result == LResult::Failed && trouble.empty()) result = YouTubeSignIn(task, web);
//   if (result == LResult::Done) result = YouTubeUploadVideo(task, web, {.path = video, .title = "Лето"}, page);
//
// The user has been told about a failure, unless it says otherwise.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

LResult YouTubeSignIn(LTaskContext& task, const LHttpClient& web);  // the account must have a channel

// Failures aren't shown: the user has to sign in again, unless `trouble` says why the service couldn't be reached.
LResult YouTubeRefreshToken(LTaskContext& task, const LHttpClient& web, std::string& trouble);

// True if the account has a channel, which uploads need. If not, `error` says so, and the browser shows how to create
// one.
LResult YouTubeCheckChannel(LTaskContext& task, const LHttpClient& web, std::string& error);

bool IsSignedInToYouTube();
void YouTubeSignOut();

enum class YouTubePrivacy { Public, Private, Unlisted };  // as stored

struct YouTubeUploadRequest {
    std::string path;
    std::string title, description;
    std::string categoryId;  // "": none
    std::string tags;        // "summer,\"by the sea, alone\""
    YouTubePrivacy privacy = YouTubePrivacy::Public;
};

// Also waits until YouTube has processed the video. `page` receives the address of its web page, perhaps even after a
// failure.
LResult YouTubeUploadVideo(LTaskContext& task, const LHttpClient& web, const YouTubeUploadRequest& request,
                           std::string& page);

// The length of a text as YouTube counts it. The limits are 100 bytes for a title, 5000 for a description.
size_t YouTubeEscapedLength(std::string_view text);

struct YouTubeCategory {
    std::string id, title;
};
LResult ListYouTubeCategories(LTaskContext& task, const LHttpClient& web,
                              std::vector<YouTubeCategory>& categories);  // failures aren't shown
