// The canvas on a screen of 2560 x 1440 pixels. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "canvas/canvas_display.h"
#include "editor/messages.h"
#include "gui/windows/window.h"
#include "imagecodecs/codecs.h"
#include "model/shape_object.h"
#include "paint/image_painter.h"
#include "platform/loop.h"

namespace {

constexpr LSize kScreen = {2560, 1440};

// Makes the mouse handlers and Paint callable from here, so the benchmarks drive the canvas
// directly, without events from the platform.
struct Display : MVCanvasDisplay {
    using MVCanvasDisplay::MVCanvasDisplay;
    using MVCanvasDisplay::OnLButtonDown;
    using MVCanvasDisplay::OnLButtonUp;
    using MVCanvasDisplay::OnMouseMove;
    using MVCanvasDisplay::Paint;
};

// Paints a composition of 30 shapes after each call of `change`.
template <class Change>
void paint(benchmark::State& state, Change change) {
    const platform::App app("canvas_bench");
    MVEditorSession session;
    session.CreateProject();
    MVSourceComposition& composition = *session.GetComposition();
    for (int i = 0; i < 30; ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        // Six columns and five rows, since i / 6 is a whole number: shape 29 gets x = 5 * 0.25 -
        // 0.6 = 0.65 and y = 4 * 0.2 - 0.4 = 0.4.
        shape.GetVertexPath().SetEllipse({i % 6 * 0.25 - 0.6, i / 6 * 0.2 - 0.4}, 0.15, 0.1);
        shape.GetFillColor().constant = {i / 30.0, 0.5, 0.8};
        shape.GetTransform().GetOpacity().constant = 0.8;
    }
    LWindow window;
    Display display(session);
    window.CreateNativeWindow({1.0 * kScreen.width, 1.0 * kScreen.height}, platform::Window::Titled);
    display.Attach(window, 1);
    window.SetControlRect(1, {0, 0, 1.0 * kScreen.width, 1.0 * kScreen.height});
    // Painting goes to this image instead of the window, so a pass measures the display's own
    // work. The window only gives the display its place and size.
    LImageBuffer screen(PixelBGRA32, kScreen.width, kScreen.height, LAlpha::Premultiplied);
    LImagePainter painter(screen);
    for (auto _ : state) {
        change(composition, display);
        display.Paint(painter.Context());
    }
    // The display is detached while its window still exists. Both are locals, so their destructors
    // run after these two calls.
    display.DetachView();
    window.DestroyWindow();
}

void edited(benchmark::State& state) {
    paint(state, [](MVSourceComposition& composition, Display& display) {
        // The small step makes the shape different in each pass, so no pass can reuse the picture
        // of the last one. The value is written straight into the object, and Rerender then tells
        // the display.
        static_cast<MVObject&>(*composition.GetChildren()[7]).GetTransform().GetPosition().constant.x += 0.001;
        display.Rerender();
    });
}

void panned(benchmark::State& state) {
    // Only the offset of the view moves; the shapes stay as they are and Rerender isn't called.
    paint(state, [](MVSourceComposition& composition, Display&) { composition.viewOffset.x += 1; });
}

// The baseline: what edited and panned take beyond this is the price of their change.
void unchanged(benchmark::State& state) {
    paint(state, [](MVSourceComposition&, Display&) {});
}

// Plays a sample for the first time: from the next time to the painted canvas.
void played(benchmark::State& state, const std::string& name) {
    constexpr LSize size = {1920, 1080};
    const platform::App app("canvas_bench");
    RegisterImageCodecs();
    MVEditorSession session;
    LPlainTaskContext task;
    // This check comes before the window is made, so the early return has nothing to detach or
    // destroy.
    if (session.OpenProject(task, SAMPLES "/" + name + ".apj") != LResult::Done) {
        state.SkipWithError("no sample");
        return;
    }
    session.GetRender().SetEffectThreads(false);  // playback doesn't use them either
    LWindow window;
    Display display(session);
    window.CreateNativeWindow({1.0 * size.width, 1.0 * size.height}, platform::Window::Titled);
    display.Attach(window, 1);
    window.SetControlRect(1, {0, 0, 1.0 * size.width, 1.0 * size.height});
    LImageBuffer screen(PixelBGRA32, size.width, size.height, LAlpha::Premultiplied);
    LImagePainter painter(screen);
    int64_t time = 0;
    for (auto _ : state) {
        // Steps of 33 wrap at the end of the composition, whose duration must not be 0. With a
        // duration of 1000, 990 is followed by 1023 % 1000 = 23, so a second round meets other
        // times than the first.
        session.SetCurrentTime(time = (time + 33) % session.GetComposition()->duration);
        // Paints at least once and then again until playback reports the frame as shown, so the
        // wait for the frame is part of the measured time.
        do display.Paint(painter.Context());
        while (!session.GetPlayback().isFrameShown());
    }
    display.DetachView();
    window.DestroyWindow();
}

// A project with many objects, each of which moves along a path with ten keys.
class Editor {
public:
    // Sets up everything that should stay out of the timing, including a first paint. With
    // `selects`, each object is marked as selected when it is made.
    explicit Editor(int64_t objects = 1000, bool selects = false) {
        session.CreateProject();
        MVSourceComposition& composition = *session.GetComposition();
        for (int i = 0; i < objects; ++i) {
            auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
            shape.GetVertexPath().SetEllipse({0, 0}, 0.01, 0.01);
            shape.GetFillColor().constant = {i / 1000.0, 0.5, 0.8};
            // A grid of 40 columns and 25 rows. Object 999 gets x = 39 * 0.04 - 0.8 = 0.76 and y =
            // 24 * 0.035 - 0.45 = 0.39; object 1000 starts again at the first place, so 5000
            // objects lie five deep.
            const MVPoint place = {i % 40 * 0.04 - 0.8, i / 40 % 25 * 0.035 - 0.45};
            for (int key = 0; key < 10; ++key) {
                // The keys lie 500 apart, from 0 to 4500. Each one is 0.02 further right, while y
                // goes through 0, 0.02 and 0.04, which makes a zigzag.
                shape.GetTransform().GetPosition().SetKeyAtTime(place + MVPoint{key * 0.02, key % 3 * 0.02}, key * 500);
            }
            shape.selected = selects;
        }
        window_.CreateNativeWindow({1.0 * kScreen.width, 1.0 * kScreen.height}, platform::Window::Titled);
        display.Attach(window_, 1);
        window_.SetControlRect(1, {0, 0, 1.0 * kScreen.width, 1.0 * kScreen.height});
        Paint();
    }
    // Detaches the display before its window goes; the members are destroyed after this body, in
    // reverse order of declaration.
    ~Editor() {
        display.DetachView();
        window_.DestroyWindow();
    }

    void Paint() { display.Paint(painter_.Context()); }
    // x stays within 600 to 1899 and y within 400 to 999. Step 185 gives x = 600 + 1295 = 1895,
    // and step 186 wraps to 600 + 1302 % 1300 = 602, so now and then the pointer jumps back.
    void MoveTo(int step) {  // across the canvas in small steps
        display.OnMouseMove({600.0 + step * 7 % 1300, 400.0 + step * 3 % 600});
        Paint();
    }

private:
    // Declared first, so the application exists before the session, the display and the window,
    // and outlives them. The order of the members matters, which is why public and private parts
    // alternate.
    const platform::App app_{"canvas_bench"};

public:
    MVEditorSession session;
    Display display{session};

private:
    // Takes the session's questions to the user with a handler that does nothing. The connection
    // is a member, so the handler stays for the editor's life.
    const LConnection answering_ = session.requests.Take<editor::AskUser>([](const editor::AskUser&) {});
    LWindow window_;
    LImageBuffer screen_{PixelBGRA32, kScreen.width, kScreen.height, LAlpha::Premultiplied};
    LImagePainter painter_{screen_};
};

// From a move of the mouse to the painted canvas, during a drag with that tool.
void drag(benchmark::State& state) {
    Editor editor;
    // Selects an object first, so that each tool starts its drag with a selection.
    editor.session.GetComposition()->SelectObject(*editor.session.GetComposition()->ListObjects().front());
    editor.session.SetTool(static_cast<MVTool>(state.range(0)));
    editor.display.OnLButtonDown({705, 405});
    int step = 0;
    for (auto _ : state) editor.MoveTo(++step);
}

void dragMany(benchmark::State& state) {
    Editor editor(state.range(0), true);
    const MVObject& first = *editor.session.GetSelectedObjects().front();
    // The shape's origin is the centre of its ellipse. Mapping it to the world and then to the
    // view puts the press on the object wherever the grid has placed it.
    editor.display.OnLButtonDown(editor.display.GetCanvasView().CompositionToView(first.LocalToWorld({}, 0)));
    int step = 0;
    editor.MoveTo(++step);  // makes the undo step
    for (auto _ : state) editor.MoveTo(++step);
}

// The start of a drag, including its undo step.
void beginDrag(benchmark::State& state) {
    Editor editor;
    int step = 0;
    for (auto _ : state) {
        // Each pass needs a new press, so the button is released at the end of the pass, while the
        // timer is paused.
        editor.display.OnLButtonDown({1280, 720});
        editor.MoveTo(++step);
        state.PauseTiming();
        editor.display.OnLButtonUp({1280, 720});
        state.ResumeTiming();
    }
}

void hover(benchmark::State& state) {
    Editor editor;
    int step = 0;
    // Unlike MoveTo, this doesn't paint. The braces evaluate their values from left to right, so
    // both coordinates use the increased step.
    for (auto _ : state) editor.display.OnMouseMove({600.0 + ++step * 7 % 1300, 400.0 + step * 3 % 600});
}

// The pointer meets other objects while all are selected.
void hoverSelected(benchmark::State& state) {
    Editor editor(state.range(0), true);
    int step = 0;
    for (auto _ : state) editor.MoveTo(++step);
}

// The same over the timeline, which only changes the hovered object.
void hoverInTimeline(benchmark::State& state) {
    Editor editor(state.range(0), true);
    const std::vector<MVObject*> objects = editor.session.GetSelectedObjects();
    size_t next = 0;
    for (auto _ : state) {
        // Goes round the list, beginning with its second object, so the hovered object changes in
        // each pass.
        editor.session.SetHoveredObject(objects[++next % objects.size()]->Serial());
        editor.Paint();
    }
}

// The canvas after another selection.
void paintSelected(benchmark::State& state) {
    Editor editor(state.range(0), true);
    for (auto _ : state) {
        // Sends just the notice; the selection itself stays the same, with all objects in it.
        editor.session.Notify({MVChange::Selection});
        editor.Paint();
    }
}

// The outlines of objects that lie outside of the composition.
void outlines(benchmark::State& state) {
    Editor editor;
    for (MVObject& object : editor.session.GetComposition()->Objects()) {
        object.GetTransform().GetPosition().constant.x *= 3;
        object.GetTransform().GetScale().constant = {10, 10};
    }
    // Zooms out so that the area around the composition comes into view.
    editor.session.GetComposition()->viewZoom = 0.3;
    for (auto _ : state) editor.Paint();
}

// Adds points to a long pencil stroke.
void draw(benchmark::State& state) {
    Editor editor;
    editor.session.SetTool(MVTool::Pencil);
    editor.display.OnLButtonDown({600, 400});
    // The stroke gets its first points without painting. The paint after the loop deals with them,
    // so the timed passes start from a canvas that is up to date.
    int step = 0;
    while (step < state.range(0)) editor.display.OnMouseMove({600.0 + ++step * 7 % 1300, 400.0 + step * 3 % 600});
    editor.Paint();
    for (auto _ : state) editor.MoveTo(++step);
}

// The range includes both ends, so drag runs for the tools with the values 0 to 10. It has to
// follow the values of MVTool.
BENCHMARK(drag)->DenseRange(0, 10)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(dragMany)->Arg(900)->Arg(1000)->Arg(5000)->Iterations(20)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(beginDrag)->Iterations(20)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(hover)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(hoverSelected)->Arg(1000)->Arg(5000)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(hoverInTimeline)->Arg(1000)->Arg(5000)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(paintSelected)->Arg(1000)->Arg(5000)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(outlines)->UseRealTime()->Unit(benchmark::kMillisecond);
// Each pass lengthens the stroke by a point, so the number of passes is fixed: the strokes grow
// from 10 to 110 and from 5000 to 5100 points.
BENCHMARK(draw)->Arg(10)->Arg(5000)->Iterations(100)->UseRealTime()->Unit(benchmark::kMillisecond);
// The second argument names the benchmark in the report, the third is the project's file name
// without its extension. Real time is used because waiting for a frame takes no processor time in
// this thread.
BENCHMARK_CAPTURE(played, northern_lights, "northern_lights")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(played, year_in_numbers, "year_in_numbers")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(played, dance, "dance")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(played, good_morning, "good_morning")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(played, meeting, "meeting")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(edited)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(panned)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(unchanged)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
