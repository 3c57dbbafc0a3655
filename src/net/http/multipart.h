// Request bodies with form fields and a file ("multipart/form-data").
#pragma once

#include <string>
#include <vector>

#include "net/http/client.h"

struct LMultipartFile {
    std::string field, path;
    std::string name;  // the file name that the server gets, without the path
    std::string contentType = "application/octet-stream";
};

// Sets the body and the content type of the request.
void SetMultipartBody(LHttpRequest& request, const std::vector<LHttpHeader>& fields, const LMultipartFile& file);
