/*
 * Adds text objects to the composition. The plain tool does so at once, while the animated one
 * only sends a request with the clicked point; AddAnimatedText does the work when the choice of
 * animation is known. Both ways end in AddText, which selects the new text in text mode. The two
 * press functions return to the selection tool and give no gesture, as nothing is dragged.
 */
#include "canvas/tools/text_tool.h"

#include <algorithm>

#include "editor/commands/object_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slides.h"
#include "model/text_object.h"
#include "project/project_items.h"

namespace {

struct Template {  // in the order of MVTextAnimationChoice::Kind
    const char* name;
    MVTextAnimation::Mode mode;
    double from, to;  // values of the animation's progress
};
// AddAnimatedText uses the kind as an index, so a new kind needs its row at the same position. The
// name also becomes the initial content of the text.
constexpr Template kTemplates[] = {{"Печатная машинка", MVTextAnimation::Typewriter, 0, 1},
                                   {"Движение", MVTextAnimation::Motion, 1, 0},
                                   {"Волна", MVTextAnimation::Wave, 0, 1}};

// Adds the text and begins to edit it.
void AddText(MVEdit& edit, MVEditorSession& session, std::unique_ptr<MVObjectText> text) {
    session.GetComposition()->SelectObject(AddObject(session, edit, std::move(text)), MVSelectionMode::Text);
}

}  // namespace

std::unique_ptr<MVGesture> PressWithTextTool(const MVCanvasView& view, const MVPointer& pointer) {
    MVEditorSession& session = view.session;
    {
        MVEdit edit(session, "Добавить текст");
        // The enclosing braces end the edit before the tool changes.
        AddText(edit, session, std::make_unique<MVObjectText>("Текст", view.ViewToComposition(pointer.at)));
    }
    session.SetTool(MVTool::Select);
    return nullptr;
}

std::unique_ptr<MVGesture> PressWithAnimatedTextTool(const MVCanvasView& view, const MVPointer& pointer) {
    MVEditorSession& session = view.session;
    const MVPoint place = view.ViewToComposition(pointer.at);
    // The tool is given up first, so it is already off while the request is handled, whatever
    // comes of it.
    session.SetTool(MVTool::Select);
    session.requests.Send(editor::AddAnimatedText{place});
    return nullptr;
}

void AddAnimatedText(MVEditorSession& session, MVPoint place, const MVTextAnimationChoice& animation) {
    // A kind outside the table would read past its rows.
    if (!session.GetComposition() || animation.kind < 0 || animation.kind >= std::ssize(kTemplates)) return;
    const Template& row = kTemplates[animation.kind];
    auto text = std::make_unique<MVObjectText>(row.name, place);
    text->animationMode = row.mode;
    MVNumberParameter& progress = text->GetTextAnimParam(MVPropertyId::TextAnimation);
    // For a duration of 60, the typewriter gets the value 0 at time 0 and 1 at time 60; Motion
    // runs the other way, from 1 to 0.
    progress.SetKeyAtTime(row.from, 0);
    progress.SetKeyAtTime(row.to, static_cast<double>(animation.duration));
    const auto set = [&](MVPropertyId id, double value) { text->GetTextAnimParam(id).constant = value; };
    if (row.mode == MVTextAnimation::Motion) {
        set(MVPropertyId::TextMotionStart, 0);
        set(MVPropertyId::TextMotionEnd, 100);
    } else if (row.mode == MVTextAnimation::Wave) {
        set(MVPropertyId::TextWaveLength, 1);
        set(MVPropertyId::TextWaveHeight, 1.5);
    }
    MVEdit edit(session, "Добавить анимированный текст");
    MVSourceComposition& composition = edit.ChangeComposition();
    // The lengths are adjusted before the text is added, so that it joins a composition that
    // already has its new length.
    const auto setDuration = session.showsStoryboard ? SetShowDuration : SetCompositionDuration;
    if (animation.fitsComposition) setDuration(session.GetProject(), composition, animation.duration);
    if (session.showsStoryboard) LengthenSlide(session.GetProject(), composition, animation.duration);
    // This reference and progress outlive the move below, since moving a unique_ptr leaves the
    // object where it is. The last key is corrected only after adding, when the text's final
    // duration is known: with an animation of 300 and a text of 120, it moves from 300 to 120.
    const MVObject& added = *text;
    AddText(edit, session, std::move(text));
    // All letters have to appear, also on a short photo.
    progress.RetimeKey(progress.Keys().back(), static_cast<double>(std::min(animation.duration, added.duration)));
}
