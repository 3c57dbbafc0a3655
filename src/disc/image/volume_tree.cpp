/*
 * Turns the nodes of a compilation into a flat list of folders that refer to each other by index,
 * with names that are unique within their folder. AddFolder adds a folder before its subfolders
 * and calls itself for these, while the map made in MakeVolumeTree links each file to its place.
 */
#include "disc/image/volume_tree.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

using PlaceOfFile = std::unordered_map<const LDiscFileNode*, const LDiscFilePlace*>;

int AddFolder(std::vector<LVolumeFolder>& tree, LVolumeFolder folder, const PlaceOfFile& places,
              const LVolumeNames& names) {
    std::unordered_set<std::string> taken;
    for (const auto& child : folder.node->children) {
        const std::string name = FindFreeDiscName(names.convert(child->name), names.titleBytes,
                                                  [&](const std::string& each) { return taken.contains(each); });
        taken.insert(name);
        LVolumeEntry entry{.node = child.get(), .name = names.record ? names.record(name) : name};
        if (!child->isFolder) entry.place = places.at(child.get());
        folder.entries.push_back(std::move(entry));
    }
    // Sorting must come before the loop below, which stores the index of each subfolder by its
    // position in the entries.
    std::ranges::sort(folder.entries, {}, &LVolumeEntry::name);

    const int index = static_cast<int>(tree.size());
    const size_t count = folder.entries.size();
    tree.push_back(std::move(folder));
    for (size_t i = 0; i < count; ++i) {
        // The entry is copied and the folder looked up by index again, because the recursive call
        // adds to the tree and may move its elements.
        const LVolumeEntry entry = tree[index].entries[i];
        if (!entry.node->isFolder) continue;
        const int inner = AddFolder(tree, {.node = entry.node, .name = entry.name, .parent = index}, places, names);
        tree[index].entries[i].folder = inner;
    }
    return index;
}

}  // namespace

std::vector<LVolumeFolder> MakeVolumeTree(const LDiscCompilation& disc, const std::vector<LDiscFilePlace>& files,
                                          const LVolumeNames& names) {
    PlaceOfFile places;
    for (const LDiscFilePlace& place : files) places[place.file] = &place;
    std::vector<LVolumeFolder> tree;
    AddFolder(tree, {.node = &disc.Root(), .parent = 0}, places, names);
    return tree;
}
