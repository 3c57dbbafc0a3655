#include "disc/dvd/encode.h"

#include "corelib/files/file.h"

LResult EncodeTitleSet(LTaskContext&, LDvdVtsWriter&, const std::string&, const std::string&) {
    return LResult::Failed;
}

uint64_t GetTitleVobSize(const std::string& folder, int number) {
    uint64_t bytes = 0;
    for (int i = 1; i <= kMostVobFiles; ++i) {
        LFile file;
        if (!file.Open(LVobFiles{folder, number}.GetPath(i), LFile::Read)) break;
        bytes += file.Size();
    }
    return bytes;
}

uint64_t GetMenuVobSize(const std::string& folder, int number) {
    LFile file;
    return file.Open(LVobFiles{folder, number, true}.GetPath(0), LFile::Read) ? file.Size() : 0;
}
