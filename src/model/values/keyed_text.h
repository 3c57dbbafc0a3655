// Keyed values as one line of text, the form in which project files, effects and clips store them:
//
//   value=0.500000&userdata=0&keys=1&position0=1000.000000&value0=2.000000&userdata0=1&prevcpposition0=...
#pragma once

#include <string>
#include <string_view>

#include "model/values/keyed.h"

// Replaces the text; one string for many values saves its memory.
template <class T>
void WriteText(const MVKeyedValue<T>& keyed, std::string& text);

// An empty text changes nothing. Otherwise all keys are replaced; what is missing or can't be read becomes 0.
template <class T>
void ParseText(std::string_view text, MVKeyedValue<T>& keyed);

// The same for formatted texts: as they were formatted, where the above has their characters alone.
void WriteRichText(const MVKeyedValue<MVString>& keyed, std::string& text);
void ParseRichText(std::string_view text, MVKeyedValue<MVString>& keyed);

// Values that are texts of their own inside the above. An empty list in the text leaves the value as it is.
void WriteGradientText(const MVGradient& gradient, std::string& text);
void ParseGradientText(std::string_view text, MVGradient& gradient);
void WriteVertexArrayText(const MVVertices& vertices, std::string& text);
void ParseVertexArrayText(std::string_view text, MVVertices& vertices);
