// LImageBuffer::ConvertFrom: conversions between the pixel types. Rows are converted in pieces that stay in the
// processor's first-level cache between two steps.
#include <algorithm>
#include <cstring>

#include "corelib/threads/parallel.h"
#include "imaging/convert/rows.h"
#include "imaging/core/image_buffer.h"

namespace {

// Fills an image from another one of the same size but possibly a different pixel type.
// ConvertFrom copies equal types, and otherwise asks FindConverter for a function that handles the
// pair. These functions spread rows, or pairs of rows that share chroma, over ParallelRows and
// leave the arithmetic to the row functions. Where several steps are needed, a row passes through
// small buffers on the stack, piece by piece. Two YUV pairs without a direct function take a
// detour through BGRA32.
constexpr int kPiece = 512;  // pixels; even, so that only the end of a row can be odd

// Calls for different rows may run at the same time, so row must write nothing but the row it is
// given.
template <class Row>
void ForRows(const LImageBuffer& image, Row row) {
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) row(y);
    });
}

// Calls pair(y, next, y / 2) for rows that share chroma. If the height is odd, `next` equals `y` in the last call.
template <class Pair>
void ForRowPairs(const LImageBuffer& image, Pair pair) {
    const int height = image.GetHeight();
    // Work is divided by pairs, so one call alone writes a chroma row. A height of 5 gives the
    // calls (0, 1, 0), (2, 3, 1) and (4, 4, 2).
    ParallelRows(height / 2 + height % 2, [&](int first, int last) {
        for (int i = first; i < last; ++i) pair(2 * i, std::min(2 * i + 1, height - 1), i);
    });
}

// A width of 1100 gives pieces of 512, 512 and 76 pixels. Since x is a multiple of 512, x / 2 is
// exactly the matching chroma position.
template <class Piece>
void ForPieces(int width, Piece piece) {
    for (int x = 0; x < width; x += kPiece) piece(x, std::min(kPiece, width - x));
}

// A piece of a row as words. The last pixel is repeated, since chroma is computed for pairs.
struct WordPiece {
    WordPiece(const LImageBuffer& image, int x, int y, int count) {
        UnpackRow(image.GetType(), image.Row(y) + x * BitsPerPixel(image.GetType()) / 8, words, count);
        // Needs a count of at least 1, which ForPieces ensures. With 5 pixels the third pair
        // consists of word 4 and its copy in word 5; with an even count the copy isn't used. The
        // array has one element more for it.
        words[count] = words[count - 1];
    }
    uint32_t words[kPiece + 1];
};

struct YuvPiece {
    uint8_t luma[kPiece], cb[kPiece / 2], cr[kPiece / 2];
};

// Passes whole rows, since ConvertRow itself divides them where it needs an intermediate buffer.
void ConvertPackedPixels(LImageBuffer& to, const LImageBuffer& from) {
    ForRows(to, [&](int y) { ConvertRow(to.GetType(), to.Row(y), from.GetType(), from.Row(y), to.GetWidth()); });
}

void ConvertPackedToYuv420(LImageBuffer& to, const LImageBuffer& from) {
    // The matrix comes from the format of the YUV side, here the target; in the opposite direction
    // it is the source.
    const LYuvMatrix& matrix = YuvMatrixOf(to.GetFormat());
    ForRowPairs(to, [&](int y, int next, int chromaY) {
        ForPieces(to.GetWidth(), [&](int x, int count) {
            // In the last call for an odd height, both pieces hold the same row. Its luma is then
            // written twice with equal values, and the chroma is that of this row alone.
            const WordPiece a(from, x, y, count), b(from, x, next, count);
            WordsToLuma(matrix, a.words, to.Row(y) + x, count);
            WordsToLuma(matrix, b.words, to.Row(next) + x, count);
            WordsToChroma(matrix, a.words, b.words, to.Row(chromaY, 1) + x / 2, to.Row(chromaY, 2) + x / 2,
                          (count + 1) / 2);
        });
    });
}

void ConvertPackedToYuyv(LImageBuffer& to, const LImageBuffer& from) {
    const LYuvMatrix& matrix = YuvMatrixOf(to.GetFormat());
    ForRows(to, [&](int y) {
        ForPieces(to.GetWidth(), [&](int x, int count) {
            const WordPiece piece(from, x, y, count);
            const int pairs = (count + 1) / 2;
            YuvPiece yuv;
            // YUYV stores whole pairs, so an odd width needs luma for the repeated pixel, too: 5
            // pixels take 3 pairs or 12 bytes.
            WordsToLuma(matrix, piece.words, yuv.luma, 2 * pairs);
            // Passing the row twice gives chroma from two neighbouring pixels, without mixing
            // rows.
            WordsToChroma(matrix, piece.words, piece.words, yuv.cb, yuv.cr, pairs);
            JoinYuyv(yuv.luma, yuv.cb, yuv.cr, to.Row(y) + 2 * x, pairs);
        });
    });
}

void ConvertYuv420ToPacked(LImageBuffer& to, const LImageBuffer& from) {
    const LYuvMatrix& matrix = YuvMatrixOf(from.GetFormat());
    ForRows(to, [&](int y) {
        // Rows 0 and 1 both read chroma row 0, so chroma is repeated and not interpolated.
        YuvToPacked(matrix, from.Row(y), from.Row(y / 2, 1), from.Row(y / 2, 2), to.GetType(), to.Row(y),
                    to.GetWidth());
    });
}

void ConvertYuyvToPacked(LImageBuffer& to, const LImageBuffer& from) {
    const LYuvMatrix& matrix = YuvMatrixOf(from.GetFormat());
    const int bytes = BitsPerPixel(to.GetType()) / 8;
    ForRows(to, [&](int y) {
        ForPieces(to.GetWidth(), [&](int x, int count) {
            YuvPiece yuv;
            // For an odd count this yields one luma value too many, which still fits the buffer
            // and which the count below leaves out.
            SplitYuyv(from.Row(y) + 2 * x, yuv.luma, yuv.cb, yuv.cr, (count + 1) / 2);
            YuvToPacked(matrix, yuv.luma, yuv.cb, yuv.cr, to.GetType(), to.Row(y) + x * bytes, count);
        });
    });
}

// Only rearranges bytes, so both sides must have the same range. The chroma of a row is used for
// two rows.
void ConvertYuv420VideoToYuyv(LImageBuffer& to, const LImageBuffer& from) {
    const int pairs = to.GetWidth() / 2;
    ForRows(to, [&](int y) {
        const uint8_t *luma = from.Row(y), *cb = from.Row(y / 2, 1), *cr = from.Row(y / 2, 2);
        JoinYuyv(luma, cb, cr, to.Row(y), pairs);
        if (to.GetWidth() % 2 == 0) return;
        // The last pixel of an odd row becomes a pair with itself. With 5 pixels, luma 4 is used
        // twice with chroma 2, and the pair goes to byte 8.
        const uint8_t last[2] = {luma[2 * pairs], luma[2 * pairs]};
        JoinYuyv(last, cb + pairs, cr + pairs, to.Row(y) + 4 * pairs, 1);
    });
}

// Drops the chroma of every second row.
void ConvertYuyvToYuv420Video(LImageBuffer& to, const LImageBuffer& from) {
    ForRowPairs(to, [&](int y, int next, int chromaY) {
        ForPieces(to.GetWidth(), [&](int x, int count) {
            YuvPiece yuv;
            // The order matters: y comes last, so that its chroma is what remains in the buffer
            // for the copies below. For a last row without a partner both passes are the same.
            for (const int row : {next, y}) {
                SplitYuyv(from.Row(row) + 2 * x, yuv.luma, yuv.cb, yuv.cr, (count + 1) / 2);
                std::memcpy(to.Row(row) + x, yuv.luma, static_cast<size_t>(count));
            }
            std::memcpy(to.Row(chromaY, 1) + x / 2, yuv.cb, static_cast<size_t>(count + 1) / 2);
            std::memcpy(to.Row(chromaY, 2) + x / 2, yuv.cr, static_cast<size_t>(count + 1) / 2);
        });
    });
}

// Both sides have the same planes, so samples are converted one by one. The target alone decides
// the direction; ConvertFrom has already dealt with equal types.
void ChangeRange(LImageBuffer& to, const LImageBuffer& from) {
    const bool toFull = to.GetType() == PixelYUVJ420P;
    for (int plane = 0; plane < 3; ++plane) {
        const auto width = static_cast<int>(to.GetFormat().PlaneRowBytes(plane));
        ParallelRows(to.GetFormat().PlaneHeight(plane), [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                if (toFull)
                    ToFullRange(from.Row(y, plane), to.Row(y, plane), width, plane > 0);
                else
                    ToVideoRange(from.Row(y, plane), to.Row(y, plane), width, plane > 0);
            }
        });
    }
}

void ConvertNv12ToYuv420Video(LImageBuffer& to, const LImageBuffer& from) {
    ForRowPairs(to, [&](int y, int next, int chromaY) {
        for (const int row : {y, next}) std::memcpy(to.Row(row), from.Row(row), static_cast<size_t>(to.GetWidth()));
        // NV12 keeps cb and cr alternating in plane 1, and an odd width still has a chroma pair
        // for its last pixel.
        SplitPairs(from.Row(chromaY, 1), to.Row(chromaY, 1), to.Row(chromaY, 2), (to.GetWidth() + 1) / 2);
    });
}

using PixelConverter = void (*)(LImageBuffer& to, const LImageBuffer& from);

// Returns null for pairs without a direct function. The order of the tests matters for the planar
// types: ChangeRange relies on the caller having excluded equal ones.
PixelConverter FindConverter(LPixelType from, LPixelType to) {
    if (IsPackedRgb(from))
        return IsPackedRgb(to)      ? ConvertPackedPixels
               : IsPlanarYuv(to)    ? ConvertPackedToYuv420
               : to == PixelYUYV422 ? ConvertPackedToYuyv
                                    : nullptr;
    if (IsPlanarYuv(from) && IsPlanarYuv(to)) return ChangeRange;
    if (IsPlanarYuv(from) && IsPackedRgb(to)) return ConvertYuv420ToPacked;
    if (from == PixelYUYV422 && IsPackedRgb(to)) return ConvertYuyvToPacked;
    if (from == PixelYUYV422 && to == PixelYUV420P) return ConvertYuyvToYuv420Video;
    if (from == PixelYUV420P && to == PixelYUYV422) return ConvertYuv420VideoToYuyv;
    if (from == PixelNV12 && to == PixelYUV420P) return ConvertNv12ToYuv420Video;
    return nullptr;
}

}  // namespace

bool LImageBuffer::ConvertFrom(const LImageBuffer& other) {
    if (!other.HasPixels() || !format_.SameSize(other.format_)) return false;
    // A target without pixels is created in its own format. It keeps that memory even if no
    // conversion is found afterwards.
    if (!HasPixels() && !Create(format_)) return false;
    if (format_.SameType(other.format_)) return CopyPixels(other);
    if (const PixelConverter convert = FindConverter(other.GetType(), GetType())) {
        convert(*this, other);
        if (HasAlpha(GetType()) && HasAlpha(other.GetType())) RestoreAlpha(other.format_.alpha_);
        return true;
    }
    // These two types differ both in the layout and in the range of values, which no single
    // function here changes together.
    const bool bothAreYuv = (other.GetType() == PixelYUYV422 && GetType() == PixelYUVJ420P) ||
                            (other.GetType() == PixelYUVJ420P && GetType() == PixelYUYV422);
    LImageBuffer rgb;
    // Both nested calls have BGRA32 on one side and thus find a direct function, so the recursion
    // goes no deeper.
    return bothAreYuv && rgb.Create(PixelBGRA32, GetWidth(), GetHeight()) && rgb.ConvertFrom(other) && ConvertFrom(rgb);
}
