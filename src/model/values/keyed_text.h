// Converts keyed values to and from a line of text, as stored by project files, effects and clips:
//
//   value=0.500000&userdata=0&keys=1&position0=1000.000000&value0=2.000000&userdata0=1&prevcpposition0=...
#pragma once

#include <string>
#include <string_view>

#include "model/values/keyed.h"

// Replaces the text. Reuse one string for many values to save allocations.
template <class T>
void WriteText(const MVKeyedValue<T>& keyed, std::string& text);

// An empty text changes nothing. Otherwise all keys are replaced; what is missing or can't be read becomes 0.
template <class T>
void ParseText(std::string_view text, MVKeyedValue<T>& keyed);

// The same for texts with their formatting; the functions above store only the characters.
void WriteRichText(const MVKeyedValue<MVString>& keyed, std::string& text);
void ParseRichText(std::string_view text, MVKeyedValue<MVString>& keyed);

// Values that are stored as a nested text. An empty list in the text leaves the value unchanged.
void WriteGradientText(const MVGradient& gradient, std::string& text);
void ParseGradientText(std::string_view text, MVGradient& gradient);
void WriteVertexArrayText(const MVVertices& vertices, std::string& text);
void ParseVertexArrayText(std::string_view text, MVVertices& vertices);
