// Request bodies with form fields and a file ("multipart/form-data").
#pragma once

#include <string>
#include <vector>

#include "net/http/client.h"

struct LMultipartFile {
    std::string field, path;
    std::string name;  // for the server; it says nothing about the path
    std::string contentType = "application/octet-stream";
};

// Makes them the body of the request.
void SetMultipartBody(LHttpRequest& request, const std::vector<LHttpHeader>& fields, const LMultipartFile& file);
