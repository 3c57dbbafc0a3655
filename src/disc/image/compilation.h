// The content of a disc: its label, and a tree of folders and files. Each file has the path from which its content is
// read.
//
//   LDiscCompilation disc("Отпуск");
//   LDiscFileNode* folder = disc.Root().AddFolder("VIDEO_TS");
//   if (!folder->AddFile("/tmp/video/VIDEO_TS.IFO")) ...  // the file doesn't exist
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "corelib/text/dates.h"

constexpr uint32_t kDiscSector = 2048;  // in bytes

constexpr uint64_t ToSectors(uint64_t bytes) { return (bytes + kDiscSector - 1) / kDiscSector; }

struct LDiscFileNode {
    struct ByName {
        using is_transparent = void;
        static std::string_view NameOf(std::string_view name) { return name; }
        static std::string_view NameOf(const std::unique_ptr<LDiscFileNode>& node) { return node->name; }
        template <class A, class B>
        bool operator()(const A& a, const B& b) const {
            return NameOf(a) < NameOf(b);
        }
    };

    std::string name;    // valid UTF-8, not empty
    std::string source;  // the path of the file; "" for folders
    bool isFolder = false;
    uint64_t size = 0, roundedSize = 0;  // for a folder, the sum of all files in it; `roundedSize` counts whole sectors
    LDateTime time = 0;
    LDiscFileNode* parent = nullptr;  // null for the root
    std::set<std::unique_ptr<LDiscFileNode>, ByName> children = {};

    // If the name is already used, a number is added: "a.txt", "a2.txt". Returns null if this node isn't a folder, or
    // the file doesn't exist.
    LDiscFileNode* AddFolder(std::string_view name);
    LDiscFileNode* AddFile(const std::string& path);
    LDiscFileNode* AddFile(const std::string& path, uint64_t size, LDateTime time);
};

class LDiscCompilation {
public:
    explicit LDiscCompilation(std::string_view label);

    void SetLabel(std::string_view label);
    const std::string& GetLabel() const { return label_; }

    void ResetTree();
    LDiscFileNode& Root() { return *root_; }
    const LDiscFileNode& Root() const { return *root_; }

private:
    std::string label_;
    std::unique_ptr<LDiscFileNode> root_;
};

// Returns the name if it is free, otherwise the first free name with a number between title and extension. Long titles
// are cut to make room for the number.
std::string FindFreeDiscName(const std::string& name, size_t titleBytes,
                             const std::function<bool(const std::string& name)>& isTaken);
