// The times in the bar below the canvas. Some users see the current one, which a click asks for in a dialog. The others
// see the duration and the frame rate, too, and type into all three.
#pragma once

#include <functional>
#include <memory>

#include "editor/typed_duration.h"
#include "gui/windows/window.h"

class MVTimeFields {
public:
    MVTimeFields(LWindow& bar, MVEditorSession& session);

    std::function<void()> onTyped;  // Return was pressed in one

    void Create();
    void Update();  // to the composition, but for what is being typed
    void Enable(bool enable);
    void Layout(platform::Rect bar, double left, double right);  // between these, in the middle of the bar if they can
    bool OnCommand(int id);                                      // false: it isn't theirs

private:
    void ShowTime(int field, int64_t time);
    void Type(int field);  // applies the text of the field after each letter
    void TypeTime(int field);
    void TypeFrameRate();
    void EndTyping();

    LWindow& bar_;
    MVEditorSession& session_;
    const bool areTyped_;
    int typed_ = 0;  // the field that is being typed into; 0: none
    struct {
        std::string text;
        int64_t time = 0;
    } before_;                                   // typing began
    std::unique_ptr<MVTypedDuration> duration_;  // while it is being typed
    LConnection projectReplaced_;
};
