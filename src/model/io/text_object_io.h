// The fields of text objects.
#pragma once

#include "model/io/parameter_io.h"
#include "model/text_object.h"

void WriteTextFields(MVModelWriter& writer, const MVObjectText& text);
bool ReadTextField(MVModelReader& reader, const LChunk& field, MVObjectText& text);  // false: it isn't one of them
