#include "project/snapshot.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>
#include <unordered_map>

namespace {

std::atomic<size_t> memory = 0;

}  // namespace

struct MVSnapshot::Piece {
    Piece(int64_t pieceNumber, const std::string& piece) : number(pieceNumber), bytes(piece) { memory += bytes.size(); }
    ~Piece() { memory -= bytes.size(); }
    Piece(const Piece&) = delete;
    Piece& operator=(const Piece&) = delete;

    const int64_t number;
    const std::string bytes;
};

MVSnapshot::MVSnapshot(const MVProject& project, const MVProjectUi* ui, const MVSnapshot& earlier) {
    std::unordered_map<int64_t, const std::shared_ptr<const Piece>*> known;
    known.reserve(earlier.pieces_.size());
    for (const auto& piece : earlier.pieces_) known.emplace(piece->number, &piece);
    pieces_.reserve(earlier.pieces_.size() + 1);

    const auto take = [&](int64_t number, const std::string& bytes) {
        const auto found = known.find(number);
        const bool isKnown = found != known.end() && (*found->second)->bytes == bytes;
        pieces_.push_back(isKnown ? *found->second : std::make_shared<const Piece>(number, bytes));
    };
    if (!WriteProjectPieces(project, ui, take, lengths_)) *this = {};
}

bool MVSnapshot::operator==(const MVSnapshot& other) const {
    return std::ranges::equal(pieces_, other.pieces_, [](const auto& mine, const auto& its) {
        return mine == its || mine->bytes == its->bytes;
    });
}

LSharedBytes MVSnapshot::GetBytes() const {
    size_t size = 0;
    for (const auto& piece : pieces_) size += piece->bytes.size();
    std::shared_ptr<void> block = NewBlock(size);
    if (!block) throw std::bad_alloc();
    auto* const bytes = static_cast<char*>(block.get());
    char* end = bytes;
    for (const auto& piece : pieces_) end = std::ranges::copy(piece->bytes, end).out;
    for (const auto& [position, length] : lengths_) std::memcpy(bytes + position, &length, sizeof length);
    return {std::move(block), size};
}

size_t MVSnapshot::GetMemory() { return memory; }
