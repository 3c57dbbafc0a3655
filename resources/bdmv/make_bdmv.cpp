// Writes the two files with which players begin a Blu-ray disc: an index of what to run, and the programs themselves.
// There is one program. It plays the disc's first playlist, as soon as the disc is in the player.
#include <cstdio>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "media/bluray_format.h"

namespace {

constexpr uint32_t kHeaderBytes = 40;

std::string MakePrograms() {
    constexpr uint32_t kMayResume = 0x8000, kPlayPlaylist = 0x22'80'00'00;  // its operands: the playlist, nothing
    LBlurayBlock programs;
    programs.Add({0}, 4).Add({1}, 2).Add({kMayResume, 1}, 2).Add({kPlayPlaylist, 0, 0}, 4);
    return LBlurayBlock().Add("MOBJ0200").Zeros(kHeaderBytes - 8).Bytes() + programs.WithLength();
}

std::string MakeIndex() {
    constexpr uint32_t kProgram = 1u << 30, kOfMenu = 1 << 14, kNone = 0xFFFF;
    const std::string info = LBlurayBlock().Zeros(34).WithLength();
    LBlurayBlock index;
    index.Add({kProgram}, 4).Add({0, 0}, 2).Add({0}, 4);              // at the start: the first program
    index.Add({kProgram}, 4).Add({kOfMenu, kNone}, 2).Add({0}, 4);    // no menu
    index.Add({1}, 2).Add({kProgram}, 4).Add({0, 0}, 2).Add({0}, 4);  // one title: the first program, too
    const auto start = static_cast<uint32_t>(kHeaderBytes + info.size());
    return LBlurayBlock().Add("INDX0200").Add({start, 0}, 4).Zeros(24).Bytes() + info + index.WithLength();
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) return 2;
    const bool isDone = WriteWholeFile(JoinPath(arguments[1], "index.bdmv"), MakeIndex()) &&
                        WriteWholeFile(JoinPath(arguments[1], "MovieObject.bdmv"), MakePrograms());
    if (!isDone) perror(arguments[1]);
    return isDone ? 0 : 1;
}
