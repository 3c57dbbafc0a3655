/*
 * Texts without an "enable" entry are read as the value of that field alone, and the other fields
 * get fixed values.
 */
#include "effects/records/old_film.h"

#include "corelib/text/param_map.h"

void MVEffectParamsOldFilm::ParseText(std::string_view text) {
    if (LParamMap(text).Has("enable")) return MVEffectParams::ParseText(text);
    GetField("enable").ParseText(text);
    for (const char* const key : {"shake", "flicker"}) GetField(key).constant = 1;
    for (const char* const key : {"spots", "lines", "monochrome"}) GetField(key).constant = 0;
}
