/*
 * Builds the playlist in memory and writes it in one go: a header, general information, the list
 * of play items and the list of marks. WriteMoviePlaylist lays the clips end to end on one time
 * line that begins at kBlurayStart, so the times of items and marks rest on the same running sum.
 * The blocks are built before the header, because it contains the positions of the two lists.
 */
#include "disc/bluray/playlist.h"

#include <cmath>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "media/bluray_format.h"

namespace {

// 8 bytes for the type and version, three numbers of 4 bytes, and 20 zeros.
constexpr uint32_t kHeaderBytes = 40;

// There are 45 ticks in a millisecond, so 600'000 ms become 27'000'000. 32 bits are enough for
// about 26.5 hours.
uint32_t ToTicks(int64_t milliseconds) { return static_cast<uint32_t>(milliseconds * 45); }

std::string InfoBlock() {
    enum { kSequential = 1, kMixesLossless = 0x20 };
    LBlurayBlock block;
    return block.Add({0, kSequential}, 1).Zeros(2 + 8).Add({kMixesLossless, 0}, 1).WithLength();
}

// Creates the table with the streams of a clip.
LBlurayBlock StreamTable(double frameRate) {
    constexpr uint32_t kOfMainClip = 1, kEntryBytes = 9, kAttributeBytes = 5;
    LBlurayBlock table;
    table.Zeros(2).Add({1, 1}, 1).Zeros(10);  // one video stream, one sound stream, no others
    table.Add({kEntryBytes, kOfMainClip}, 1).Add({kBlurayVideoId}, 2).Zeros(6);
    table.Add({kAttributeBytes, kBlurayH264, GetBlurayPictureCode(frameRate)}, 1).Zeros(3);
    table.Add({kEntryBytes, kOfMainClip}, 1).Add({kBluraySoundId}, 2).Zeros(6);
    return table.Add({kAttributeBytes, kBlurayPcm, kBlurayStereo48}, 1).Add("eng");
}

void AddPlayItem(LBlurayBlock& list, size_t number, int64_t start, const LPlaylistClip& clip) {
    constexpr uint32_t kSeparate = 1;  // the next clip may begin after a gap
    const LBlurayBlock streams = StreamTable(clip.frameRate);
    LBlurayBlock item;
    // Streams count from 1, so item 0 plays 00001.
    item.Add(FormatString("%05dM2TS", number + 1)).Add({0, kSeparate, 0}, 1);
    item.Add({ToTicks(start), ToTicks(start + clip.duration)}, 4).Zeros(8 + 4);
    item.Add({static_cast<uint32_t>(streams.Bytes().size())}, 2).Add(streams.Bytes());
    list.Add({static_cast<uint32_t>(item.Bytes().size())}, 2).Add(item.Bytes());
}

// The time of the first picture from `time` on. For a mark before it, players would begin with earlier pictures, too.
int64_t FindPicture(int64_t time, double frameRate) {
    // Subtracting 0.001 keeps rounding errors from moving a time that falls on a picture to the
    // next one. At 25 pictures per second, 1000 stays 1000, and 1001 becomes 1040.
    const double number = std::ceil(static_cast<double>(time) * frameRate / 1000 - 0.001);
    return static_cast<int64_t>(std::ceil(number * 1000 / frameRate));
}

// `clip` counts from 0, unlike the stream names, and `time` is on the time line of the whole
// playlist.
void AddMark(LBlurayBlock& marks, size_t clip, int64_t time) {
    constexpr uint32_t kEntry = 1, kNoStream = 0xFFFF;
    marks.Add({0, kEntry}, 1).Add({static_cast<uint32_t>(clip)}, 2).Add({ToTicks(time)}, 4);
    marks.Add({kNoStream}, 2).Add({0}, 4);
}

}  // namespace

bool WriteMoviePlaylist(const std::vector<LPlaylistClip>& clips, const std::string& path) {
    if (clips.empty()) return false;
    LBlurayBlock items, marks;
    uint32_t markCount = 0;
    int64_t start = kBlurayStart;
    for (size_t i = 0; i < clips.size(); ++i) {
        AddPlayItem(items, i, start, clips[i]);
        std::vector<int64_t> times = clips[i].marks;
        for (int64_t& time : times) time = FindPicture(time, clips[i].frameRate);
        // Comes after the rounding, which can move a mark to the end: at 25 pictures per second,
        // 9990 becomes 10'000 and is dropped if the clip is 10'000 ms long.
        std::erase_if(times, [&](int64_t time) { return time < 0 || time >= clips[i].duration; });
        if (times.empty()) times = {0};
        for (const int64_t time : times) AddMark(marks, i, start + time);
        markCount += static_cast<uint32_t>(times.size());
        start += clips[i].duration;
    }
    const std::string info = InfoBlock();
    const std::string list =
        LBlurayBlock().Zeros(2).Add({static_cast<uint32_t>(clips.size()), 0}, 2).Add(items.Bytes()).WithLength();
    const auto listStart = static_cast<uint32_t>(kHeaderBytes + info.size());
    LBlurayBlock file;
    file.Add("MPLS0100").Add({listStart, listStart + static_cast<uint32_t>(list.size()), 0}, 4).Zeros(20);
    file.Add(info).Add(list).Add(LBlurayBlock().Add({markCount}, 2).Add(marks.Bytes()).WithLength());
    return WriteWholeFile(path, file.Bytes());
}
