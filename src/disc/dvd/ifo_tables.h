// The tables that IFO files are made of. They tell players what is on a DVD and where; their numbers are big-endian,
// and sectors count from the start of the VOB that a table is about.
#pragma once

#include <string>
#include <vector>

#include "disc/dvd/title_set.h"

// A piece of a video, from one chapter mark to the next.
struct LDvdCell {
    int64_t duration = 0;                        // milliseconds
    uint32_t first = 0, lastUnit = 0, last = 0;  // sectors: its first one, that of its last unit, its last one
};
std::vector<LDvdCell> GetTitleCells(const LDvdVtsWriter& set);  // as many as the title has chapters
std::vector<LDvdCell> GetMenuCells(const LDvdVtsWriter& set);   // one for each menu that has been encoded
LVobuTable GetMenuUnits(const LDvdVtsWriter& set);              // of all menus
uint32_t GetTitleVobSectors(const LDvdVtsWriter& set);
uint32_t GetMenuVobSectors(const LDvdVtsWriter& set);

// A table of records: how many there are, the table's last byte, where each one begins, the records.
struct LIfoRecord {
    std::string pointer;  // what stands before its place; as long for all records
    std::string bytes;
};
std::string MakeRecordTable(const std::vector<LIfoRecord>& records);
std::string MakeTable(size_t count, const std::string& entries);  // the same with entries of one size

// What is played: commands, cells, commands. `firstCell` is the number that the first cell has in its VOB.
std::string MakeProgramChain(const LDvdPgcBase& video, const std::vector<LDvdCell>& cells, size_t firstCell = 1,
                             uint8_t stillTime = 0);
std::string MakeMenuChains(const LDvdVtsWriter& set);  // by language; "" when there are none

std::string MakeCellMap(const std::vector<LDvdCell>& cells);
std::string MakeUnitMap(const LVobuTable& units);
std::string MakeTimeMap(const LVobuTable& units);  // where each second begins

// Which streams of video, sound and subtitles there are. Without encoded menus all is zero.
std::string MakeTitleAttributes(const LDvdVtsWriter& set);
std::string MakeMenuAttributes(const LDvdVtsWriter& set);
