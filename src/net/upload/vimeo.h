// Videos for Vimeo.
//
//   std::string trouble;
//   LResult result = VimeoVerifyToken(task, web, trouble);
//   if (result == LResult::Failed && trouble.empty()) result = VimeoSignIn(task, web);
//   if (result == LResult::Done) result = VimeoUploadFile(task, web, {.path = video, .title = "Лето"}, page);
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

LResult VimeoSignIn(LTaskContext& task, const LHttpClient& web);  // failures have been shown to the user

// Failures aren't shown: the user has to sign in again, unless `trouble` says why the service couldn't be reached.
LResult VimeoVerifyToken(LTaskContext& task, const LHttpClient& web, std::string& trouble);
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
