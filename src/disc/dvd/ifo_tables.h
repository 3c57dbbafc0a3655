// Creates the tables of IFO files. They tell players what a DVD contains, and in which sectors. Numbers are big-endian.
// Sectors count from the start of the VOB that a table describes.
#pragma once

#include <string>
#include <vector>

#include "disc/dvd/title_set.h"

// A part of a video, from one chapter mark to the next.
struct LDvdCell {
    int64_t duration = 0;  // in milliseconds
    // Sectors: the first one, the first one of the last unit, and the last one.
    uint32_t first = 0, lastUnit = 0, last = 0;
};
std::vector<LDvdCell> GetTitleCells(const LDvdVtsWriter& set);  // one for each chapter of the title
std::vector<LDvdCell> GetMenuCells(const LDvdVtsWriter& set);   // one for each encoded menu
LVobuTable GetMenuUnits(const LDvdVtsWriter& set);              // the units of all menus
uint32_t GetTitleVobSectors(const LDvdVtsWriter& set);
uint32_t GetMenuVobSectors(const LDvdVtsWriter& set);

// A table of records. It contains their number, the position of the table's last byte, the position of each record, and
// the records.
struct LIfoRecord {
    std::string pointer;  // the bytes before the position of the record; all records need the same number
    std::string bytes;
};
std::string MakeRecordTable(const std::vector<LIfoRecord>& records);
std::string MakeTable(size_t count, const std::string& entries);  // a similar table, with entries of equal size

// Creates a program chain, which contains the cells to play and the commands before and after them. `firstCell` is the
// number of the first cell in the VOB.
std::string MakeProgramChain(const LDvdPgcBase& video, const std::vector<LDvdCell>& cells, size_t firstCell = 1,
                             uint8_t stillTime = 0);
std::string MakeMenuChains(const LDvdVtsWriter& set);  // grouped by language; "" if there are no menus

std::string MakeCellMap(const std::vector<LDvdCell>& cells);
std::string MakeUnitMap(const LVobuTable& units);
std::string MakeTimeMap(const LVobuTable& units);  // contains the position of each second

// These describe the video, sound and subtitle streams. Without encoded menus, the attributes of menus are empty.
std::string MakeTitleAttributes(const LDvdVtsWriter& set);
std::string MakeMenuAttributes(const LDvdVtsWriter& set);
