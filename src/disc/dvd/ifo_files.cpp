// The IFO files, which players read first: VIDEO_TS.IFO describes the disc, and VTS_01_0.IFO and so on describe its
// titles.

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/program.h"
#include "corelib/text/format.h"
#include "disc/dvd/authoring.h"
#include "disc/dvd/ifo_tables.h"
#include "disc/image/sectors.h"

namespace {

// Positions of fields that all headers have.
constexpr size_t kHeaderEnd = 0x80, kMenuVideo = 0xC0, kMenuAttributes = 0x100;

// An IFO file. It has a header, which contains the sector of each table, followed by the tables. `field` is a position
// in the header.
class IfoFile {
public:
    explicit IfoFile(std::string_view name) {
        constexpr uint32_t kVersion = 0x0011;
        Put(0, name);
        Put(0x20, kVersion, 2);
        bytes_.resize(kDiscSector);
    }

    void Put(size_t field, std::string_view value) {
        if (bytes_.size() < field + value.size()) bytes_.resize(field + value.size());
        bytes_.replace(field, value.size(), value);
    }
    void Put(size_t field, size_t value, int size = 4) {
        std::string number;
        AppendBig(number, static_cast<uint32_t>(value), size);
        Put(field, number);
    }
    void AddTable(size_t field, std::string_view table) {  // ignores empty tables
        if (table.empty()) return;
        PadToSector(bytes_);
        Put(field, Sectors());
        bytes_ += table;
    }
    uint32_t Sectors() const { return static_cast<uint32_t>(ToSectors(bytes_.size())); }

    // Writes the file, and a backup that lies after the videos on the disc. Some players read only one of them.
    bool Write(const std::string& path, uint32_t videoSectors) {
        PadToSector(bytes_);
        Put(0x0C, 2 * Sectors() + videoSectors - 1);
        Put(0x1C, Sectors() - 1);
        return WriteWholeFile(path, bytes_) && WriteWholeFile(ChangeFileExtension(path, ".BUP"), bytes_);
    }

private:
    std::string bytes_;
};

// Adds the tables for the menus of the set. All kinds of IFO files have them.
void AddMenus(IfoFile& ifo, const LDvdVtsWriter& set, size_t cellField, size_t unitField) {
    const std::vector<LDvdCell> cells = GetMenuCells(set);
    if (cells.empty()) return;
    ifo.AddTable(cellField, MakeCellMap(cells));
    ifo.AddTable(unitField, MakeUnitMap(GetMenuUnits(set)));
}

// Creates the only program chain of a title. It has a program for each chapter.
std::string MakeTitleChain(const LDvdVtsWriter& set, const std::vector<LDvdCell>& cells) {
    const std::string isFirstOfTitle("\x81\0\0\0", 4);
    return MakeRecordTable({{isFirstOfTitle, MakeProgramChain(set, cells)}});
}

std::string MakeChapters(size_t count) {
    std::string chapters;
    // The numbers of the chain and the program.
    for (size_t i = 1; i <= count; ++i) AppendBig(chapters, static_cast<uint32_t>(1 << 16 | i), 4);
    return MakeRecordTable({{"", chapters}});
}

std::string MakeTitleList(const std::deque<LDvdVtsWriter>& titles, uint32_t sector) {
    constexpr uint32_t kHasCommands = 0x3C;
    std::string list;
    for (const LDvdVtsWriter& title : titles) {
        AppendBig(list, kHasCommands, 1);
        AppendBig(list, 1, 1);  // the number of angles
        AppendBig(list, static_cast<uint32_t>(GetTitleCells(title).size()), 2);
        AppendBig(list, 0, 2);  // no parental restrictions
        AppendBig(list, static_cast<uint32_t>(title.number), 1);
        AppendBig(list, 1, 1);  // the number of the title in its set
        AppendBig(list, sector, 4);
        sector += 2 * title.ifoSectors + GetMenuVobSectors(title) + GetTitleVobSectors(title);
    }
    return MakeTable(titles.size(), list);
}

std::string MakeAttributeList(const std::deque<LDvdVtsWriter>& titles) {
    constexpr size_t kBytes = 776;
    std::vector<LIfoRecord> records;
    for (const LDvdVtsWriter& title : titles) {
        std::string record;
        AppendBig(record, kBytes - 1, 4);
        AppendBig(record, 0, 4);
        record += MakeMenuAttributes(title);
        record.resize(0x108);
        record += MakeTitleAttributes(title);
        record.resize(kBytes);
        records.push_back({"", record});
    }
    return MakeRecordTable(records);
}

}  // namespace

bool LDvdVtsWriter::WriteIfo(const std::string& folder) {
    const std::vector<LDvdCell> cells = GetTitleCells(*this);
    const uint32_t menuSectors = GetMenuVobSectors(*this);
    IfoFile ifo("DVDVIDEO-VTS");
    ifo.Put(kHeaderEnd, kDiscSector - 1);
    ifo.Put(kMenuAttributes, MakeMenuAttributes(*this));
    ifo.Put(0x200, MakeTitleAttributes(*this));
    ifo.AddTable(0xC8, MakeChapters(cells.size()));
    ifo.AddTable(0xCC, MakeTitleChain(*this, cells));
    ifo.AddTable(0xD0, MakeMenuChains(*this));
    ifo.AddTable(0xD4, MakeTimeMap(units));
    AddMenus(ifo, *this, 0xD8, 0xDC);
    ifo.AddTable(0xE0, MakeCellMap(cells));
    ifo.AddTable(0xE4, MakeUnitMap(units));
    ifoSectors = ifo.Sectors();
    if (menuSectors) ifo.Put(kMenuVideo, ifoSectors);
    ifo.Put(0xC4, ifoSectors + menuSectors);
    return ifo.Write(JoinPath(folder, FormatString("VTS_%.2d_0.IFO", number)), menuSectors + GetTitleVobSectors(*this));
}

bool LDvdVmgWriter::WriteIfo(const std::string& folder) {
    constexpr size_t kFirstPlay = 0x400;
    const uint32_t menuSectors = GetMenuVobSectors(menus_);
    IfoFile ifo("DVDVIDEO-VMG");
    ifo.Put(0x26, 1, 2);  // volume 1 of 1, on side 1
    ifo.Put(0x28, 1, 2);
    ifo.Put(0x2A, 1, 1);
    ifo.Put(0x3E, titles_.size(), 2);
    ifo.Put(0x40, FormatString("%s %s", kProgramName, kProgramVersion));
    ifo.Put(kMenuAttributes, MakeMenuAttributes(menus_));
    const std::string firstPlay = MakeProgramChain(firstPlay_, {});
    ifo.Put(kHeaderEnd, kFirstPlay + firstPlay.size() - 1);
    ifo.Put(0x84, kFirstPlay);
    ifo.Put(kFirstPlay, firstPlay);

    // The list of titles is created twice, because the sectors in it depend on the length of this file.
    constexpr size_t kTitleList = 0xC4;
    ifo.AddTable(kTitleList, MakeTitleList(titles_, 0));
    ifo.AddTable(0xC8, MakeMenuChains(menus_));
    ifo.AddTable(0xD0, MakeAttributeList(titles_));
    AddMenus(ifo, menus_, 0xD8, 0xDC);
    menus_.ifoSectors = ifo.Sectors();
    if (menuSectors) ifo.Put(kMenuVideo, menus_.ifoSectors);
    ifo.Put(kDiscSector, MakeTitleList(titles_, 2 * menus_.ifoSectors + menuSectors));
    return ifo.Write(JoinPath(folder, "VIDEO_TS.IFO"), menuSectors);
}
