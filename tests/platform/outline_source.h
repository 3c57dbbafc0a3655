// Rows for lists and trees in tests: each has a text for every column, and may contain other rows.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/outline.h"

// A row is the address of its node. Nodes are held by pointers, so the address stays the same when
// rows are added, sorted or removed around it.
struct Node {
    std::vector<std::string> texts;  // one for each column
    bool checked = false;
    platform::Image image;
    std::vector<std::unique_ptr<Node>> inside;

    Node& add(std::vector<std::string> columns) {
        inside.push_back(std::make_unique<Node>());
        inside.back()->texts = std::move(columns);
        return *inside.back();
    }
};

struct NodeSource : platform::RowSource {
    Node root;

    // The null row stands for the root, which contains the top level and isn't shown itself.
    Node& at(platform::Row row) { return row ? *static_cast<Node*>(row) : root; }

    int count(platform::Row parent) override { return static_cast<int>(at(parent).inside.size()); }
    platform::Row child(platform::Row parent, int index) override {
        return at(parent).inside[static_cast<size_t>(index)].get();
    }
    bool canExpand(platform::Row row) override { return !at(row).inside.empty(); }
    platform::Cell cell(platform::Row row, int column) override {
        const Node& node = at(row);
        const auto place = static_cast<size_t>(column);
        // A node may have fewer texts than the view has columns; the cells beyond them are empty.
        // The image goes to column 0 alone.
        return {.text = place < node.texts.size() ? node.texts[place] : "",
                .image = column == 0 ? node.image : platform::Image(),
                .checked = node.checked};
    }
};
