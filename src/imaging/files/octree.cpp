/*
 * Builds a palette from a tree in which a colour goes down only as far as needed to part it from
 * the others. AddPixels finds or makes the leaf of a colour and keeps their number in leaves_.
 * Reduce merges branches when there are too many leaves, and BuildPalette calls it once more
 * before it writes them out. Pixels above 0 mark a node as a leaf, so the counts passed in must be
 * positive.
 */
#include <algorithm>
#include <array>
#include <utility>

#include "imaging/files/quantizers.h"

namespace {

constexpr int kDepth = 8;
// Reduce walks and sorts the whole tree, so it doesn't run for each new leaf: with a target of
// 255, it runs at 512 leaves.
constexpr int kLeavesBeyond = 256;  // extra leaves before the tree is reduced again

}  // namespace

struct LOctreeQuantizer::Node {
    struct Leaves {
        int count;
        uint64_t pixels;
    };

    // Returns the number that the channels' bits at this depth form, red first.
    static int ChildIndex(uint32_t rgb, int depth) {
        // Bit 7 decides at the root: 0xFF8000 gives 4 + 2 + 0 = 6 there, and 4 one level below,
        // where green's bit is 0.
        const int bit = 7 - depth;
        return static_cast<int>((rgb >> (16 + bit) & 1) << 2 | (rgb >> (8 + bit) & 1) << 1 | (rgb >> bit & 1));
    }

    Leaves CountLeaves() const {
        if (pixels > 0) return {1, pixels};
        Leaves sum = {};
        for (const auto& child : children)
            if (child) {
                const Leaves leaves = child->CountLeaves();
                sum = {sum.count + leaves.count, sum.pixels + leaves.pixels};
            }
        return sum;
    }

    // Makes one leaf of the branch, with the mean of its children's colours.
    void Merge() {
        uint32_t count = 0, sums[3] = {};
        for (auto& child : children) {
            if (!child) continue;
            child->Merge();
            ++count;
            pixels += child->pixels;
            // Children count equally, whatever their pixels: 0x100000 and 0x200000 give 0x180000.
            for (int i = 0; i < 3; ++i) sums[i] += child->rgb >> 8 * i & 255;
            child = nullptr;
        }
        if (count > 0) rgb = sums[2] / count << 16 | sums[1] / count << 8 | sums[0] / count;
    }

    void WriteLeaves(std::vector<LGuiColor>& palette) const {
        if (pixels > 0)
            palette.push_back(
                {static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb)});
        for (const auto& child : children)
            if (child) child->WriteLeaves(palette);
    }

    uint32_t rgb = 0;
    uint64_t pixels = 0;  // above 0 for leaves, which have no children
    std::array<std::unique_ptr<Node>, 8> children;
};

LOctreeQuantizer::LOctreeQuantizer(int target) : target_(target), root_(std::make_unique<Node>()) {}
// Defined here because a unique_ptr can destroy a Node only where the type is complete.
LOctreeQuantizer::~LOctreeQuantizer() = default;

void LOctreeQuantizer::AddPixels(uint32_t rgb, int count) {
    rgb &= 0xFFFFFF;
    Node* node = root_.get();
    for (int depth = 0; depth < kDepth; ++depth) {
        if (leaves_ == 0 || (node->pixels > 0 && node->rgb == rgb)) break;
        if (node->pixels > 0) {  // another colour: it goes one level down
            auto& child = node->children[Node::ChildIndex(node->rgb, depth)];
            child = std::make_unique<Node>();
            child->rgb = node->rgb;
            // Setting the pixels to 0 turns the node into a branch. leaves_ stays the same, as the
            // leaf has only moved.
            child->pixels = std::exchange(node->pixels, 0);
        }
        auto& child = node->children[Node::ChildIndex(rgb, depth)];
        const bool isNew = !child;
        if (isNew) child = std::make_unique<Node>();
        node = child.get();
        if (isNew) break;
    }
    if (node->pixels == 0) ++leaves_;
    node->rgb = rgb;
    node->pixels += count;
    if (leaves_ > target_ + kLeavesBeyond) Reduce();
}

void LOctreeQuantizer::Reduce() {
    if (leaves_ <= target_) return;
    struct Branch {
        Node* node;
        int depth;
        uint64_t pixels;
    };
    std::vector<Branch> branches;
    const auto collect = [&](const auto& self, Node& parent, int depth) -> void {
        for (const auto& child : parent.children) {
            if (!child || child->pixels > 0) continue;
            branches.push_back({child.get(), depth, child->CountLeaves().pixels});
            self(self, *child, depth + 1);
        }
    };
    // The root itself isn't collected, so up to 8 leaves can remain even if the target is smaller.
    collect(collect, *root_, 1);
    // Branches with fewer pixels come first, and the deepest ones first among equals, so that branches come before
    // those that contain them.
    std::stable_sort(branches.begin(), branches.end(), [](const Branch& a, const Branch& b) {
        return a.pixels != b.pixels ? a.pixels < b.pixels : a.depth > b.depth;
    });
    for (const Branch& branch : branches) {
        if (leaves_ <= target_) break;
        // Counted again, since earlier merges may have changed the branch. One with 5 leaves
        // lowers leaves_ by 4.
        leaves_ += 1 - branch.node->CountLeaves().count;
        // This frees the nodes below, so pointers to branches inside this one must have had their
        // turn before.
        branch.node->Merge();
    }
}

void LOctreeQuantizer::BuildPalette(std::vector<LGuiColor>& palette) {
    Reduce();
    root_->WriteLeaves(palette);
}
