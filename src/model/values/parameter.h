// Keyed values as properties of the composition: what the timeline lists and the curve editor draws.
//
// MVAnimationBase is the common interface of all parameters; MVAnimatedValue<T> is also the keyed value itself:
//   transform.GetPosition().GetValueAtTime(time)
#pragma once

#include <vector>

#include "model/node.h"
#include "model/values/keyed.h"

// The keys of any parameter, without their values: for (MVKey& key : parameter.KeyList()) ...
class MVKeyList {
public:
    class iterator {
    public:
        using value_type = MVKey;
        using difference_type = ptrdiff_t;

        iterator() = default;
        MVKey& operator*() const { return *reinterpret_cast<MVKey*>(at_); }
        iterator& operator++() {
            at_ += stride_;
            return *this;
        }
        iterator operator++(int) {
            const iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const iterator& other) const { return at_ == other.at_; }

    private:
        friend MVKeyList;
        iterator(char* at, size_t stride) : at_(at), stride_(stride) {}

        char* at_ = nullptr;
        size_t stride_ = 0;
    };

    template <class Key>
    explicit MVKeyList(std::span<Key> keys)
        : first_(reinterpret_cast<char*>(static_cast<MVKey*>(keys.data()))),
          count_(keys.size()),
          stride_(sizeof(Key)) {}

    size_t size() const { return count_; }
    bool empty() const { return count_ == 0; }
    MVKey& operator[](size_t index) const { return *reinterpret_cast<MVKey*>(first_ + index * stride_); }
    iterator begin() const { return {first_, stride_}; }
    iterator end() const { return {first_ + count_ * stride_, stride_}; }

private:
    char* first_;
    size_t count_, stride_;
};

class MVAnimationBase : public MVModelNode {
public:
    // The range in editors. The values themselves aren't limited.
    struct Range {
        double minimum = 0, maximum = 0;
        double displayScale = 1;  // editors show the value times this
    } range;
    bool allowsKeys = true;

    // As those of MVKeyedValue.
    virtual bool HasKeys() const = 0;
    virtual MVKeyList KeyList() = 0;
    bool HasSelectedKeys() const;
    std::vector<double> CopyKeyTimes() const;
    std::vector<int64_t> CollectKeyMilliseconds(int64_t base) const;  // counted from `base`
    virtual MVKey* FindKey(MVKeyId id) = 0;
    virtual MVKey& AddKeyAtTime(double time) = 0;
    virtual void MapKeyTimes(double origin, double factor) = 0;

    // False if nothing was changed. Whole numbers, texts and paths don't support ease.
    virtual bool RetimeKey(const MVKey& key, double time) = 0;
    virtual bool RemoveKey(const MVKey& key) = 0;
    virtual bool RemoveSelectedKeys() = 0;
    virtual bool SetKeyHandleMode(const MVKey& key, MVHandleMode mode) = 0;
    virtual bool UpdateKeyHandles(const MVKey& key) = 0;
    virtual bool SetEaseHandles(const MVKey& key) = 0;
    virtual bool PasteKeys(const MVAnimationBase& source, double offset) = 0;  // of the same type only

protected:
    MVAnimationBase(MVNodeType type, MVPropertyId id, Range range) : MVModelNode(type, id), range(range) {}
    MVAnimationBase(const MVAnimationBase& other, MVCopy copy)
        : MVModelNode(other, copy), range(other.range), allowsKeys(other.allowsKeys) {}
};

template <class T>
class MVAnimatedValue : public MVAnimationBase, public MVKeyedValue<T> {
public:
    using Keyed = MVKeyedValue<T>;
    using Key = MVAnimationKey<T>;

    explicit MVAnimatedValue(MVPropertyId id = MVPropertyId::None, Range range = {}, T constant = T());
    MVAnimatedValue(const MVAnimatedValue& other, MVCopy copy) : MVAnimationBase(other, copy), Keyed(other) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    bool HasKeys() const override { return Keyed::HasKeys(); }
    MVKeyList KeyList() override { return MVKeyList(Keyed::Keys()); }
    Key* FindKey(MVKeyId id) override { return Keyed::FindKey(id); }
    Key& AddKeyAtTime(double time) override { return Keyed::AddKeyAtTime(time); }
    void MapKeyTimes(double origin, double factor) override { Keyed::MapKeyTimes(origin, factor); }

    bool RetimeKey(const MVKey& key, double time) override;
    bool RemoveKey(const MVKey& key) override;
    bool RemoveSelectedKeys() override;
    bool SetKeyHandleMode(const MVKey& key, MVHandleMode mode) override;
    bool UpdateKeyHandles(const MVKey& key) override { return Keyed::UpdateKeyHandles(key); }
    bool SetEaseHandles(const MVKey& key) override;
    bool PasteKeys(const MVAnimationBase& source, double offset) override;
};

using MVNumberParameter = MVAnimatedValue<double>;
using MVIntegerParameter = MVAnimatedValue<int32_t>;
using MVPointParameter = MVAnimatedValue<MVPoint>;
using MVColorParameter = MVAnimatedValue<MVColor>;
using MVTextParameter = MVAnimatedValue<MVString>;
using MVGradientParameter = MVAnimatedValue<MVGradient>;

extern template class MVAnimatedValue<double>;
extern template class MVAnimatedValue<int32_t>;
extern template class MVAnimatedValue<MVPoint>;
extern template class MVAnimatedValue<MVColor>;
extern template class MVAnimatedValue<MVString>;
extern template class MVAnimatedValue<MVVertices>;
extern template class MVAnimatedValue<MVGradient>;

// Calls the action with the parameter cast to its own type, an MVAnimatedValue.
template <class Parameter, class Action>
decltype(auto) VisitParameter(Parameter& parameter, Action action) {
    const auto as = [&]<class T>(T*) {
        using Typed = std::conditional_t<std::is_const_v<Parameter>, const MVAnimatedValue<T>, MVAnimatedValue<T>>;
        return action(static_cast<Typed&>(parameter));
    };
    switch (parameter.Type()) {
        case MVNodeType::Integer: return as(static_cast<int32_t*>(nullptr));
        case MVNodeType::Point: return as(static_cast<MVPoint*>(nullptr));
        case MVNodeType::Color: return as(static_cast<MVColor*>(nullptr));
        case MVNodeType::Text: return as(static_cast<MVString*>(nullptr));
        case MVNodeType::VertexPath: return as(static_cast<MVVertices*>(nullptr));
        case MVNodeType::Gradient: return as(static_cast<MVGradient*>(nullptr));
        default: return as(static_cast<double*>(nullptr));
    }
}

// A key together with its parameter, as selections across parameters hold it. Good for one pass of the event loop:
// what lives longer remembers the parameter's serial number and the key's id.
struct MVKeyReference {
    MVAnimationBase* parameter = nullptr;
    MVKeyId key = 0;

    bool operator==(const MVKeyReference&) const = default;
};

// All parameters below the node, including those in groups.
std::vector<MVAnimationBase*> CollectParameters(MVModelNode& node);
std::vector<MVKeyReference> CollectKeys(MVModelNode& node);
std::vector<MVKeyReference> CopySelectedKeyReferences(std::span<const MVKeyReference> keys);
void RemoveKeyReferencesOf(std::vector<MVKeyReference>& keys, const MVAnimationBase& parameter);
bool HasKeysBelow(const MVModelNode& node);
std::vector<MVAnimationBase*> CollectSelectedParameters(MVModelNode& node);  // those with selected keys
