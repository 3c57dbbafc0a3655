// Uploads videos to Vimeo.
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

LResult VimeoSignIn(LTaskContext& task, const LHttpClient& web);  // shows errors to the user

// Doesn't show errors. After a failure, the user has to sign in again, unless `trouble` tells why the service couldn't
// be reached.
LResult VimeoVerifyToken(LTaskContext& task, const LHttpClient& web, std::string& trouble);
bool IsSignedInToVimeo();
void VimeoSignOut();

enum class VimeoPrivacy { Anybody, Nobody, Contacts, Password };  // the numbers are stored

struct LVimeoUploadRequest {
    std::string path;
    std::string title, description;  // may be empty
    VimeoPrivacy privacy = VimeoPrivacy::Anybody;
    std::string password;  // only for VimeoPrivacy::Password
};

// `page` receives the address at which people can watch the video, or "" if the service doesn't return one. Shows
// errors to the user.
LResult VimeoUploadFile(LTaskContext& task, const LHttpClient& web, const LVimeoUploadRequest& request,
                        std::string& page);
