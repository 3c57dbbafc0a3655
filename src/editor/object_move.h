// Moves the selected objects of the active composition, all of them alike and always from where they were in the
// beginning. Children of a selected object come along by themselves, locked ones stay.
//
//   MVObjectMove move(session);
//   MVEdit edit(session, "Переместить объект");
//   move.To(edit, {0.1, 0});
#pragma once

#include "editor/edit.h"

class MVObjectMove {
public:
    explicit MVObjectMove(MVEditorSession& session);

    void To(MVEdit& edit, MVPoint offset) const;  // in composition units

private:
    struct Moved {
        MVSerial object;
        MVPoint position;  // in the beginning
    };
    MVEditorSession& session_;
    std::vector<Moved> moved_;
};
