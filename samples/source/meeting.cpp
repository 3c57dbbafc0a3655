// Two figures of the character wizard meet in the park: joints that turn make them walk and wave.
#include <cstdlib>

#include "canvas/character/character_objects.h"
#include "samples/source/scenes.h"
#include "samples/source/stage.h"

namespace {

constexpr int64_t kDuration = 7500;
constexpr int kSteps = 4;      // to the meeting
constexpr double kStep = 520;  // milliseconds
// 520 * 4 = 2080 ms. The walk, the way across the park, the waves and the greetings are all timed
// from it.
constexpr double kArrival = kStep * kSteps;
constexpr double kStepLength = 0.22, kGround = 0.35;  // of a figure in its own composition
constexpr int64_t kGoodbye = 5600;

// Each composition has one figure, so names are enough.
MVNumberParameter& TurnOf(MVSourceComposition& scene, std::string_view part) {
    // The first object with exactly this name wins. Walk and Wave therefore need a composition
    // that holds one figure, and their strings must match the names that CreateCharacterObjects
    // gives.
    for (MVObject& object : scene.Objects()) {
        if (object.GetName() == part) return object.GetTransform().GetRotation();
    }
    std::abort();  // the figure has no such part
}

// Forward is to the right. A leg swings ahead while the other one carries.
void Walk(MVSourceComposition& scene, MVObject& figure) {
    struct Side {
        const char *thigh, *shin, *shoulder, *elbow;
        double hanging;  // how far the arm must turn to hang straight down
        int first;       // the step after which the leg is in front
    };
    // Right and left differ only in the resting turn of the arm and in the parity of the step. The
    // right leg is in front at steps 0 and 2, the left one at 1 and 3.
    for (const Side& side : {Side{"Правое бедро", "Правая голень", "Правое плечо", "Правый локоть", -14, 0},
                             Side{"Левое бедро", "Левая голень", "Левое плечо", "Левый локоть", 14, 1}}) {
        const auto isAhead = [&](int step) { return step % 2 == side.first; };
        // An arm swings against the leg of its side: while the leg is ahead, the shoulder is
        // turned to `back`. For the right arm that is -14 + 26 = 12 degrees, and -14 - 22 = -36
        // when the leg is behind.
        const double back = side.hanging + 26, ahead = side.hanging - 22;
        Animate thigh(TurnOf(scene, side.thigh), 0, isAhead(0) ? -24 : 22);
        Animate shin(TurnOf(scene, side.shin), 0, isAhead(0) ? 4 : 14);
        Animate shoulder(TurnOf(scene, side.shoulder), 0, isAhead(0) ? back : ahead);
        Animate elbow(TurnOf(scene, side.elbow), 0, isAhead(0) ? -8 : -24);
        for (int step = 1; step < kSteps; ++step) {
            const double time = step * kStep;
            thigh.To(time, isAhead(step) ? -24 : 22);
            // Halfway through a step the leg that will be in front bends its knee to 52 to clear
            // the ground, while the carrying one stays almost straight at 6. In the first step the
            // left shin gets 52 at 260 ms and 4 at 520 ms.
            shin.To(time - kStep / 2, isAhead(step) ? 52 : 6).To(time, isAhead(step) ? 4 : 14);
            shoulder.To(time, isAhead(step) ? back : ahead);
            elbow.To(time, isAhead(step) ? -8 : -24);
        }
        thigh.To(kArrival, 0);
        // Step 4 has the parity of the right leg, so that one bends a little and closes up to the
        // left one. All joints end at 0, the value from which Wave starts.
        shin.To(kArrival - kStep / 2, isAhead(kSteps) ? 30 : 6).To(kArrival, 0);
        shoulder.To(kArrival, 0);
        elbow.To(kArrival, 0);
    }

    MVTransform& transform = figure.GetTransform();
    const MVPoint place = transform.GetPosition().constant;
    // y grows downwards, so the body is lowest at the steps, when the legs are apart, and highest
    // between them. The last key brings it back to its own place.
    Animate bob(transform.GetPosition(), 0, place + MVPoint{0, 0.022});
    for (int step = 1; step <= kSteps; ++step) {
        bob.To((step - 0.5) * kStep, place + MVPoint{0, 0.004});
        bob.To(step * kStep, place + MVPoint{0, step < kSteps ? 0.022 : 0});
    }
}

void Wave(MVSourceComposition& scene, double from, int times) {
    // With `from` 2380 and three times the arm is up at 2830, stays until 4330 and is down at
    // 4880. For a figure that walks, `from` must come after kArrival, since the walk has keys on
    // the same joints.
    Animate shoulder(TurnOf(scene, "Левое плечо"), from, 0);
    shoulder.To(from + 450, -104, kSpring).Stay(from + 450 + times * 500).To(from + 1000 + times * 500, 0);
    Animate elbow(TurnOf(scene, "Левый локоть"), from, 0);
    for (int i = 0; i < times; ++i) {
        // One swing of the forearm takes 500 ms: out at 500, back at 750 after the start. The last
        // one is over before the shoulder begins to sink.
        elbow.To(from + 500 + i * 500, -62).To(from + 750 + i * 500, -18);
    }
    elbow.To(from + 1000 + times * 500, 0);
    Animate(TurnOf(scene, "Голова"), from, 0)
        .To(from + 450, 5)
        .Stay(from + 450 + times * 500)
        .To(from + 1000 + times * 500, 0);
}

void AddPark(MVSourceComposition& scene) {
    // The park is built from far to near, because a later object covers the earlier ones. Moving a
    // call changes what hides what.
    FillBackground(scene, {0x8FD3F4, 0xD6F1FB, 0xFFF6DD});
    Fill(AddEllipse(scene, "Солнце", {0.02, -0.31}, 0.075, 0.075), 0xFFD45E);
    for (const MVPoint place : {MVPoint{-0.78, -0.43}, MVPoint{0.2, -0.41}}) {
        auto& cloud = AddNull(scene, "Облако", place);
        for (const MVPoint puff : {MVPoint{-0.07, 0.012}, MVPoint{0.075, 0.014}, MVPoint{0, 0}}) {
            auto& part =
                AddEllipse(scene, "Облако", place + puff, puff.x == 0 ? 0.075 : 0.055, puff.x == 0 ? 0.045 : 0.03);
            Fill(part, 0xFFFFFF);
            // The puffs are placed in the coordinates of the scene and only then tied to the null
            // object, so a single animation below moves the whole cloud.
            part.GetTransform().SetParent(&cloud.GetTransform(), 0);
        }
        Animate(cloud.GetTransform().GetPosition(), 0, place).To(kDuration, place + MVPoint{0.09, 0}, kEven);
    }
    Fill(AddEllipse(scene, "Дальний холм", {0.5, 0.42}, 0.85, 0.42), 0xA9DDA0);
    Fill(AddEllipse(scene, "Ближний холм", {-0.55, 0.46}, 0.8, 0.4), 0x8CCF8A);
    for (const MVPoint place : {MVPoint{-0.74, 0.1}, MVPoint{0.77, 0.06}}) {
        Fill(AddShape(scene, "Ствол", place + MVPoint{0, 0.12}, RoundedRectangle(0.03, 0.26, 0.012)), 0x9A6B45);
        Fill(AddEllipse(scene, "Крона", place + MVPoint{0, -0.06}, 0.1, 0.13), 0x4FAE72);
        Fill(AddEllipse(scene, "Крона", place + MVPoint{0.03, -0.09}, 0.055, 0.075), 0x6CC088);
    }
    Fill(AddShape(scene, "Трава", {0, 0.42}, RoundedRectangle(1.9, 0.3, 0)), 0x6FBF73);
    Fill(AddShape(scene, "Дорожка", {0, 0.405}, RoundedRectangle(1.9, 0.1, 0)), 0xF1DDB4);
}

MVObjectComposition& AddFigure(MVSourceComposition& scene, MVSourceComposition& shown, MVPoint place, bool isMirrored) {
    // The shadow is added before the figure to lie under it. As a child of the figure it follows
    // the way across the park, but not the bobbing, which happens inside the figure's own
    // composition.
    auto& shadow = AddEllipse(scene, "Тень", place + MVPoint{0, kGround}, 0.1, 0.012);
    Fill(shadow, 0xD9C194);
    auto& figure = AddComposition(scene, shown);
    figure.GetTransform().GetPosition().constant = place;
    shadow.GetTransform().SetParent(&figure.GetTransform(), 0);
    // Multiplied, not assigned, to keep the size that AddComposition has set.
    if (isMirrored) figure.GetTransform().GetScale().constant.x *= -1;
    return figure;
}

void Say(MVSourceComposition& scene, const char* text, MVPoint place, double tail, int64_t from, int64_t until) {
    auto& bubble = AddShape(scene, "Реплика", place, RoundedRectangle(0.3, 0.11, 0.05));
    // `tail` is 1 or -1 and tells to which side the tip points. Its upper edge at 0.045 lies
    // inside the bubble, whose lower edge is at 0.055, so no gap shows between them.
    auto& tip =
        AddShape(scene, "Реплика", place, Polygon({{tail * 0.04, 0.045}, {tail * 0.09, 0.045}, {tail * 0.1, 0.095}}));
    auto& words = AddText(scene, text, place, {.face = "Inter Black", .size = 6.5F}, 0x2B3A55);
    for (MVObjectShape* shape : {&bubble, &tip}) Fill(*shape, 0xFFFFFF);
    for (MVObject* object : std::initializer_list<MVObject*>{&bubble, &tip, &words}) {
        StartAt(*object, from);
        PopIn(*object, 400);
        // This has to follow StartAt, which changes the duration too. The first greeting starts at
        // 1480 and lasts 4120, until kGoodbye.
        object->duration = until - from;
    }
}

}  // namespace

void MakeMeeting(MVProject& project) {
    MVSourceComposition& scene = AddScene(project, "Встреча", kDuration);
    AddPark(scene);

    // Each figure gets a composition of its own, because the joints are found by name and both
    // have the same names.
    MVSourceComposition& man = AddScene(project, "Мужчина", kDuration);
    Walk(man, CreateCharacterObjects(man, LCharacter(LCharacterBody::Man)));
    Wave(man, kArrival + 300, 3);
    MVSourceComposition& woman = AddScene(project, "Женщина", kDuration);
    CreateCharacterObjects(woman, LCharacter(LCharacterBody::Woman));
    Wave(woman, kArrival - 900, 4);

    constexpr MVPoint kMan{-0.27, 0.06}, kWoman{0.3, 0.05};
    AddFigure(scene, woman, kWoman, true);
    MVPointParameter& way = AddFigure(scene, man, kMan, false).GetTransform().GetPosition();
    // The man starts at -0.27 - 0.22 * 4 = -1.15, beyond the left edge. The speed is even, so that
    // he covers one kStepLength in each kStep and his feet don't slide; change these constants
    // together.
    Animate(way, 0, kMan - MVPoint{kStepLength * kSteps, 0}).To(kArrival, kMan, kEven);

    Say(scene, "Привет!", {0.56, -0.35}, -1, kArrival - 600, kGoodbye);
    Say(scene, "Привет!", {-0.53, -0.26}, 1, kArrival + 600, kGoodbye);
    scene.currentTime = 3300;
    project.activeComposition = scene.Serial();
}
