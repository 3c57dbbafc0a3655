/*
 * Converts single values between chunks and the model. Reading is lenient: times and numbers are
 * kept within limits, and fields with other tags are skipped.
 */
#include "model/io/field_io.h"

#include <algorithm>

#include "model/time_math.h"

namespace {

enum Tag : uint16_t { kX = 37, kY = 38 };

}  // namespace

void WriteTime(LChunkFile& file, uint16_t tag, int64_t time) {
    // The cast only survives the comparison if nothing was lost. 2147483648 would turn into
    // -2147483648, so it is written with 8 bytes.
    const auto shortTime = static_cast<int32_t>(time);
    shortTime == time ? file.WriteInt32(tag, shortTime) : file.WriteInt64(tag, time);
}

int64_t ReadTime(const LChunk& chunk) { return LimitTime(chunk.Integer()); }
int64_t ReadDuration(const LChunk& chunk) { return std::max<int64_t>(ReadTime(chunk), 0); }

double ReadWithin(const LChunk& chunk, double lowest, double highest, double usual) {
    const double value = chunk.Number();
    // NaN fails both comparisons and so becomes `usual` too.
    return value >= lowest && value <= highest ? value : usual;
}

void WritePoint(LChunkFile& file, uint16_t tag, MVPoint point) {
    file.WriteContainer(tag, [&] {
        file.WriteDouble(kX, point.x);
        file.WriteDouble(kY, point.y);
    });
}

MVPoint ReadPoint(const LChunk& chunk) {
    MVPoint point;
    for (const LChunk& field : chunk) {
        if (field.tag == kX) point.x = field.Number();
        if (field.tag == kY) point.y = field.Number();
    }
    return point;
}

void WriteStroke(MVModelWriter& writer, uint16_t firstTag, const MVColorParameter& color,
                 const MVNumberParameter& width) {
    // Nothing is written for firstTag itself, and ReadStroke takes a missing flag to mean that
    // there is a stroke.
    WriteParameterChunk(writer, firstTag + 1, color);
    WriteParameterChunk(writer, firstTag + 2, width);
}

void ReadStroke(MVModelReader& reader, const LChunk& chunk, uint16_t firstTag, MVColorParameter& color,
                MVNumberParameter& width) {
    bool hasStroke = true;
    for (const LChunk& field : chunk) {
        if (field.tag == firstTag) hasStroke = field.Integer();
        if (field.tag == firstTag + 1) ReadParameter(reader, field, color);
        if (field.tag == firstTag + 2) ReadParameter(reader, field, width);
    }
    // Waits for the end of the loop, since a width that follows the flag would overwrite the 0.
    // The keys go as well, so that only the constant remains.
    if (hasStroke) return;
    width.RemoveKeys();
    width.constant = 0;
}

int32_t ReadSerial(const LChunk& chunk) {
    constexpr int64_t kHighest = INT32_MAX / 2;  // leaves room for later objects
    const int64_t serial = chunk.Integer();
    // The highest accepted number is 1073741823; 1073741824 already gives 0.
    return serial > 0 && serial <= kHighest ? static_cast<int32_t>(serial) : 0;
}

void CountSerial(MVModelReader& reader, const MVModelNode& node) {
    reader.highestSerial = std::max(reader.highestSerial, static_cast<int32_t>(node.Serial()));
}
