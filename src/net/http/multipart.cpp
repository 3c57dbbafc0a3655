/*
 * Prepares a request that uploads form fields and one file. The fields and the head of the file's
 * part are written into the body as text, while the file is only named by its path, so it isn't
 * loaded here.
 */
#include "net/http/multipart.h"

#include "corelib/text/format.h"

namespace {

constexpr char kBoundary[] = "Ju4Yd6Mh1Pb0Qn3Ll0Ey7Oc6Ho4";  // very unlikely to occur in a file

// Quotes a text like browsers do: only these three characters are escaped.
std::string Quote(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\r' || c == '\n') {
            // A quote becomes %22, which keeps a name from ending its quoted text early.
            AppendFormat(quoted, "%%%02X", c);
        } else {
            quoted += c;
        }
    }
    return quoted + '"';
}

}  // namespace

void SetMultipartBody(LHttpRequest& request, const std::vector<LHttpHeader>& fields, const LMultipartFile& file) {
    request.headers.push_back({"Content-Type", FormatString("multipart/form-data; boundary=%s", kBoundary)});
    request.body.clear();
    for (const auto& [name, value] : fields) {
        AppendFormat(request.body, "--%s\r\nContent-Disposition: form-data; name=%s\r\n\r\n%s\r\n", kBoundary,
                     Quote(name), value);
    }
    AppendFormat(request.body,
                 "--%s\r\nContent-Disposition: form-data; name=%s; filename=%s\r\nContent-Type: %s\r\n\r\n", kBoundary,
                 Quote(file.field), Quote(file.name), file.contentType);
    request.file = {file.path};
    // The first line break belongs to the boundary and not to the file.
    request.bodyEnd = FormatString("\r\n--%s--\r\n", kBoundary);
}
