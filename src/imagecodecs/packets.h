// Reads run lengths, which most formats use: packets of bytes to copy or to repeat. They may continue in the next row.
#pragma once

#include "corelib/files/bytes.h"

struct LPacket {
    size_t count = 0;                   // bytes; 0 for packets without pixels
    const uint8_t* repeated = nullptr;  // a pixel to repeat; null if the bytes follow
};

class LPacketReader {
public:
    using Next = LPacket (*)(LByteReader& in, size_t pixelBytes);

    // `next` is null for data that isn't packed.
    LPacketReader(LByteReader& in, Next next, size_t pixelBytes = 1) : in_(in), next_(next), pixelBytes_(pixelBytes) {}

    bool Read(uint8_t* to, size_t count) {  // only whole pixels; false at the end of the file
        while (count > 0) {
            if (packet_.count == 0) packet_ = next_ ? next_(in_, pixelBytes_) : LPacket{count};
            const size_t piece = std::min(count, packet_.count);
            const uint8_t* from = packet_.repeated ? packet_.repeated : in_.Bytes(piece);
            if (in_.HasFailed()) return false;
            if (packet_.repeated)
                for (size_t i = 0; i < piece; ++i) to[i] = from[i % pixelBytes_];
            else
                std::copy_n(from, piece, to);
            to += piece;
            count -= piece;
            packet_.count -= piece;
        }
        return true;
    }
    bool HasMore() const { return packet_.count > 0; }  // true if the last packet has unread bytes

private:
    LByteReader& in_;
    const Next next_;
    const size_t pixelBytes_;
    LPacket packet_;
};
