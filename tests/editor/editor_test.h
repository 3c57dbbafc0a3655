// A session with an open project that holds two circles, for testing commands and gestures without a window.
#pragma once

#include <gmock/gmock.h>

#include "editor/edit.h"
#include "model/shape_object.h"
#include "platform/loop.h"

class EditorSessionTest : public testing::Test {
protected:
    EditorSessionTest() {
        session.CreateProject();
        for (const double x : {-0.4, 0.4}) {
            auto& circle = Composition().AppendChild(std::make_unique<MVObjectShape>(x < 0 ? "левый" : "правый"));
            circle.GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
            circle.GetTransform().GetPosition().constant = {x, 0};
        }
    }

    MVSourceComposition& Composition() { return *session.GetComposition(); }
    MVObject& Object(size_t index) { return *Composition().ListObjects().at(index); }
    std::string Names() {
        std::string names;
        for (const MVObject& each : Composition().Objects()) names += (names.empty() ? "" : ", ") + each.GetName();
        return names;
    }
    // Then what was cut or copied is pasted, and not only returned or repeated.
    void EditInTimeline() {
        MVEdit(session, "").ChangeComposition();
        session.ForgetCut();
        session.KeepSlideHistory({});
    }
    // Undoes all steps, and returns their captions ("Отменить: ..."), the last step first.
    std::vector<std::string> UndoAll() {
        std::vector<std::string> steps;
        while (session.GetUndoSteps().CanUndo()) {
            steps.push_back(session.GetUndoSteps().GetUndoCaption().substr(std::string("Отменить: ").size()));
            session.Undo();
        }
        return steps;
    }

    const platform::App app{"editor_tests"};
    MVEditorSession session;
};
