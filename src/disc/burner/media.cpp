/*
 * Matches kinds of discs with the types of compilations and the abilities of drives. The code
 * depends on the order of LMediaKind: its values serve as indexes into the names and as the limits
 * of ranges.
 */
#include "disc/burner/media.h"

#include <cstddef>
#include <iterator>

namespace {

// NarrowDiscType chooses by the first letter of a name, so a changed first letter changes its
// result. The order has to follow LMediaKind.
constexpr const char* kNames[] = {"CD-R",        "CD-RW",    "CD-ROM или записанный CD-R",
                                  "DVD-R",       "DVD-RW",   "DVD_R DL",
                                  "DVD+R",       "DVD+R DL", "DVD+RW",
                                  "DVD_RW DL",   "DVD-RAM",  "DVD-ROM",
                                  "HD-DVD-ROM",  "HD-DVD-R", "HD-DVD-RAM",
                                  "BD-ROM",      "BD-R",     "BD-RE",
                                  "Файл образа", "Нет диска"};

bool IsBetween(LMediaKind kind, LMediaKind first, LMediaKind last) { return kind >= first && kind <= last; }

}  // namespace

const char* MediaKindName(LMediaKind kind) {
    const auto index = static_cast<size_t>(kind);
    return index < std::size(kNames) ? kNames[index] : "";
}

bool MediaFitsDiscType(LMediaKind kind, LDiscType type) {
    using enum LDiscType;
    // These types aren't bound to a family, so any kind but None fits.
    if (type == AnyIso || type == AnyUdf || type == AnyHybrid) return kind != LMediaKind::None;
    switch (GetDiscTypeInfo(type).family) {
        case LDiscFamily::Dvd: return IsBetween(kind, LMediaKind::DvdR, LMediaKind::DvdPlusRwDualLayer);
        case LDiscFamily::HdDvd: return IsBetween(kind, LMediaKind::HdDvdR, LMediaKind::HdDvdRam);
        case LDiscFamily::Bluray: return IsBetween(kind, LMediaKind::BdR, LMediaKind::BdRe);
        default: return IsBetween(kind, LMediaKind::CdR, LMediaKind::CdRw);
    }
}

bool IsRewritableMedia(LMediaKind kind) {
    using enum LMediaKind;
    return kind == CdRw || kind == DvdRw || kind == DvdPlusRw || kind == DvdPlusRwDualLayer || kind == BdRe;
}

LDiscType NarrowDiscType(LDiscType type, LMediaKind kind) {
    const bool isUdf = type == LDiscType::AnyUdf || type == LDiscType::AnyBootableUdf;
    if (!isUdf && type != LDiscType::AnyIso && type != LDiscType::AnyData) return type;
    switch (MediaKindName(kind)[0]) {
        case 'B': return isUdf ? LDiscType::UdfBluray : LDiscType::JolietBluray;
        // There is no separate UDF choice for CDs: AnyUdf becomes JolietCd too.
        case 'C': return LDiscType::JolietCd;
        case 'D': return isUdf ? LDiscType::UdfDvd : LDiscType::JolietDvd;
        case 'H': return isUdf ? LDiscType::UdfHdDvd : LDiscType::JolietHdDvd;
        // Names that begin with another letter, for an image file or no disc, leave the type
        // general.
        default: return type;
    }
}

bool LDiscDriveCaps::CanWrite(LDiscFamily family) const {
    switch (family) {
        case LDiscFamily::Cd: return cd;
        case LDiscFamily::HdDvd: return hdDvd;
        case LDiscFamily::Bluray: return bluray;
        case LDiscFamily::Dvd: break;
    }
    // DVD has no single flag, so one writable format is enough.
    return dvdR || dvdRDualLayer || dvdRw || dvdPlusR || dvdPlusRDualLayer || dvdPlusRw || dvdPlusRwDualLayer || dvdRam;
}
