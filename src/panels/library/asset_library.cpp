/*
 * Fetches the catalogues and files of an asset library and keeps them in a local folder under the
 * same relative names. LoadCatalogue and FetchFile both go through Fetch, which downloads only
 * what is not yet on disk and passes on a check for the new file. ParseCatalogue then splits the
 * index into subfolders and rows, dropping names that could not serve as a single path part.
 */
#include "panels/library/asset_library.h"

#include <algorithm>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "corelib/text/strings.h"
#include "imaging/files/image_file.h"

namespace {

constexpr char kIndex[] = "index.csv";
constexpr uint64_t kLargestIndex = 4 << 20;
constexpr size_t kMostEntries = 20'000;
// With "preview_" and ".png" the longest name has 212 bytes, within the 255 that common file
// systems allow.
constexpr size_t kLongestName = 200;  // in bytes; leaves room for prefixes and extensions

bool IsPlainName(std::string_view name) {
    // The cast matters where char is signed: the bytes of Cyrillic letters in UTF-8 would be
    // negative and count as control characters.
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) < ' ' || c == 0x7f; };
    return !name.empty() && name.size() <= kLongestName && name != "." && name != ".." &&
           name.find_first_of("/\\") == name.npos && std::ranges::none_of(name, isControl);
}

// Returns "Природа/Зима" for "Природа/Зима/index.csv", or "" if the name is unsafe.
std::string ParseFolder(std::string_view line) {
    std::string folder;
    for (;;) {
        const std::string_view name = TakeUntil(line, "/\\");
        // A line with only "index.csv" ends here with an empty folder, which ParseCatalogue drops.
        // One bad part, such as "..", rejects the whole line.
        if (line.empty()) return folder;  // the last part is the name of the list itself
        line.remove_prefix(1);
        if (!IsPlainName(name)) return {};
        if (!folder.empty()) folder += '/';
        folder += name;
    }
}

// Empty fields in the middle are kept, but a comma at the end adds none: "a,,b," gives a, an empty
// field and b. Quotes have no special meaning.
std::vector<std::string> ParseFields(std::string_view line) {
    std::vector<std::string> fields;
    while (!line.empty()) {
        fields.emplace_back(TakeUntil(line, ","));
        line.remove_prefix(std::min<size_t>(1, line.size()));
    }
    return fields;
}

// Rejects the login pages that some networks send instead.
bool IsCatalogue(const std::string& path) {
    LFile file;
    std::string line;
    if (!file.Open(path, LFile::Read) || file.Size() > kLargestIndex) return false;
    while (file.ReadLine(line)) {
        // The first line that is not blank decides. A file with blank lines only, or none, passes
        // as an empty catalogue.
        if (const std::string_view text = TrimWhitespace(line); !text.empty()) return !text.starts_with('<');
    }
    return true;
}

bool IsPicture(const std::string& path) {
    LImageBuffer image;
    return LoadImageFile(image, path);
}

}  // namespace

LAssetCatalogue ParseCatalogue(std::string_view text) {
    LAssetCatalogue catalogue;
    // The limit counts lines, including blank and rejected ones.
    for (size_t count = 0; !text.empty() && count < kMostEntries; ++count) {
        const std::string_view line = TakeUntil(text, "\r\n");
        text.remove_prefix(std::min<size_t>(1, text.size()));
        if (FileTitle(line) == "index") {
            std::string folder = ParseFolder(line);
            if (!folder.empty()) catalogue.folders.push_back(std::move(folder));
        } else {
            std::vector<std::string> fields = ParseFields(line);
            // Blank lines have no fields and are dropped here, so the first field of a row can be
            // used unchecked.
            if (!fields.empty() && IsPlainName(fields[0])) catalogue.rows.push_back(std::move(fields));
        }
    }
    return catalogue;
}

LResult LAssetLibrary::LoadCatalogue(LTaskContext& task, const std::string& folder, LAssetCatalogue& catalogue) const {
    task.SetStatusLine("Соединение с сервером...");
    std::string path;
    const LResult result = Fetch(task, JoinPath(folder, kIndex), IsCatalogue, path);
    if (result != LResult::Done) return result;
    // The index may be a copy from an earlier call, since Fetch does not download it again. If it
    // cannot be read, the catalogue is left as it was.
    const auto text = ReadTextFile(path);
    if (text) catalogue = ParseCatalogue(*text);
    return text ? LResult::Done : LResult::Failed;
}

LResult LAssetLibrary::FetchFile(LTaskContext& task, const std::string& file, std::string& path) const {
    return Fetch(task, file, isGood_, path);
}

LResult LAssetLibrary::Fetch(LTaskContext& task, const std::string& file,
                             const std::function<bool(const std::string&)>& isGood, std::string& path) const {
    // The path is set before anything can fail, so the caller gets it with any result. A file that
    // already exists is not checked again.
    path = GetLocalPath(file);
    if (FileExists(path)) return LResult::Done;
    // Mode 0700 gives access to the owner only.
    CreateFolderTree(GetParentFolder(path), 0700);
    return FetchLibraryFile(task, JoinPath(server_, file), path, isGood);
}

std::string LAssetLibrary::GetLocalPath(const std::string& file) const { return JoinPath(root_, file); }

std::string LAssetLibrary::GetFileName(const std::string& folder, const std::string& name) const {
    return JoinPath(folder, name, extension_);
}

std::string LAssetLibrary::GetPreviewName(const std::string& folder, const std::string& name) const {
    return JoinPath(folder, "preview_" + name, extension_);
}

bool LAssetLibrary::IsFetched(const std::string& file) const { return FileExists(GetLocalPath(file)); }

LAssetLibrary GetClipartLibrary() {
    return {MakeAppDataSubfolder("Clipart"), "/components/clipart", ".png", IsPicture};
}
