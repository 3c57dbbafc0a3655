// A window's controls, by id. Dialogs keep no pointers to their controls: each is a view inside the window's content
// whose tag is its id, and every operation finds it there. When there is no such control, or it is of another kind,
// setters do nothing and getters give 0 or an empty text.
//
// This is a part of LWindow, so dialogs call these as their own. What belongs to a kind of control (its creator, its
// texts, its values) is declared here and defined in controls/, beside that control, with AddControl and FindControl:
//
//   void LWindowControls::SetStaticText(int id, const std::string& text) {
//       if (auto* label = FindControl<LStaticText>(id)) label->setText(text);
//   }
#pragma once

#include <string>

#include "gui/window_view.h"
#include "platform/view.h"

class LWindowControls {
public:
    platform::View* FindControl(int id) const;
    template <class Kind>
    Kind* FindControl(int id) const {
        return dynamic_cast<Kind*>(FindControl(id));
    }

    void ShowControl(int id, bool show);
    void EnableControl(int id, bool enable);

    // The rectangle is the one that the eye sees: controls that draw inside their frame get a wider frame.
    void SetControlRect(int id, platform::Rect rect);
    platform::Rect GetControlRect(int id) const;
    double GetButtonWidth(int id) const;  // as wide as its title wants; 0 for other controls

    void AddControl(int id, platform::Ref<platform::View> control);  // on top of the others

protected:
    LWindowControls() = default;
    ~LWindowControls() = default;

    platform::Ref<LWindowView> view_;  // the content; null while the window doesn't exist
};

// The frame of a new control: out of sight until the layout gives it a place.
inline constexpr platform::Rect kUnplacedControl{0, -300, 500, 30};

// The first control with that id: among the view's children, then among its siblings. Of what lies deeper only the
// children of an LControlGroup are seen.
platform::View* FindControlById(const platform::View& view, int id);

// A control of several controls that have ids of their own, such as a field with its arrows.
class LControlGroup : public platform::View {
public:
    using View::View;

protected:
    ~LControlGroup() override = default;
};
