/*
 * Stores each bookmark as a container of its own, without a list around them, so the order of the
 * records is the order of the bookmarks.
 */
#include "model/io/bookmark_io.h"

#include "model/io/field_io.h"

namespace {

// The names after the first count on as 124, 125 and 126. An insertion between them would change
// the stored numbers.
enum Tag : uint16_t { kBookmark = 123, kName, kTime, kColor };

}  // namespace

void WriteBookmarks(LChunkFile& file, const std::vector<LTimeLineBookmark>& bookmarks) {
    for (const LTimeLineBookmark& bookmark : bookmarks) {
        file.WriteContainer(kBookmark, [&] {
            file.WriteString(kName, bookmark.name);
            WriteTime(file, kTime, bookmark.time);
            file.WriteInt32(kColor, static_cast<int32_t>(bookmark.color.ToColorRef()));
        });
    }
}

void ReadBookmark(const LChunk& field, std::vector<LTimeLineBookmark>& bookmarks) {
    if (field.tag != kBookmark) return;
    // Added before its parts are read, so a missing part leaves the default.
    LTimeLineBookmark& bookmark = bookmarks.emplace_back();
    for (const LChunk& part : field) {
        switch (part.tag) {
            case kName: bookmark.name = part.Text(); break;
            case kTime: bookmark.time = ReadTime(part); break;
            case kColor: bookmark.color = LGuiColor::FromRGB(static_cast<uint32_t>(part.Integer())); break;
        }
    }
}
