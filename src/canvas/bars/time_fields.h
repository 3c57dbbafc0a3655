// The times in the bar below the canvas. One variant shows only the current time, and a click opens a dialog for it.
// The other variant also shows the duration and the frame rate, and all three are input fields.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "editor/typed_duration.h"
#include "gui/windows/window.h"

class MVTimeFields {
public:
    MVTimeFields(LWindow& bar, MVEditorSession& session);

    std::function<void()> onTyped;  // called after Return in one of the fields

    void Create();
    void Update();  // shows the current values, except in the field that is being edited
    void Enable(bool enable);
    // Centred in the bar if there is room, but always between `left` and `right`.
    void Layout(platform::Rect bar, double left, double right);
    bool OnCommand(int id);  // false for commands of other controls
    void EndTyping();        // restores the value from before after Escape, or if the text is refused

private:
    void ShowTime(int field, int64_t time);
    void Type(int field);  // applies the text of the field after each change
    void TypeTime(int field);
    void TypeFrameRate();
    bool CheckTime(int field, double frameRate);
    bool CheckFrameRate();

    LWindow& bar_;
    MVEditorSession& session_;
    const bool areTyped_;
    int typed_ = 0;  // id of the field that is being edited, or 0
    struct {
        MVSerial composition = 0;
        std::string text;
        int64_t time = 0;
        double frameRate = 0;
    } before_;                                   // the values when editing began
    std::unique_ptr<MVTypedDuration> duration_;  // exists while the duration is being edited
    std::optional<MVEdit> frameRate_;            // exists while the frame rate is being edited
    LConnection projectReplaced_;
};
