// Uploads videos to YouTube.
//
//   std::string trouble;
//   LResult result = YouTubeRefreshToken(task, web, trouble);
//   if (result == LResult::Failed && trouble.empty()) result = YouTubeSignIn(task, web);
//   if (result == LResult::Done) result = YouTubeUploadVideo(task, web, {.path = video, .title = "Лето"}, page);
//
// Unless stated otherwise, these functions show errors to the user.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

LResult YouTubeSignIn(LTaskContext& task, const LHttpClient& web);  // fails if the account has no channel

// Doesn't show errors. After a failure, the user has to sign in again, unless `trouble` tells why the service couldn't
// be reached.
LResult YouTubeRefreshToken(LTaskContext& task, const LHttpClient& web, std::string& trouble);

// Succeeds if the account has a channel, which uploads need. Otherwise `error` contains a message, and the browser
// shows how to create a channel.
LResult YouTubeCheckChannel(LTaskContext& task, const LHttpClient& web, std::string& error);

bool IsSignedInToYouTube();
void YouTubeSignOut();

enum class YouTubePrivacy { Public, Private, Unlisted };  // the numbers are stored

struct YouTubeUploadRequest {
    std::string path;
    std::string title, description;
    std::string categoryId;  // "" for no category
    std::string tags;        // for example "summer,\"by the sea, alone\""
    YouTubePrivacy privacy = YouTubePrivacy::Public;
};

// Also waits until YouTube has processed the video. `page` receives the address of the video's web page, even after
// some failures.
LResult YouTubeUploadVideo(LTaskContext& task, const LHttpClient& web, const YouTubeUploadRequest& request,
                           std::string& page);

// Returns the length of a text as YouTube counts it. The limits are 100 bytes for titles, and 5000 for descriptions.
size_t YouTubeEscapedLength(std::string_view text);

struct YouTubeCategory {
    std::string id, title;
};
LResult ListYouTubeCategories(LTaskContext& task, const LHttpClient& web,
                              std::vector<YouTubeCategory>& categories);  // doesn't show errors
