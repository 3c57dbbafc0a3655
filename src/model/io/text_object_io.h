// What a text object adds to the record that all objects have.
#pragma once

#include "model/io/parameter_io.h"
#include "model/text_object.h"

void WriteTextFields(MVModelWriter& writer, const MVObjectText& text);
bool ReadTextField(MVModelReader& reader, const LChunk& field, MVObjectText& text);  // false: not one of these
