/*
 * Checks the tree that model nodes form: searching by id and by serial number, taking children
 * out, copying whole subtrees, and working on parameters of different types through their common
 * base. Serial numbers come from a counter shared by the whole program, so the tests compare them
 * with each other and not with fixed values.
 */
#include "model/node.h"

#include <gtest/gtest.h>

#include "model/values/transform.h"

namespace {

// Any node with children.
class Branch : public MVModelNode {
public:
    explicit Branch(MVNodeType type, MVPropertyId id = MVPropertyId::None) : MVModelNode(type, id) {}
    Branch(const Branch& other, MVCopy copy) : MVModelNode(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy) const override { return std::make_unique<Branch>(*this, copy); }
};

}  // namespace

TEST(Node, SearchGoesIntoGroupsFirst) {
    Branch object(MVNodeType::ShapeObject, MVPropertyId::Object);
    EXPECT_EQ(object.FindById(MVPropertyId::Object), &object);
    auto& group = object.AppendChild(std::make_unique<Branch>(MVNodeType::MaskList, MVPropertyId::MaskList));
    auto& inner = group.AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::Volume));
    auto& outer = object.AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::Volume));
    // The search goes down into a child before it looks at the next one, so the number in the
    // group, which was appended first, wins over the one directly in the object.
    EXPECT_EQ(object.FindById(MVPropertyId::Volume), &inner);
    const auto taken = object.TakeChild(group);
    EXPECT_EQ(taken->Parent(), nullptr);
    EXPECT_EQ(object.FindById(MVPropertyId::Volume), &outer);
    EXPECT_EQ(object.TakeChild(inner), nullptr) << "not a child of its own";
}

TEST(Node, CopiesAndTheirSerialNumbers) {
    Branch composition(MVNodeType::CompositionItem);
    auto& object = composition.AppendChild(std::make_unique<Branch>(MVNodeType::NullObject, MVPropertyId::Object));
    auto& transform = object.AppendChild(std::make_unique<MVTransform>());
    transform.GetPosition().SetKeyAtTime({1, 2}, 3);
    EXPECT_EQ(object.Serial(), composition.Serial() + 1);
    // The transform was made after the object, yet the object's number is still the last one given
    // out, so transforms don't use up this counter.
    EXPECT_EQ(LastObjectSerial(), object.Serial());

    const auto exact = CloneNode(composition, MVCopy::Exact), fresh = CloneNode(composition, MVCopy::New);
    for (const MVModelNode* node : {static_cast<MVModelNode*>(&object), static_cast<MVModelNode*>(&transform)}) {
        EXPECT_EQ(composition.FindBySerial(node->Serial()), node);
        EXPECT_NE(exact->FindBySerial(node->Serial()), nullptr);
        EXPECT_EQ(fresh->FindBySerial(node->Serial()), nullptr);
    }
    transform.GetPosition().RemoveKeys();
    EXPECT_EQ(CollectKeys(*fresh->GetChildren()[0]).size(), 1u) << "copies are deep";
}

TEST(Parameter, TreatedAlike) {
    MVTransform transform;
    for (MVAnimationBase* parameter : CollectParameters(transform)) {
        parameter->AddKeyAtTime(100);
        parameter->AddKeyAtTime(0).Set(MVKey::Selected);
        // Keys are kept in order of time: the one at 0 is added last but pushes the one at 100 to
        // index 1.
        EXPECT_EQ(parameter->KeyList()[1].time, 100);
    }
    EXPECT_EQ(transform.GetOpacity().GetValueAtTime(50), 1) << "new keys don't change the curve";
    // Five parameters with two keys each.
    EXPECT_EQ(CollectKeys(transform).size(), 10u);

    EXPECT_FALSE(transform.GetOpacity().PasteKeys(transform.GetScale(), 0)) << "another type";
    EXPECT_TRUE(transform.GetAnchor().PasteKeys(transform.GetScale(), 50));
    EXPECT_EQ(transform.GetAnchor().GetValueAtTime(50), (MVPoint{1, 1}));

    MVIntegerParameter whole;
    const MVKey& key = whole.AddKeyAtTime(5);
    // The || goes on only while the calls return false, so passing means that all three were made
    // and refused.
    EXPECT_FALSE(whole.RemoveKey(key) || whole.RetimeKey(key, 6) || whole.SetKeyHandleMode(key, MVHandleMode::Linear));
}
