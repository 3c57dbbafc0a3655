// Films for YouTube.
//
//   LResult result = YouTubeRefreshToken(task, web);
//   if (result == LResult::Failed) result = YouTubeSignIn(task, web);
//   if (result == LResult::Done) result = YouTubeUploadVideo(task, web, {.path = film, .title = "Лето"}, page);
//
// The user has been told about a failure, unless it says otherwise.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

LResult YouTubeSignIn(LTaskContext& task, const LHttpClient& web);        // the account must have a channel
LResult YouTubeRefreshToken(LTaskContext& task, const LHttpClient& web);  // Failed, and nobody told: sign in again

// Whether the account has a channel, without which it can't take films. If not, `error` says so, and the browser shows
// how to make one.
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

// Waits until YouTube has looked through the film, too. `page` is where people can see it; it may be set after a
// failure as well.
LResult YouTubeUploadVideo(LTaskContext& task, const LHttpClient& web, const YouTubeUploadRequest& request,
                           std::string& page);

// How much of YouTube's limits a text takes: 100 bytes for a title, 5000 for a description.
size_t YouTubeEscapedLength(std::string_view text);

struct YouTubeCategory {
    std::string id, title;
};
LResult ListYouTubeCategories(LTaskContext& task, const LHttpClient& web,
                              std::vector<YouTubeCategory>& categories);  // tells nobody about a failure
