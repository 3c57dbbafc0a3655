/*
 * Writes the speakers and sources as numbered entries after the count of each list, and reads them
 * back by the same names. The fields of the base class are neither written nor read here.
 */
#include "effects/records/surround.h"

#include "corelib/text/format.h"
#include "corelib/text/param_map.h"

void MVEffectParamsSurround::WriteText(std::string& text) const {
    text.clear();
    if (!speakers.empty()) text = FormatString("nSpeaks=%d", speakers.size());
    for (size_t i = 0; i < speakers.size(); ++i) {
        const LSpeaker& speaker = speakers[i];
        // Written only if set, since ParseText takes a missing entry as false.
        if (speaker.isLowFrequency) AppendFormat(text, "&bLFEChannel%d=1", i);
        AppendFormat(text, "&dWeight%d=%f&posx%d=%f&posy%d=%f", i, speaker.weight, i, speaker.x, i, speaker.y);
    }
    if (!sources.empty()) AppendFormat(text, "&nSource=%d", sources.size());
    for (size_t i = 0; i < sources.size(); ++i) {
        const Source& source = sources[i];
        if (source.isHeard) AppendFormat(text, "&bSelected%d=1", i);
        // File names are escaped, because they may contain the characters that separate entries.
        AppendFormat(text, "&iChannelAssign%d=%d&szFileName%d=%U", i, source.speaker, i, source.fileName);
        AppendFormat(text, "&dSourceX%d=%f&dSourceY%d=%f", i, source.x, i, source.y);
    }
}

void MVEffectParamsSurround::ParseText(std::string_view text) {
    const LParamMap map(text);
    const auto number = [&](const char* key, int i, double usual) {
        return map.GetNumber(FormatString(key, i), usual);
    };
    // A count of 0 is treated like a missing one, so a text can replace a list but not empty it.
    if (const int count = map.GetCount("nSpeaks")) {
        speakers.clear();
        for (int i = 0; i < count; ++i) {
            // A speaker without entries of its own gets position 1, 1 and full weight, not
            // silence.
            speakers.push_back({number("posx%d", i, 1), number("posy%d", i, 1), number("dWeight%d", i, 1),
                                map.GetInt(FormatString("bLFEChannel%d", i)) == 1});
        }
    }
    if (const int count = map.GetCount("nSource")) {
        sources.clear();
        for (int i = 0; i < count; ++i) {
            Source& source = sources.emplace_back();
            source.x = number("dSourceX%d", i, 0);
            source.y = number("dSourceY%d", i, 0);
            // A missing entry stays distinguishable from an assignment to 0.
            source.speaker = map.GetInt(FormatString("iChannelAssign%d", i), -1);
            source.isHeard = map.GetInt(FormatString("bSelected%d", i)) == 1;
            source.fileName = map.GetString(FormatString("szFileName%d", i));
        }
    }
}
