/*
 * Checks the matrices of transforms and what happens to them when their parents change. LinkParent
 * only sets the link and leaves the numbers alone, so the object may jump; SetParent also converts
 * position, rotation and scale so that it stays where it is seen. The tests therefore build their
 * scenes with LinkParent where the numbers are given relative to the parent, take a world matrix,
 * call SetParent and compare.
 */
#include "model/values/transform.h"

#include <memory>
#include <random>

#include <gtest/gtest.h>

namespace {

// A rotation by 360 degrees has an error of 4e-9, since angles are converted with eleven digits.
void ExpectSame(const MVMatrix& a, const MVMatrix& b, const char* what) {
    // Three points that aren't on one line determine an affine map, so the fourth corner needs no
    // check.
    for (const MVPoint corner : {MVPoint{-1, -1}, MVPoint{1, -1}, MVPoint{1, 1}}) {
        EXPECT_NEAR(a.map(corner).x, b.map(corner).x, 1e-7) << what;
        EXPECT_NEAR(a.map(corner).y, b.map(corner).y, 1e-7) << what;
    }
}

// Transforms with random values, some of them with curved keys between 0 and 1000.
class RandomTransforms {
public:
    double Between(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }

    // The order of these calls decides which random numbers each parameter gets, so a new one in
    // between changes all the scenes that follow.
    std::unique_ptr<MVTransform> Make(bool animated) {
        auto transform = std::make_unique<MVTransform>();
        const auto point = [this](double size) { return MVPoint{Between(-size, size), Between(-size, size)}; };
        Fill(transform->GetAnchor(), animated, [&] { return point(1); });
        Fill(transform->GetPosition(), animated, [&] { return point(2); });
        Fill(transform->GetRotation(), animated, [&] { return Between(-900, 900); });
        Fill(transform->GetScale(), animated, [&] {
            // Both axes share one size. Under a parent with uneven scales, a turned object would
            // be sheared, which rotation and scale can't express.
            const double size = Between(0.5, 2);
            return MVPoint{size, size};
        });
        return transform;
    }

    // The fixed seed makes a failure come back in the next run.
    std::mt19937 random_{7};

private:
    // Calls value again for the constant and for each key, so they all differ. Without animation
    // the loop ends before its first key.
    template <class T, class Value>
    void Fill(MVAnimatedValue<T>& parameter, bool animated, Value value) {
        parameter.constant = value();
        for (double time = 0; animated && time <= 1000; time += 500) {
            auto& key = parameter.SetKeyAtTime(value(), time);
            key.Set(MVKey::Automatic);
            parameter.UpdateKeyHandles(key);
        }
    }
};

}  // namespace

TEST(Transform, WorldMatrix) {
    MVTransform transform;
    transform.GetRotation().constant = 90;
    EXPECT_NEAR(transform.GetWorldMatrix(0).map({1, 0}).y, 1, 1e-9);
    transform.GetRotation().constant = 0;
    transform.GetAnchor().constant = {0.5, 0};
    // The anchor is the point of the object that lies at its position, so the origin ends up half
    // a unit to the left.
    EXPECT_EQ(transform.GetWorldMatrix(0).map({0, 0}), (MVPoint{-0.5, 0}));
}

TEST(Transform, NewParentsMoveNothing) {
    RandomTransforms random;
    for (int round = 0; round < 200; ++round) {
        // The parents stand still and only the objects move, so a new parent changes nothing at any time.
        std::vector<std::unique_ptr<MVTransform>> parents, objects;
        for (int i = 0; i < 5; ++i) {
            parents.push_back(random.Make(false));
            // A parent is linked only to one made before it, so the chains can't close to a
            // circle.
            if (i > 0) parents[i]->LinkParent(parents[random.random_() % i].get());
        }
        for (int i = 0; i < 3; ++i) objects.push_back(random.Make(true));

        for (int step = 0; step < 5; ++step) {
            MVTransform& object = *objects[random.random_() % objects.size()];
            // The last step takes the object away from whatever parent it has.
            MVTransform* parent = step == 4 ? nullptr : parents[random.random_() % parents.size()].get();
            // Three of the times are those of the keys; 130 and 777 lie between them, where the
            // curves must fit as well.
            constexpr double times[] = {0, 130, 500, 777, 1000};
            MVMatrix before[std::size(times)];
            for (size_t i = 0; i < std::size(times); ++i) before[i] = object.GetWorldMatrix(times[i]);
            object.SetParent(parent, random.Between(0, 1000));
            EXPECT_EQ(object.GetParentTransform(), parent);
            for (size_t i = 0; i < std::size(times); ++i) {
                ExpectSame(object.GetWorldMatrix(times[i]), before[i], "between the keys, too");
            }
        }
    }
}

TEST(Transform, ParentsNeverGoInCircles) {
    auto top = std::make_unique<MVTransform>();
    MVTransform middle, low;
    middle.SetParent(top.get(), 0);
    low.SetParent(&middle, 0);
    // The transform itself, its child and its grandchild would each close a circle, and both
    // methods must refuse them.
    for (MVTransform* below : {top.get(), &middle, &low}) {
        top->SetParent(below, 0);
        EXPECT_EQ(top->GetParentTransform(), nullptr);
        top->LinkParent(below);
        EXPECT_EQ(top->GetParentTransform(), nullptr);
    }
    top.reset();
    EXPECT_EQ(middle.GetParentTransform(), nullptr) << "links to a destroyed parent go with it";
    EXPECT_EQ(low.GetParentTransform(), &middle);
}

TEST(Transform, ChildrenOfWhatGrowsFromNothingKeepTheirPlaces) {
    MVTransform parent, child;
    parent.GetScale().SetKeyAtTime({0, 0}, 0);
    parent.GetScale().SetKeyAtTime({2, 2}, 1000);
    child.GetPosition().constant = {1, 0};
    child.LinkParent(&parent);
    // At time 0 the parent has no size, so its matrix can't be inverted. The position comes from a
    // time at which it can be: 1 times the scale 2.
    child.SetParent(nullptr, 0);
    EXPECT_EQ(child.GetPosition().constant, (MVPoint{2, 0})) << "where it is seen later";
    child.SetParent(&parent, 0);
    EXPECT_EQ(child.GetPosition().constant, (MVPoint{1, 0}));

    // Now the child itself has no size at the time of the change, so its rotation and scale can't
    // be read from its matrix there.
    child.GetScale().SetKeyAtTime({0, 0}, 0);
    child.GetScale().SetKeyAtTime({1, 1}, 1000);
    const MVMatrix before = child.GetWorldMatrix(1000);
    child.SetParent(nullptr, 0);
    ExpectSame(child.GetWorldMatrix(1000), before, "once it has grown");
}

TEST(Transform, MirroredLimbsKeepTheirMotion) {
    MVTransform mirrored, limb;
    mirrored.GetScale().constant = {-1, 1};
    // The mirror reverses the direction of the turn. Adding the same angle to both keys would fit
    // the first one, but leave the limb turning the wrong way until the second.
    limb.GetRotation().SetKeyAtTime(10, 0);
    limb.GetRotation().SetKeyAtTime(70, 1000);
    limb.LinkParent(&mirrored);
    const MVMatrix before = limb.GetWorldMatrix(1000);
    limb.SetParent(nullptr, 0);
    ExpectSame(limb.GetWorldMatrix(1000), before, "at the other key, too");
}

// Turned by 180 degrees and mirrored upside down, it would look the same, but do a somersault when it is tilted later.
TEST(Transform, WhatIsMirroredKeepsItsNumbers) {
    MVTransform parent, fish;
    fish.GetScale().SetKeyAtTime({1, 1}, 0);
    fish.GetScale().SetKeyAtTime({-1, 1}, 1000);
    // The parent changes nothing, so the numbers shouldn't either. The matrix alone can't tell a
    // scale of (-1, 1) from (1, -1) with half a turn.
    fish.SetParent(&parent, 1000);
    EXPECT_EQ(fish.GetScale().GetValueAtTime(0), (MVPoint{1, 1}));
    EXPECT_EQ(fish.GetScale().GetValueAtTime(1000), (MVPoint{-1, 1}));
    EXPECT_NEAR(fish.GetRotation().GetValueAtTime(1000), 0, 1e-9);

    MVTransform dog;
    parent.GetScale().constant = {-0.5, 0.5};
    dog.SetParent(&parent, 0);
    // The parent's scale is divided out for each axis with its sign: 1 / -0.5 = -2 and 1 / 0.5 =
    // 2.
    EXPECT_EQ(dog.GetScale().constant, (MVPoint{-2, 2}));
    EXPECT_NEAR(dog.GetRotation().constant, 0, 1e-9);
}
