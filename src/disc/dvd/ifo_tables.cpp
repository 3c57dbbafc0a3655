/*
 * Turns the results of encoding (sectors and time stamps of units, VOB sizes, commands) into the
 * byte strings of the IFO tables. Units are first grouped into cells, and these go to the program
 * chains and the cell map. Tables nest from the inside out: an inner table is finished before the
 * outer one puts it behind its pointers, so positions come from string lengths and nothing is
 * patched later. The functions share no state, but the units must be filled before, since both
 * times and sectors are read from them.
 */
#include "disc/dvd/ifo_tables.h"

#include <algorithm>

#include "corelib/files/bytes.h"
#include "corelib/os/program.h"
#include "corelib/text/strings.h"
#include "disc/image/compilation.h"
#include "imaging/convert/yuv.h"

namespace {

// The header that MakeTable writes: 2 bytes for the count, 2 zero bytes and 4 for the position of
// the last byte. The command table needs the same 8 bytes, for three counts and an end position of
// 2 bytes each.
constexpr size_t kTableHeader = 8;
// All menus of a set are in one VOB, and the title is in another one; both have this number.
constexpr uint32_t kVob = 1;
// As the still time of a cell, this value holds the picture until the viewer chooses something.
constexpr uint8_t kForever = 255;
constexpr int kTicksPerMs = 90, kTicksPerSecond = 90'000;

uint32_t ToVobSectors(uint64_t bytes) { return static_cast<uint32_t>(ToSectors(bytes)); }

// The value passes through 32 bits, so anything above that is lost.
std::string Number(uint64_t value, int bytes) {
    std::string number;
    AppendBig(number, static_cast<uint32_t>(value), bytes);
    return number;
}

// The clock of a VOB doesn't start at 0, but players count from the first frame.
int64_t GetMilliseconds(const LVobuTable& units, int64_t time) { return (time - units.front().start) / kTicksPerMs; }

// Program chains

std::string MakeColor(LGuiColor color) {  // returns the bytes 0, Y, Cr and Cb
    const auto [r, g, b] = color;
    std::string bytes(1, '\0');
    for (const uint8_t channel : {kBt601.Luma(r, g, b), kBt601.Cr(r, g, b), kBt601.Cb(r, g, b)})
        bytes += static_cast<char>(channel);
    return bytes;
}

// Without commands the result is empty, not a header with zeros, because MakeProgramChain takes an
// empty string as the sign to store position 0. Both loops must go through the lists in the same
// order, since the counts alone tell a player where one list ends and the next one starts.
std::string MakeCommandTable(const LDvdCommands& commands) {
    std::string table;
    size_t count = 0;
    for (const auto* const list : {&commands.before, &commands.after, &commands.cell}) {
        AppendBig(table, static_cast<uint32_t>(list->size()), 2);
        count += list->size();
    }
    if (!count) return {};
    // Stores the position of the last byte, counted from 0, hence the -1. Two commands of 8 bytes
    // give 8 + 16 - 1 = 23.
    AppendBig(table, static_cast<uint32_t>(kTableHeader + count * sizeof(LDvdCommand::bytes) - 1), 2);
    for (const auto* const list : {&commands.before, &commands.after, &commands.cell})
        for (const LDvdCommand& command : *list) table.append(command.bytes.begin(), command.bytes.end());
    return table;
}

std::string MakePrograms(size_t count) {  // creates one program for each cell
    std::string map;
    for (size_t i = 1; i <= count; ++i) AppendBig(map, static_cast<uint32_t>(i), 1);
    // Pads the map with a zero to an even length, so that the next table starts at an even
    // position: three cells give 1, 2, 3, 0.
    map.resize((count + 1) / 2 * 2);
    return map;
}

std::string MakeCellPlayback(const std::vector<LDvdCell>& cells, double frameRate, uint8_t stillTime) {
    constexpr uint32_t kNewClock = 2, kSeamless = 8;
    std::string table;
    for (const LDvdCell& cell : cells) {
        // Comparing addresses finds the first cell, so the loop variable must stay a reference.
        // Only that cell starts with a new clock; the others continue the one before.
        AppendBig(table, &cell == &cells.front() ? kNewClock : kSeamless, 1);
        AppendBig(table, 0, 1);
        AppendBig(table, stillTime, 1);
        AppendBig(table, 0, 1);  // without a cell command
        AppendBig(table, MakeDvdTimeCode(cell.duration, frameRate), 4);
        // The zero stands where interleaved video would have the end of its first block. With
        // these four numbers, each cell takes 24 bytes.
        for (const uint32_t sector : {cell.first, 0U, cell.lastUnit, cell.last}) AppendBig(table, sector, 4);
    }
    return table;
}

// Pairs the VOB number with the number of each cell in it. Two cells from number 3 on give 1, 3,
// 1, 4.
std::string MakeCellPositions(size_t count, size_t firstCell) {
    std::string table;
    for (size_t i = 0; i < count; ++i) table += Number(kVob, 2) + Number(firstCell + i, 2);
    return table;
}

// Menus

const std::vector<LSubtitleTrack>& GetSubtitles(const LDvdPgcBase& video) {
    // A menu drawn by RenderMenu has its button image in the first clip, not in the video's own
    // list, so the clip is the fallback. IsInUse is asked before clips[0] is touched.
    return video.subtitles.empty() && video.IsInUse() ? video.clips[0].subtitles : video.subtitles;
}

// The language becomes part of a record pointer in MakeMenuChains, where all pointers need the
// same length. So a code that doesn't have two letters is replaced by that of the system.
std::string GetLanguage(const LDvdMenuPgc& menu) {
    const std::vector<LSubtitleTrack>& tracks = GetSubtitles(menu);
    return tracks.empty() || tracks[0].language.size() != 2 ? GetLocaleLanguageCode() : tracks[0].language;
}

std::vector<std::string> GetMenuLanguages(const LDvdVtsWriter& set) {
    std::vector<std::string> languages;
    for (const LDvdMenuPgc& menu : set.menus) {
        const std::string language = GetLanguage(menu);
        if (std::ranges::none_of(languages, [&](const auto& other) { return EqualNoCase(other, language); }))
            languages.push_back(language);
    }
    // Chains are written inside a language group, so a set that has only chains still needs one
    // group to hold them.
    if (languages.empty() && !set.chains.empty()) languages.push_back(GetLocaleLanguageCode());
    return languages;
}

// Needs at least one unit. The end follows from the size of the menu: one that starts at sector 10
// and takes 40 sectors ends at 49.
LDvdCell GetMenuCell(const LDvdMenuPgc& menu) {
    const LVobUnit &first = menu.units.front(), &last = menu.units.back();
    return {.duration = GetMilliseconds(menu.units, last.end),
            .first = first.sector,
            .lastUnit = last.sector,
            .last = first.sector + ToVobSectors(menu.vobBytes) - 1};
}

// Chains without an image are added for each language, because titles and buttons refer to them by number.
std::string MakeMenusOfLanguage(const LDvdVtsWriter& set, const std::string& language) {
    constexpr uint32_t kTitleMenu = 0x82, kRootMenu = 0x83;
    std::vector<LIfoRecord> records;
    const auto add = [&](const std::string& chain) {
        // Only the first chain of the group is marked as an entry point: the title menu for set 0,
        // the root menu for other sets. The rest get 0 and are left for commands to reach.
        const uint32_t entry = !records.empty() ? 0 : set.number == 0 ? kTitleMenu : kRootMenu;
        records.push_back({Number(entry, 1) + std::string(3, '\0'), chain});
    };
    size_t cell = 1;  // the cells of all menus are in the same VOB
    for (const LDvdMenuPgc& menu : set.menus) {
        std::vector<LDvdCell> own;
        if (!menu.units.empty()) own.push_back(GetMenuCell(menu));
        if (EqualNoCase(GetLanguage(menu), language)) add(MakeProgramChain(menu, own, cell, kForever));
        // Cells of other languages are counted too, because they take up numbers in the shared
        // VOB. With menus in "en", "de" and "en", the third is the second chain of its group but
        // plays cell 3.
        cell += own.size();
    }
    for (const LDvdMenuPgc& chain : set.chains) add(MakeProgramChain(chain, {}));
    return MakeRecordTable(records);
}

// Attributes

// Returns two bytes that describe the format of the video.
uint32_t BuildDvdVideoAttributes(const LMediaVideoFormat& format) {
    constexpr uint32_t kMpeg2 = 0x4000, kPal = 0x1000, kWideScreen = 0x0C00, kAsItIs = 0x0300;
    const LRational pixel = format.HasSquarePixels() ? LRational{1, 1} : format.GetPixelAspect();
    const double aspect = pixel.ToDouble() * format.GetWidth() / std::max(format.GetHeight(), 1);
    constexpr double kBetween = 1.5;  // separates the aspect ratios 4:3 and 16:9
    // A picture of 720 x 480 with a pixel aspect of 32:27 has the ratio 1.78 and gives 0x4C00; 640
    // x 480 with square pixels has 1.33 and gives 0x4300.
    return kMpeg2 | (format.GetHeight() == 576 ? kPal : 0) | (aspect > kBetween ? kWideScreen : kAsItIs);
}

std::string MakeAttributes(const LDvdPgcBase& video, size_t mostSubtitles) {
    constexpr uint32_t kStereoAt48kHz = 0x00C1;  // AC-3
    constexpr size_t kSubtitles = 84;
    std::string attributes =
        Number(BuildDvdVideoAttributes(video.format), 2) + Number(1, 2) + Number(kStereoAt48kHz, 2);
    // The zeros after the first 6 bytes put the number of subtitles at the fixed position 84.
    attributes.resize(kSubtitles);
    return attributes + Number(std::min(GetSubtitles(video).size(), mostSubtitles), 2);  // no language is stored
}

}  // namespace

// Cells

std::vector<LDvdCell> GetTitleCells(const LDvdVtsWriter& set) {
    const LVobuTable& units = set.units;
    std::vector<LDvdCell> cells;
    for (size_t i = 0; i < units.size(); ++i) {
        // A new cell starts wherever the cell number changes between neighbouring units; the units
        // that follow only move its end.
        if (i == 0 || units[i].cell != units[i - 1].cell) cells.push_back({.first = units[i].sector});
        LDvdCell& cell = cells.back();
        const bool isLast = i + 1 == units.size();
        cell.lastUnit = units[i].sector;
        // A cell ends just before the next unit. The last unit has no successor, so the size of
        // the VOB gives its end.
        cell.last = (isLast ? ToVobSectors(set.vobBytes) : units[i + 1].sector) - 1;
        // Both times are rounded from the start of the title before they are subtracted, so
        // rounding errors don't add up. Starts at 0, 45045 and 90090 ticks become 0, 500 and 1001
        // ms, and the durations 500 and 501.
        cell.duration +=
            GetMilliseconds(units, isLast ? units[i].end : units[i + 1].start) - GetMilliseconds(units, units[i].start);
    }
    return cells;
}

std::vector<LDvdCell> GetMenuCells(const LDvdVtsWriter& set) {
    std::vector<LDvdCell> cells;
    // Skips menus without units just as MakeMenusOfLanguage does, so the numbers in the cell map
    // match those in the chains.
    for (const LDvdMenuPgc& menu : set.menus)
        if (!menu.units.empty()) cells.push_back(GetMenuCell(menu));
    return cells;
}

LVobuTable GetMenuUnits(const LDvdVtsWriter& set) {
    LVobuTable units;
    for (const LDvdMenuPgc& menu : set.menus) units.insert(units.end(), menu.units.begin(), menu.units.end());
    return units;
}

uint32_t GetTitleVobSectors(const LDvdVtsWriter& set) { return ToVobSectors(set.vobBytes); }

uint32_t GetMenuVobSectors(const LDvdVtsWriter& set) {
    uint32_t sectors = 0;
    // Converts each menu separately, as GetMenuCell does, rather than the sum of all bytes.
    for (const LDvdMenuPgc& menu : set.menus) sectors += ToVobSectors(menu.vobBytes);
    return sectors;
}

// Tables

std::string MakeTable(size_t count, const std::string& entries) {
    return Number(count, 2) + Number(0, 2) + Number(kTableHeader + entries.size() - 1, 4) + entries;
}

std::string MakeRecordTable(const std::vector<LIfoRecord>& records) {
    std::string pointers, bytes;
    // Positions count from the start of the table and must skip all pointers. Two records with 4
    // bytes before the position give 8 + 2 * (4 + 4) = 24; if the first has 10 bytes, the second
    // is at 34.
    const size_t start = kTableHeader + (records.empty() ? 0 : records.size() * (records[0].pointer.size() + 4));
    for (const LIfoRecord& record : records) {
        pointers += record.pointer + Number(start + bytes.size(), 4);
        bytes += record.bytes;
    }
    return MakeTable(records.size(), pointers + bytes);
}

std::string MakeProgramChain(const LDvdPgcBase& video, const std::vector<LDvdCell>& cells, size_t firstCell,
                             uint8_t stillTime) {
    constexpr size_t kHeader = 236, kMostSubtitles = 32;
    constexpr uint32_t kIsThere = 0x80;
    const size_t count = cells.size();
    int64_t duration = 0;
    for (const LDvdCell& cell : cells) duration += cell.duration;

    // The count appears twice, for programs and for cells, because MakePrograms gives each cell
    // its own program.
    std::string chain = Number(0, 2) + Number(count, 1) + Number(count, 1);
    AppendBig(chain, MakeDvdTimeCode(duration, video.format.frameRate), 4);
    AppendBig(chain, 0, 4);  // all user operations are allowed
    AppendBig(chain, count && video.hasAudio ? kIsThere << 8 : 0, 2);
    // Leaves the other sound streams empty: 12 bytes come before the list, and 8 entries of 2
    // bytes end at 28.
    chain.resize(0x1C);
    const size_t subtitles = count ? std::min(GetSubtitles(video).size(), kMostSubtitles) : 0;
    for (uint32_t i = 0; i < subtitles; ++i) {  // the same stream is used for all aspect ratios of the screen
        AppendBig(chain, kIsThere | i, 1);
        for (int shape = 0; shape < 3; ++shape) AppendBig(chain, i, 1);
    }
    // The full list of 32 subtitle entries would end at 28 + 32 * 4 = 156; 8 more zero bytes lead
    // to the palette.
    chain.resize(0xA4);  // no links to other chains
    for (const LGuiColor color : video.palette) chain += count ? MakeColor(color) : Number(0, 4);

    std::string tables = MakeCommandTable(video.commands);
    AppendBig(chain, tables.empty() ? 0 : kHeader, 2);
    // Each position is the header plus the tables before it, so the order here must be that of the
    // fields. With three cells and no commands, the tables are at 236, 240 and 312. Without cells
    // the tables are empty and their positions 0.
    for (const std::string& table : {MakePrograms(count), MakeCellPlayback(cells, video.format.frameRate, stillTime),
                                     MakeCellPositions(count, firstCell)}) {
        AppendBig(chain, count ? static_cast<uint32_t>(kHeader + tables.size()) : 0, 2);
        tables += table;
    }
    return chain + tables;
}

std::string MakeMenuChains(const LDvdVtsWriter& set) {
    constexpr uint32_t kHasMenu = 0x80;
    std::vector<LIfoRecord> records;
    for (const std::string& language : GetMenuLanguages(set))
        records.push_back({language + Number(0, 1) + Number(kHasMenu, 1), MakeMenusOfLanguage(set, language)});
    return records.empty() ? std::string() : MakeRecordTable(records);
}

std::string MakeCellMap(const std::vector<LDvdCell>& cells) {
    std::string entries;
    for (size_t i = 0; i < cells.size(); ++i) {
        entries += Number(kVob, 2) + Number(i + 1, 1) + Number(0, 1);
        entries += Number(cells[i].first, 4) + Number(cells[i].last, 4);
    }
    // The count is that of the VOBs, not of the cells.
    return MakeTable(1, entries);
}

std::string MakeUnitMap(const LVobuTable& units) {
    // The position of the last byte includes these 4 bytes: 100 units give 403.
    std::string map = Number(4 + units.size() * 4 - 1, 4);
    for (const LVobUnit& unit : units) AppendBig(map, unit.sector, 4);
    return map;
}

std::string MakeTimeMap(const LVobuTable& units) {
    constexpr uint32_t kBreak = 0x8000'0000;  // marks a gap in the time stamps, and the end of the title
    std::string entries;
    uint32_t second = 1;
    for (size_t i = 1; i < units.size(); ++i) {
        // Waits for the first unit that starts at or after the next full second. The start of the
        // title needs no entry, so the loop skips unit 0.
        if (units[i].start - units[0].start < int64_t{second} * kTicksPerSecond) continue;
        const bool isBreak = i + 1 == units.size() || (i > 1 && units[i - 1].start != units[i - 2].end);
        AppendBig(entries, units[i].sector | (isBreak ? kBreak : 0), 4);
        ++second;
    }
    constexpr uint32_t kUnit = 1;  // in seconds
    // Each entry has advanced `second` by one from 1, so one less is the number of entries. The
    // single record has no bytes before its position and therefore starts at 12.
    return MakeRecordTable({{"", Number(kUnit, 1) + Number(0, 1) + Number(second - 1, 2) + entries}});
}

std::string MakeTitleAttributes(const LDvdVtsWriter& set) { return MakeAttributes(set, 32); }

std::string MakeMenuAttributes(const LDvdVtsWriter& set) {
    // The first encoded menu stands for all menus of the set, and at most one subtitle stream is
    // declared, the one with the buttons.
    const auto menu = std::ranges::find_if(set.menus, [](const LDvdMenuPgc& other) { return !other.units.empty(); });
    return menu == set.menus.end() ? std::string() : MakeAttributes(*menu, 1);
}
