// A step of undo, as long as it lasts: a command, a drag from press to release, a burst of typing.
//
//   MVEdit edit(session, "Повернуть объект");
//   for (MVObject* object : session.GetSelectedObjects()) Turn(edit.Change(*object), degrees);
//
// Ask it for whatever you are about to change. The first time it records the state before; without a change there is no
// step. The panes hear of the changes when it ends, or at each Step of a drag.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "editor/session.h"

class MVEdit {
public:
    // Edits with the same key that follow each other without a pause of a second are one step.
    MVEdit(MVEditorSession& session, std::string name, std::string mergeKey = {});
    ~MVEdit() { End(); }
    MVEdit(const MVEdit&) = delete;
    MVEdit& operator=(const MVEdit&) = delete;

    template <class Object>
    Object& Change(Object& object) {
        Record({MVChange::Object, object.Serial()});
        return object;
    }
    MVSourceComposition& ChangeComposition(MVChange::Kind kind = MVChange::Structure);  // the active composition
    MVProject& ChangeProject();                                                         // its list of compositions

    void Step();  // shows what has changed so far
    void End();   // what is changed afterwards is shown by another End

    bool HasChanged() const { return hasChanged_; }

private:
    void Record(const MVChange& change);
    void Show(bool isStep);

    MVEditorSession& session_;
    const std::string name_, mergeKey_;
    bool hasChanged_ = false;
    int step_ = 0;  // of the session, when this edit was recorded; another edit or undo may have come since
    std::optional<MVChange::Kind> news_;   // the furthest change that the panes haven't heard of
    std::vector<MVSerial> changed_;        // with these objects
    std::optional<MVChange::Kind> steps_;  // the furthest one that they have heard of as a step
    LConnection projectReplaced_;
};
