/*
 * Keeps a project as a row of immutable pieces, which snapshots share through shared pointers. The
 * constructor compares each piece written with the one of the same number in the earlier snapshot:
 * it takes over an equal one, and makes a new one otherwise, which may hold just its difference
 * from a whole piece. GetBytes joins the pieces again and then fills in the chunk lengths, which
 * each snapshot keeps for itself.
 */
#include "project/snapshot.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <new>
#include <string_view>
#include <unordered_map>

namespace {

// The sum over all living pieces. It is atomic because the last owner of a piece may release it on
// another thread than the one that made it.
std::atomic<size_t> memory = 0;

constexpr size_t kBlock = 256;  // bytes compared at once, which takes a fraction of the time of single ones

// Whole blocks come first, then single bytes find the exact place. If 600 of 1000 bytes are equal,
// two blocks lead to 512 and 88 single steps to 600.
size_t CountEqualAtStart(std::string_view a, std::string_view b) {
    const size_t shorter = std::min(a.size(), b.size());
    size_t count = 0;
    while (count + kBlock <= shorter && a.substr(count, kBlock) == b.substr(count, kBlock)) count += kBlock;
    while (count < shorter && a[count] == b[count]) ++count;
    return count;
}

size_t CountEqualAtEnd(std::string_view a, std::string_view b) {
    const size_t shorter = std::min(a.size(), b.size());
    // Compares the bytes just ahead of the last `before` ones, which are known to be equal. The
    // loops keep before + bytes within the shorter text, so the unsigned subtractions can't wrap
    // around.
    const auto areEqual = [&](size_t before, size_t bytes) {
        return a.substr(a.size() - before - bytes, bytes) == b.substr(b.size() - before - bytes, bytes);
    };
    size_t count = 0;
    while (count + kBlock <= shorter && areEqual(count, kBlock)) count += kBlock;
    while (count < shorter && areEqual(count, 1)) ++count;
    return count;
}

}  // namespace

// A part of the file. If most of it is as in an earlier state, only what lies between the equal beginning and the equal
// end is kept: edits such as a selection change a few bytes of every object.
struct MVSnapshot::Piece {
    Piece(int64_t pieceNumber, const std::string& all, const std::shared_ptr<const Piece>& earlier)
        : number(pieceNumber) {
        // Always refers to a piece that holds all its bytes, so differences never form chains and
        // reading needs one step at most.
        const std::shared_ptr<const Piece>& whole = earlier && earlier->base ? earlier->base : earlier;
        if (whole) {
            const std::string_view old = whole->bytes, now = all;
            begin = CountEqualAtStart(now, old);
            // Only what follows the equal beginning is searched, so the two parts can't overlap.
            // From "aaa" to "aaaa", begin is 3 and end is 0, and one byte is kept.
            end = CountEqualAtEnd(now.substr(begin), old.substr(begin));
            if (begin + end > all.size() / 2) base = whole;
        }
        bytes = base ? all.substr(begin, all.size() - begin - end) : all;
        // The destructor subtracts the same sum, so bytes must not change after this.
        memory += sizeof(Piece) + bytes.size();
    }
    ~Piece() { memory -= sizeof(Piece) + bytes.size(); }
    Piece(const Piece&) = delete;
    Piece& operator=(const Piece&) = delete;

    // The views point into this piece and its base, and are valid while this piece lives. Without
    // a base, the other two are empty.
    std::array<std::string_view, 3> GetParts() const {
        if (!base) return {bytes};
        const std::string_view old = base->bytes;
        return {old.substr(0, begin), bytes, old.substr(old.size() - end)};
    }
    size_t GetSize() const { return bytes.size() + (base ? begin + end : 0); }
    // Since the sizes are equal, nothing is left over once all parts have matched.
    bool Has(std::string_view all) const {
        if (all.size() != GetSize()) return false;
        for (const std::string_view part : GetParts()) {
            if (!all.starts_with(part)) return false;
            all.remove_prefix(part.size());
        }
        return true;
    }

    const int64_t number;
    std::string bytes;
    std::shared_ptr<const Piece> base;  // has no base itself; null if all bytes are kept here
    // Both may be set without a base too, when too little was equal, so test base before using
    // them.
    size_t begin = 0, end = 0;          // how many of its bytes come before and after these
};

MVSnapshot::MVSnapshot(const MVProject& project, const MVProjectUi* ui, const MVSnapshot& earlier) {
    // Points to the pointers inside `earlier`, which must stay unchanged while this constructor
    // runs.
    std::unordered_map<int64_t, const std::shared_ptr<const Piece>*> known;
    known.reserve(earlier.pieces_.size());
    for (const auto& piece : earlier.pieces_) known.emplace(piece->number, &piece);
    pieces_.reserve(earlier.pieces_.size() + 1);

    const auto take = [&](int64_t number, const std::string& bytes) {
        const auto found = known.find(number);
        const std::shared_ptr<const Piece> last = found != known.end() ? *found->second : nullptr;
        pieces_.push_back(last && last->Has(bytes) ? last : std::make_shared<const Piece>(number, bytes, last));
    };
    // Drops the pieces taken before the failure, so that IsEmpty reports it.
    if (!WriteProjectPieces(project, ui, take, lengths_)) *this = {};
}

// A shared piece is equal without a look at its bytes. Others are compared by content, since the
// same bytes may be kept whole in one snapshot and as a difference in the other.
bool MVSnapshot::operator==(const MVSnapshot& other) const {
    return std::ranges::equal(pieces_, other.pieces_, [](const auto& mine, const auto& its) {
        if (mine == its) return true;
        std::string all;
        for (const std::string_view part : its->GetParts()) all += part;
        return mine->Has(all);
    });
}

LSharedBytes MVSnapshot::GetBytes() const {
    size_t size = 0;
    for (const auto& piece : pieces_) size += piece->GetSize();
    std::shared_ptr<void> block = NewBlock(size);
    if (!block) throw std::bad_alloc();
    auto* const bytes = static_cast<char*>(block.get());
    char* end = bytes;
    for (const auto& piece : pieces_) {
        for (const std::string_view part : piece->GetParts()) end = std::ranges::copy(part, end).out;
    }
    // This must follow the copying, which would overwrite the lengths. Positions count from the
    // start of the joined bytes and may be unaligned, hence memcpy.
    for (const auto& [position, length] : lengths_) std::memcpy(bytes + position, &length, sizeof length);
    return {std::move(block), size};
}

size_t MVSnapshot::GetMemory() { return memory; }
