/*
 * Splits, joins and compares paths as plain text, and asks the disk about files, folders and
 * volumes. NameStart and ExtensionStart find where the name and its extension begin, and the
 * functions that take a path apart at its end cut there. MakeRelativePath and ResolveRelativePath
 * are counterparts: the first writes a target relative to a folder, the second turns such text
 * back into a path. Lengths of names are counted in bytes, not characters.
 */
#include "corelib/files/path.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <limits>

#include <limits.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

constexpr std::string_view kSeparators = "/\\";
constexpr size_t kMaxNameBytes = 255;  // the longest name that a file can have

bool IsSeparator(char c) { return c == '/' || c == '\\'; }

size_t NameStart(std::string_view path) { return path.find_last_of(kSeparators) + 1; }  // npos + 1 is 0

// The index of the extension's dot, or the length of the path if there is no extension.
size_t ExtensionStart(std::string_view path) {
    // Only a dot within the name counts: in "a.b/c" the dot at 1 lies before the name at 4, so
    // there is no extension. Of "a.tar.gz" only ".gz" is taken.
    const size_t dot = path.rfind('.');
    return dot == 0 || dot == std::string_view::npos || dot < NameStart(path) ? path.size() : dot;
}

}  // namespace

std::string JoinPath(std::string_view folder, std::string_view name, std::string_view suffix) {
    std::string path;
    path.reserve(folder.size() + 1 + name.size() + suffix.size());
    path = folder;
    if (!path.empty() && !IsSeparator(path.back())) path += '/';
    path += name;
    path += suffix;
    return path;
}

std::string ChangeFileExtension(std::string_view path, std::string_view extension) {
    std::string changed(path.substr(0, ExtensionStart(path)));
    changed += extension;
    return changed;
}

std::string PathExtension(std::string_view path) { return std::string(path.substr(ExtensionStart(path))); }

std::string FileTitle(std::string_view path) {
    const std::string_view name = path.substr(NameStart(path));
    return std::string(name.substr(0, ExtensionStart(name)));
}

std::string GetFileName(std::string_view path) { return std::string(path.substr(NameStart(path))); }

std::string GetParentFolder(std::string_view path) {
    const size_t start = NameStart(path);
    if (start == 0) return {};
    // Drops the separator, except when it is the root: "/x" gives start 1, and the maximum keeps
    // one character, "/".
    return std::string(path.substr(0, std::max<size_t>(start - 1, 1)));
}

std::string GetTopFolder(std::string_view path) {
    // Starting at 2 skips the separator in front: in "/media/disk/x" the next one is at 6.
    return std::string(path.substr(0, path.find_first_of(kSeparators, 2)));
}

std::string MakeRelativePath(std::string_view baseFolder, std::string_view target) {
    if (baseFolder.empty()) return std::string(target);
    std::string base(baseFolder);
    if (!base.ends_with('/')) base += '/';
    const auto differs = std::mismatch(base.begin(), base.end(), target.begin(), target.end());
    const auto shared = static_cast<size_t>(differs.first - base.begin());
    // Goes back to the last whole component, since names can share their first letters. For
    // "/a/bc/" and "/a/bd/x" 4 characters agree, but start is 3, which leads to "../bd/x".
    const size_t start = shared ? base.rfind('/', shared - 1) + 1 : 0;

    std::string relative;
    for (size_t at = start; at < base.size(); ++at) {
        // Each component of the base that is left over needs one step up; doubled slashes count
        // once.
        if (base[at] == '/' && at > start && base[at - 1] != '/') relative += "../";
    }
    std::string_view rest = target.substr(start);
    // A slash left over from a doubled one in the target would make the result look absolute.
    if (rest.starts_with('/')) rest.remove_prefix(1);
    // If the first component contained a colon, it would be read as a drive.
    if (relative.empty() && rest.substr(0, rest.find('/')).find(':') != std::string_view::npos) relative = "./";
    relative += rest;
    return relative;
}

std::string ResolveRelativePath(std::string_view baseFolder, std::string_view path, std::string_view suffix) {
    const std::string_view first = path.substr(0, path.find_first_of(kSeparators));
    // An absolute path or one with a drive ignores the base. The "./" that MakeRelativePath puts
    // before a name with a colon keeps it out of this case.
    if ((first.empty() && !path.empty()) || first.find(':') != std::string_view::npos)
        return JoinPath({}, path, suffix);

    // Names on our disks may contain backslashes, which MakeRelativePath doesn't take for a separator either.
    std::string base(baseFolder);
    while (true) {
        while (base.size() > 1 && base.back() == '/') base.pop_back();
        if (path.starts_with("./")) {
            path.remove_prefix(2);
        } else if (path.starts_with("../") && !base.empty() && base != "/") {
            path.remove_prefix(3);
            const size_t slash = base.rfind('/');
            // One step up from "/a" stops at "/", and from "a" at "". Any further "../" then stays
            // in the path.
            base.resize(slash == std::string::npos ? 0 : std::max<size_t>(slash, 1));
        } else {
            return JoinPath(base, path, suffix);
        }
    }
}

bool WildcardMatch(std::string_view pattern, std::string_view name) {
    size_t p = 0, n = 0;
    // Where to continue if the text after the last "*" doesn't match.
    size_t star = std::string_view::npos, starName = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = ++p;
            starName = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
            ++p;
            ++n;
        } else if (star != std::string_view::npos) {
            // Lets the last "*" take one more byte and tries again. For "*ab" and "aab" the first
            // try fails at the second "a"; the next one starts there and matches. Earlier stars
            // needn't be tried again.
            p = star;
            n = ++starName;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

std::string SanitizeFileName(std::string_view text) {
    std::string name;
    for (const char c : text) {
        // Leading dots go because nothing has been kept yet: "../a.txt" becomes "a.txt". Without
        // the cast, bytes of non-ASCII letters could be negative and would be dropped, too.
        if (static_cast<unsigned char>(c) < 32 || c == ':' || IsSeparator(c) || (c == '.' && name.empty())) continue;
        name += c;
    }
    return std::string(CutText(name, kMaxNameBytes));
}

std::string CheckFileNameMessage(std::string_view name) {
    if (name.empty()) return "Имя файла не может быть пустым";
    if (name.size() > kMaxNameBytes) return "Имя файла слишком длинное";
    if (name.front() == '.') return "Имя файла не может начинаться с точки";
    for (const char c : name) {
        if (c == ':' || IsSeparator(c)) return "Имя файла не может содержать символы : / \\";
        if (static_cast<unsigned char>(c) < 32) return "Имя файла не может содержать непечатных символов";
    }
    return {};
}

bool FileExists(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

bool IsFolder(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
}

std::string MakeUniquePath(std::string_view folder, std::string_view name, std::string_view suffix) {
    std::string counter;
    for (unsigned i = 0;; ++i) {
        const size_t taken = counter.size() + suffix.size();
        // Only the name is shortened, never the counter or suffix: with "_0" and ".txt", 249 bytes
        // are left for it.
        const std::string_view kept = CutText(name, taken < kMaxNameBytes ? kMaxNameBytes - taken : 0);
        std::string path = JoinPath(folder, kept, counter + std::string(suffix));
        if (!FileExists(path)) return path;
        counter = FormatString("_%u", i);
    }
}

std::string GetVolumeRoot(const std::string& path) {
    char resolved[PATH_MAX];
    struct stat info;
    if (!realpath(path.c_str(), resolved) || stat(resolved, &info) != 0) {
        if (path.starts_with('/')) return "/";
        const size_t colon = path.find(":\\");  // a path from a system with drives
        return colon == std::string::npos ? "" : path.substr(0, colon + 2);
    }
    std::string root = resolved;
    while (root != "/") {
        struct stat above;
        const std::string parent = GetParentFolder(root);
        // A different device number above means that root is the mount point.
        if (stat(parent.c_str(), &above) != 0 || above.st_dev != info.st_dev) break;
        root = parent;
    }
    return root;
}

int64_t GetFreeMegabytes(const std::string& folder) {
    std::error_code error;
    const auto space = std::filesystem::space(folder, error);
    // Some network disks don't tell their size.
    if (!error && !space.capacity) return std::numeric_limits<int64_t>::max();
    // Shifting by 20 divides by 1048576 and rounds down, so less than one megabyte gives 0.
    return error ? 0 : static_cast<int64_t>(space.available >> 20);
}
