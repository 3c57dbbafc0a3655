/*
 * Looks up the name, family and file systems of a disc type in a constant table, with the number
 * of the type as the index.
 */
#include "disc/image/disc_types.h"

#include <cstddef>
#include <iterator>

namespace {

using enum LDiscFamily;

// The order must follow the values of LDiscType. The empty entries hold the places of 10, 14 and
// 18, which have no type, and of AnyData (24); without them, all later types would get wrong data.
constexpr LDiscTypeInfo kTypes[] = {
    {"Аудио CD", Cd},
    {"Видео DVD", Dvd, true, true, true},
    {"Видео Blu-ray", Bluray, false, false, true, 0x0250},
    {"ISO Joliet CD", Cd, true, true},
    {"ISO Joliet CD", Cd, true},
    {"UDF CD", Cd, false, false, true},
    {"Гибридный CD", Cd, true, true, true},
    {"ISO+Joliet DVD", Dvd, true, true},
    {"ISO DVD", Dvd, true},
    {"UDF DVD", Dvd, false, false, true},
    {},
    {"Гибридный DVD", Dvd, true, true, true},
    {"ISO HD DVD", HdDvd, true, true},
    {"UDF HD DVD", HdDvd, false, false, true},
    {},
    {"Гибридный HD DVD", HdDvd, true, true, true},
    {"ISO+Joliet Blu-ray", Bluray, true, true},
    {"UDF Blu-ray", Bluray, false, false, true, 0x0250},
    {},
    {"Гибридный Blu-ray", Bluray, true, true, true},
    {"ISO диск", Cd, true, true},
    {"UDF диск", Cd, false, false, true},
    {"Загрузочный UDF диск", Cd, true, true, true},
    {"Гибридный диск", Cd, true, true, true},
    {},
    {"MP3 CD", Cd, true, true, true},
    {"MP3 DVD", Dvd, true, true, true},
};
constexpr LDiscTypeInfo kUnknown;

}  // namespace

const LDiscTypeInfo& GetDiscTypeInfo(LDiscType type) {
    // A negative number becomes a huge index, so one comparison covers both ends.
    const auto index = static_cast<size_t>(type);
    return index < std::size(kTypes) ? kTypes[index] : kUnknown;
}
