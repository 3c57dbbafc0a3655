#include "media/vobu_table.h"

#include "corelib/files/path.h"
#include "corelib/text/format.h"

std::string LVobFiles::GetPath(int file) const {
    if (title == 0) return JoinPath(folder, "VIDEO_TS.VOB");
    return JoinPath(folder, FormatString("VTS_%.2d_%.1d.VOB", title, isMenu ? 0 : file));
}
