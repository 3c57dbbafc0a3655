/*
 * Builds a layered PSD document in memory, with red, green, blue and alpha at 8 bits each. For
 * every layer, AddLayer splits the image into planes, packs each plane by itself and collects the
 * layer's description in records_ and its pixels in channels_, because the format wants all
 * descriptions before the first pixels. Write then puts out the header, both collections and the
 * merged image, so the layers have to be added before it. The first layer fixes the size that
 * later layers and the merged image must have. EncodePsd runs both steps with one image, which is
 * the only layer and the merged image at once.
 */
#include "imagecodecs/psd_writer.h"

#include <algorithm>

#include "corelib/files/bytes.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "imagecodecs/formats.h"
#include "imaging/core/alpha.h"

namespace {

constexpr int kLongestSide = 30000, kChannels = 4;
constexpr size_t kLongestPacket = 128, kLongestName = 255;

bool FitsPsd(const LImageBuffer& image) {
    return image.HasPixels() && image.GetWidth() <= kLongestSide && image.GetHeight() <= kLongestSide;
}

// Adds to each premultiplied colour the share of white that shows through. For white with alpha
// 128 that is 128 + 127 = 255. A premultiplied channel is no larger than alpha, so the sums stay
// within their bytes and alpha itself is untouched.
uint32_t PutOnWhite(uint32_t color) {
    const uint32_t white = 255 - (color >> 24);
    return PremultiplyColor(color) + white * 0x010101;
}

// Splits an image into planes of red, green, blue and alpha.
LResult SplitPsdChannels(LTaskContext& task, const LImageBuffer& image, bool onWhite, std::string& planes) {
    const size_t plane = static_cast<size_t>(image.GetWidth()) * static_cast<size_t>(image.GetHeight());
    planes.resize(plane * kChannels);
    // Points at the red value of the current pixel and moves on through all rows, so the rows have
    // to arrive in order. The other channels lie one, two and three planes further on.
    char* to = planes.data();
    return WriteRows(task, image, [&](const uint32_t* row) {
        for (int x = 0; x < image.GetWidth(); ++x, ++to) {
            const uint32_t color = onWhite ? PutOnWhite(row[x]) : row[x];
            for (int channel = 0; channel < kChannels; ++channel) {
                constexpr int shifts[] = {16, 8, 0, 24};
                to[plane * static_cast<size_t>(channel)] = static_cast<char>(color >> shifts[channel]);
            }
        }
    });
}

// Each packet starts with a signed byte: 1 - n before one byte that is repeated n times, or n - 1
// before n bytes to copy. Five equal bytes become -4 and the byte. With at most 128 bytes a
// packet, the value -128 does not occur.
void AppendPackBits(std::string& to, std::string_view row) {
    // Only three equal bytes end a packet of copied bytes, since breaking off for two would save
    // nothing. "ABBC" stays a single packet: 3, then the four bytes.
    const auto isRun = [&](size_t at) {
        return at + 2 < row.size() && row[at] == row[at + 1] && row[at] == row[at + 2];
    };
    while (!row.empty()) {
        const size_t most = std::min(row.size(), kLongestPacket);
        // If the rest of the row is one value, the search returns npos and the limit takes its
        // place. The count is at least 1, so the loop always advances.
        size_t count = std::min(row.find_first_not_of(row[0]), most);
        if (count > 1) {
            to += static_cast<char>(1 - static_cast<int>(count));
            to += row[0];
        } else {
            while (count < most && !isRun(count)) ++count;
            to += static_cast<char>(count - 1);
            to += row.substr(0, count);
        }
        row.remove_prefix(count);
    }
}

// Packs rows if that makes them shorter. The lengths of all rows come first.
std::string PackBitsRows(std::string_view rows, size_t width) {
    std::string lengths, packed;
    for (size_t at = 0; at < rows.size(); at += width) {
        const size_t before = packed.size();
        AppendPackBits(packed, rows.substr(at, width));
        // At most 30000 bytes go into a row, so its packed length fits two bytes even when packing
        // makes it longer.
        AppendBig(lengths, static_cast<uint32_t>(packed.size() - before), 2);
    }
    // The table of lengths counts too, as unpacked rows go without it. The two bytes in front tell
    // readers which form follows: 1 for packed, 0 for plain.
    const bool shorter = lengths.size() + packed.size() < rows.size();
    std::string data;
    AppendBig(data, shorter, 2);
    return shorter ? data + lengths + packed : data.append(rows);
}

void AppendBlock(std::string& to, std::string_view key, const std::string& data) {
    to += "8BIM";
    to += key;
    AppendBig(to, static_cast<uint32_t>(data.size()), 4);
    to += data;
}

std::string LayerNames(std::string_view name) {
    std::string text;
    AppendBig(text, 0, 4);  // no mask
    AppendBig(text, 0, 4);  // blends with all colours
    const std::string_view shortName = CutText(name, kLongestName);
    text += static_cast<char>(shortName.size());
    text += shortName;
    // The length byte and the name together fill a multiple of four bytes: a name of 5 bytes makes
    // 6 and gets 3 - 1 = 2 zeros, one of 3 bytes gets none.
    text.append(3 - shortName.size() % 4, '\0');

    std::string unicode;
    // The full name follows in UTF-16, as the one above is cut to what its length byte can
    // express. The number in front counts units, not bytes.
    const std::u16string units = Utf8ToUtf16(name);
    AppendBig(unicode, static_cast<uint32_t>(units.size()), 4);
    for (const char16_t unit : units) AppendBig(unicode, unit, 2);
    AppendBlock(text, "luni", unicode);
    AppendBlock(text, "lclr", std::string(8, '\0'));
    return text;
}

}  // namespace

LResult LPsdWriter::AddLayer(LTaskContext& task, const LImageBuffer& image, std::string_view name) {
    if (!FitsPsd(image) || (count_ > 0 && image.GetSize() != size_)) return LResult::Failed;
    std::string planes;
    const LResult result = SplitPsdChannels(task, image, false, planes);
    if (result != LResult::Done) return result;
    size_ = image.GetSize();

    // The new layer is gathered here and joins the members only at the end, so a cancelled call
    // leaves the earlier layers as they were.
    std::string record, channels;
    // The order is top, left, bottom, right: each layer covers the whole document.
    for (const int side : {0, 0, image.GetHeight(), image.GetWidth()})
        AppendBig(record, static_cast<uint32_t>(side), 4);
    AppendBig(record, kChannels, 2);
    const size_t plane = planes.size() / kChannels;
    for (int channel = 0; channel < kChannels; ++channel) {
        const std::string_view rows = std::string_view(planes).substr(plane * static_cast<size_t>(channel), plane);
        const std::string packed = PackBitsRows(rows, static_cast<size_t>(image.GetWidth()));
        // Alpha has the channel number -1, which is 0xFFFF in two bytes.
        AppendBig(record, channel < 3 ? static_cast<uint32_t>(channel) : 0xFFFF, 2);
        AppendBig(record, static_cast<uint32_t>(packed.size()), 4);
        channels += packed;
        if (task.ShouldStop()) return LResult::Cancelled;
    }
    record += "8BIMnorm\xFF";  // opaque
    record.append(3, '\0');
    const std::string names = LayerNames(name.empty() ? FormatString("Слой %d", count_) : std::string(name));
    AppendBig(record, static_cast<uint32_t>(names.size()), 4);
    // Records and channels must grow in the same order, because readers match them by position
    // alone.
    records_ += record + names;
    channels_ += channels;
    ++count_;
    return result;
}

LResult LPsdWriter::Write(LTaskContext& task, const LImageBuffer& merged, std::string& file) const {
    if (!FitsPsd(merged) || (count_ > 0 && merged.GetSize() != size_)) return LResult::Failed;
    std::string planes;
    const LResult result = SplitPsdChannels(task, merged, true, planes);
    if (result != LResult::Done) return result;

    file += "8BPS";
    AppendBig(file, 1, 2);
    file.append(6, '\0');
    AppendBig(file, kChannels, 2);
    AppendBig(file, static_cast<uint32_t>(merged.GetHeight()), 4);
    AppendBig(file, static_cast<uint32_t>(merged.GetWidth()), 4);
    AppendBig(file, 8, 2);  // bits
    AppendBig(file, 3, 2);  // the mode: red, green and blue
    AppendBig(file, 0, 4);
    AppendBig(file, 0, 4);

    // The 2 is for the layer count. If records and channels take 99 bytes, layerBytes is 101 and
    // the padded length 102. The outer length is 106, as it also covers the four bytes of the
    // inner one.
    const size_t layerBytes = 2 + records_.size() + channels_.size(), padding = layerBytes % 2;
    AppendBig(file, static_cast<uint32_t>(layerBytes + padding + 4), 4);
    AppendBig(file, static_cast<uint32_t>(layerBytes + padding), 4);
    AppendBig(file, static_cast<uint32_t>(-count_), 2);  // below 0: the merged image has alpha
    file += records_;
    file += channels_;
    file.append(padding, '\0');
    // All four planes go in as one block here, with a single mark and one table of lengths, while
    // each channel of a layer has its own.
    file += PackBitsRows(planes, static_cast<size_t>(merged.GetWidth()));
    return result;
}

LResult EncodePsd(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    LPsdWriter writer;
    LRangeTaskContext first(task, 0, 0.5), second(task, 0.5, 0.5);
    const LResult result = writer.AddLayer(first, image);
    return result == LResult::Done ? writer.Write(second, image, file) : result;
}
