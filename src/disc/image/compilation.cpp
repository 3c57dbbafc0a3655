/*
 * Builds the tree of files and folders for a disc and keeps the size of each folder up to date.
 * Folders and files both enter through Add, which settles the name, links the node to its parent
 * and adds its sizes to all folders above. The totals are right only for nodes added this way.
 */
#include "disc/image/compilation.h"

#include <ctime>
#include <utility>

#include <sys/stat.h>

#include "corelib/files/path.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"

namespace {

constexpr size_t kTitleBytes = 250, kLabelBytes = 259;

// Removes invalid UTF-8 from a file name, since discs can't store it.
std::string MakeValidName(std::string_view name) {
    std::string valid;
    while (!name.empty()) {
        const std::optional<char32_t> character = TakeCharacter(name);
        // Control characters are replaced like invalid bytes, so a name with a tab, such as
        // "a\tb", becomes "a_b".
        AppendUtf8(valid, character && *character >= U' ' ? *character : U'_');
    }
    return valid.empty() ? "_" : valid;
}

LDiscFileNode* Add(LDiscFileNode& folder, std::unique_ptr<LDiscFileNode> child) {
    if (!folder.isFolder) return nullptr;
    // The name must be final before the insertion, because the folder finds its children by name.
    child->name = FindFreeDiscName(MakeValidName(child->name), kTitleBytes,
                                   [&](const std::string& name) { return folder.children.contains(name); });
    child->parent = &folder;
    for (LDiscFileNode* above = &folder; above; above = above->parent) {
        above->size += child->size;
        above->roundedSize += child->roundedSize;
    }
    return folder.children.insert(std::move(child)).first->get();
}

}  // namespace

std::string FindFreeDiscName(const std::string& name, size_t titleBytes,
                             const std::function<bool(const std::string& name)>& isTaken) {
    if (!isTaken(name)) return name;
    const std::string title = FileTitle(name), extension = PathExtension(name);
    for (int number = 2;; ++number) {
        const std::string digits = std::to_string(number);
        // Shortens the title to make room for the number: with a limit of 250 bytes, a title of
        // 250 keeps 249 before the "2". The limit must be larger than the number of digits, as the
        // subtraction is unsigned. A name that is free is returned uncut.
        std::string next = std::string(CutText(title, titleBytes - digits.size())) + digits + extension;
        if (!isTaken(next)) return next;
    }
}

LDiscFileNode* LDiscFileNode::AddFolder(std::string_view folderName) {
    return Add(*this, std::make_unique<LDiscFileNode>(LDiscFileNode{
                          .name = std::string(folderName), .isFolder = true, .time = std::time(nullptr)}));
}

LDiscFileNode* LDiscFileNode::AddFile(const std::string& path) {
    struct stat info;
    // Accepts only regular files; a folder or a missing path gives null.
    if (stat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) return nullptr;
    return AddFile(path, static_cast<uint64_t>(info.st_size), info.st_mtime);
}

LDiscFileNode* LDiscFileNode::AddFile(const std::string& path, uint64_t fileSize, LDateTime fileTime) {
    return Add(*this, std::make_unique<LDiscFileNode>(LDiscFileNode{.name = GetFileName(path),
                                                                    .source = path,
                                                                    .size = fileSize,
                                                                    .roundedSize = ToSectors(fileSize) * kDiscSector,
                                                                    .time = fileTime}));
}

LDiscCompilation::LDiscCompilation(std::string_view label) {
    SetLabel(label);
    ResetTree();
}

void LDiscCompilation::SetLabel(std::string_view label) { label_ = CutText(label, kLabelBytes); }

void LDiscCompilation::ResetTree() {
    // Destroys the old tree, so node pointers obtained from it are no longer valid.
    root_ = std::make_unique<LDiscFileNode>(LDiscFileNode{.name = "/", .isFolder = true, .time = std::time(nullptr)});
}
