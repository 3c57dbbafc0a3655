// The text field in which users type numbers and names into the rows of the timeline. The Tab key goes on to the next
// number.
#pragma once

#include "editor/session.h"
#include "editor_dialogs/inline_value_edit.h"
#include "timeline/rows/row_layout.h"

class MVLayerPanel;

class MVRowField {
public:
    MVRowField(MVEditorSession& session, MVLayerPanel& panel) : session_(session), panel_(panel) {}

    // The field belongs to the window of the rows. The window creates it after attaching the rows, and calls Commit and
    // Cancel when it gets the two commands.
    void Create(int fieldId, int commitCommand, int cancelCommand);
    void Commit();
    void Cancel() { edit_.Cancel(); }
    bool IsEditing() const { return edit_.IsEditing(); }

    // Open the field.
    void TypeNumber(const MVTimelineLine& line, int index);  // `index` is 0 or 1, for the second number of the line
    void TypeName(size_t line);

private:
    void TypeNextNumber(bool backwards);

    MVEditorSession& session_;
    MVLayerPanel& panel_;
    MVInlineValueEdit edit_;
    MVTimelineLine line_;  // the line whose number or name is being edited
    int number_ = 0;       // index of that number, or kName
};
