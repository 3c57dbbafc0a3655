// Videos for Vimeo.
//
//   LResult result = VimeoVerifyToken(task, web);
//   if (result == LResult::Failed) result = VimeoSignIn(task, web);
//   if (result == LResult::Done) result = VimeoUploadFile(task, web, {.path = video, .title = "Лето"}, page);
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

LResult VimeoSignIn(LTaskContext& task, const LHttpClient& web);       // failures have been shown to the user
LResult VimeoVerifyToken(LTaskContext& task, const LHttpClient& web);  // Failed, and nobody told: sign in again
bool IsSignedInToVimeo();
void VimeoSignOut();

enum class VimeoPrivacy { Anybody, Nobody, Contacts, Password };  // as stored

struct LVimeoUploadRequest {
    std::string path;
    std::string title, description;  // may be empty
    VimeoPrivacy privacy = VimeoPrivacy::Anybody;
    std::string password;  // for VimeoPrivacy::Password
};

// `page` is where people can see the video; "" when the service doesn't tell. The user has been told about a failure.
LResult VimeoUploadFile(LTaskContext& task, const LHttpClient& web, const LVimeoUploadRequest& request,
                        std::string& page);
