// The list of a composition with 5,000 objects. Run it with QT_QPA_PLATFORM=offscreen. It should repaint within 8 ms,
// and show an edit within 16 ms.
#include <benchmark/benchmark.h>

#include "bench/event_loop.h"
#include "editor/edit.h"
#include "gui/windows/window.h"
#include "panels/objects/object_list.h"

namespace {

constexpr int kObjects = 5000, kList = 1;
constexpr platform::Rect kArea{0, 0, 320, 900};

struct ObjectList {
    ObjectList() {
        session.CreateProject();
        MVObject* parent = nullptr;
        for (int i = 0; i < kObjects; ++i) {
            auto& object =
                session.GetComposition()->AppendChild(std::make_unique<MVObjectNull>("Объект " + std::to_string(i)));
            // Objects 0, 10, 20 and so on become parents, and the nine after each are linked to
            // it: 23 hangs on 20. As i = 0 takes this branch, parent is set before the other
            // branch reads it.
            if (i % 10 == 0) {
                parent = &object;
            } else {
                object.GetTransform().LinkParent(&parent->GetTransform());
            }
        }
        window.CreateNativeWindow({kArea.w, kArea.h}, platform::Window::Titled);
        // SetControlRect finds the list by kList, so it has to be attached under that number
        // first.
        list.Attach(window, kList);
        window.SetControlRect(kList, kArea);
        window.ShowWindow(true);
        list.Rebuild();
        HandleEvents();
    }
    ~ObjectList() {
        // The list lets go of the window while the window still exists.
        list.DetachView();
        window.DestroyWindow();
    }

    const platform::App app{"object_list_bench"};
    MVEditorSession session;
    LWindow window;
    MVObjectList list{session};
};

void Repaint(benchmark::State& state) {
    ObjectList test;
    double y = 0;
    for (auto _ : state) {
        // Each pass scrolls 333 further, so other rows have to be painted. After 301 steps y is
        // 100,233, which is above the limit, and the next pass starts again at 0.
        test.list.ScrollTo({0, y = y > 100'000 ? 0 : y + 333});
        test.list.RedrawNow();
    }
}

void FollowEdit(benchmark::State& state) {
    ObjectList test;
    for (auto _ : state) {
        // Only reports a change of structure and changes nothing, so the time is that of the list
        // catching up, without the cost of an edit.
        test.session.Notify({MVChange::Structure});
        HandleEvents();
    }
}

BENCHMARK(Repaint)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FollowEdit)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
