// A value that may change over time: a constant or, once there are keys, what lies between them.
//
//   MVKeyedValue<double> opacity;
//   opacity.SetKeyAtTime(0, 0);
//   opacity.SetKeyAtTime(1, 1000);
//   opacity.GetValueAtTime(250)    is 0.25
//
// Times are milliseconds from the origin of the object. Between two keys the value runs straight, or along a Bezier
// curve of time and value when one of them has a handle there. Texts change at once, at each key.
//
// T is double, int32_t, MVPoint, MVColor, MVString, MVVertices or MVGradient.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "model/values/values.h"

using MVKeyId = uint32_t;  // names a key within its value for as long as it lives, wherever it moves

// What all keys have, whatever their value.
struct MVKey {
    enum Flags : uint64_t { Selected = 1, Automatic = 2 };  // Automatic: the handles follow from the neighbours

    double time = 0;     // RetimeKey changes it, which keeps the keys in order
    uint64_t flags = 0;  // bits that we don't know are kept, too
    MVKeyId id = 0;

    bool Has(Flags flag) const { return flags & flag; }
    void Set(Flags flag, bool on = true) { flags = on ? flags | flag : flags & ~uint64_t{flag}; }
};

// The end of a handle, as offsets from its key. An empty one ({0, T()}) leaves the way to the neighbour straight.
template <class T>
struct MVControlPoint {
    double time = 0;
    T value{};
};

template <class T>
struct MVAnimationKey : MVKey {
    T value{};
    MVControlPoint<T> previous, next;  // times: at most 0, and at least 0
};

enum class MVHandleMode { Linear, Automatic };

template <class T>
class MVKeyedValue {
public:
    using Key = MVAnimationKey<T>;

    T constant{};           // counts while there are no keys
    uint64_t userData = 0;  // MVKey::Automatic: new keys get automatic handles. Other bits are kept, too

    MVKeyedValue() = default;
    explicit MVKeyedValue(T value) : constant(std::move(value)) {}

    T GetValueAtTime(double time) const;
    // For values that are costly to copy: a stored one where it holds, else `blend`, which takes the blended one.
    const T& GetValueAtTime(double time, T& blend) const;

    // Keys in order of time. Whatever adds, removes or moves keys may put others at their addresses: remember a key by
    // its id.
    bool HasKeys() const { return !keys_.empty(); }
    std::span<const Key> Keys() const { return keys_; }
    std::span<Key> Keys() { return keys_; }
    Key* FindKey(MVKeyId id);
    Key* FindKeyAtTime(double time);

    Key& SetKeyAtTime(T value, double time);    // changes the key that is there, or inserts one
    Key& InsertKey(T value, double time);       // behind those of the same time
    Key& AddKeyAtTime(double time);             // a new key holds the value that was there
    Key* SetValueAtTime(T value, double time);  // without keys it changes the constant and gives null

    // False when the key isn't one of these. The last key to go leaves its value as the constant.
    bool RetimeKey(const MVKey& key, double time);
    bool RemoveKey(const MVKey& key);
    bool RemoveSelectedKeys();                       // false when none was selected. Of all keys the first goes last
    void RemoveKeys() { keys_.clear(); }             // the constant stays
    void ReplaceKeys(std::vector<Key> keys);         // for readers: in their order, whatever their times
    void DropKeys(double time);                      // the constant becomes the value at that time
    void MapKeyTimes(double origin, double factor);  // t becomes (t - origin) * factor; the handles stay
    // Each value becomes what `value` makes of it. The ends of handles are offsets: those go through `offset`.
    template <class Value, class Offset>
    void MapValues(Value value, Offset offset) {
        if (!HasKeys()) constant = value(constant);
        for (Key& key : keys_) {
            key.value = value(key.value);
            key.previous.value = offset(key.previous.value);
            key.next.value = offset(key.next.value);
        }
    }

    // After a key was added or changed: makes its automatic handles and those of its neighbours anew and clamps its
    // own.
    bool UpdateKeyHandles(const MVKey& key);
    void SmoothKeyHandles(const MVKey& key);                     // when they are automatic
    void ClampKeyHandles(const MVKey& key);                      // no handle reaches past the next key
    bool SetKeyHandleMode(const MVKey& key, MVHandleMode mode);  // also of the keys to come
    bool SetEaseHandles(const MVKey& key);                       // slow on both sides of it

    // The selected keys of `source` with their handles, moved by `offset`. Without keys there: its constant.
    void PasteKeys(const MVKeyedValue& source, double offset);

private:
    size_t IndexOf(const MVKey& key) const;  // the number of keys when it is none of them

    std::vector<Key> keys_;
    MVKeyId lastId_ = 0;
};

extern template class MVKeyedValue<double>;
extern template class MVKeyedValue<int32_t>;
extern template class MVKeyedValue<MVPoint>;
extern template class MVKeyedValue<MVColor>;
extern template class MVKeyedValue<MVString>;
extern template class MVKeyedValue<MVVertices>;
extern template class MVKeyedValue<MVGradient>;

// The channels as numbers from 0 to 255, with the same keys.
void SplitColorChannels(const MVKeyedValue<MVColor>& color, MVKeyedValue<double>& red, MVKeyedValue<double>& green,
                        MVKeyedValue<double>& blue);
// Joins them again, whatever keys each of them has: the colour gets all of them.
void JoinColorChannels(const MVKeyedValue<double>& red, const MVKeyedValue<double>& green,
                       const MVKeyedValue<double>& blue, MVKeyedValue<MVColor>& color);
