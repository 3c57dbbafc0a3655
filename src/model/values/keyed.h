// A value that may change over time: a constant, or interpolated between keys.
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

using MVKeyId = uint32_t;  // identifies a key within its value, even after it was moved

// The common part of all keys.
struct MVKey {
    enum Flags : uint64_t { Selected = 1, Automatic = 2 };  // Automatic: the handles follow from the neighbours

    double time = 0;     // RetimeKey changes it, which keeps the keys in order
    uint64_t flags = 0;  // bits that we don't know are kept, too
    MVKeyId id = 0;

    bool Has(Flags flag) const { return flags & flag; }
    void Set(Flags flag, bool on = true) { flags = on ? flags | flag : flags & ~uint64_t{flag}; }
};

// The end of a handle, relative to its key. With an empty one ({0, T()}) the value changes linearly.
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

    T constant{};           // used if there are no keys
    uint64_t userData = 0;  // MVKey::Automatic: new keys get automatic handles. Other bits are kept, too

    MVKeyedValue() = default;
    explicit MVKeyedValue(T value) : constant(std::move(value)) {}

    T GetValueAtTime(double time) const;
    // For large values: returns a stored value without copying if possible, otherwise the interpolated one in `blend`.
    const T& GetValueAtTime(double time, T& blend) const;

    // Keys in order of time. Adding, removing and moving keys changes their addresses, so remember a key by its id.
    bool HasKeys() const { return !keys_.empty(); }
    bool Rests() const;  // true if all keys have the same value, but for rounding
    std::span<const Key> Keys() const { return keys_; }
    std::span<Key> Keys() { return keys_; }
    Key* FindKey(MVKeyId id);
    Key* FindKeyAtTime(double time);

    Key& SetKeyAtTime(T value, double time);    // changes the key at that time, or inserts one
    Key& InsertKey(T value, double time);       // after keys with the same time
    Key& AddKeyAtTime(double time);             // a new key gets the value at that time
    Key& AddKeyOnCurve(double time);            // the same, but the curve keeps its shape
    Key* SetValueAtTime(T value, double time);  // without keys it changes the constant and returns null

    // False if it isn't one of these keys. The value of the last removed key becomes the constant.
    bool RetimeKey(const MVKey& key, double time);
    bool RemoveKey(const MVKey& key);
    // False if none was selected; if all are removed, the first one leaves its value.
    bool RemoveSelectedKeys();
    void RemoveKeys() { keys_.clear(); }             // the constant stays
    void ReplaceKeys(std::vector<Key> keys);         // for file readers; keeps the given order
    void DropKeys(double time);                      // the constant becomes the value at that time
    void MapKeyTimes(double origin, double factor);  // t becomes (t - origin) * factor; the handles stay
    // Changes all values by `value`, and the ends of handles, which are relative, by `offset`.
    template <class Value, class Offset>
    void MapValues(Value value, Offset offset) {
        if (!HasKeys()) constant = value(constant);
        for (Key& key : keys_) {
            key.value = value(key.value);
            key.previous.value = offset(key.previous.value);
            key.next.value = offset(key.next.value);
        }
    }

    // Call it after adding or changing a key: updates its automatic handles and those of its neighbours, and clamps its
    // own.
    bool UpdateKeyHandles(const MVKey& key);
    void SmoothKeyHandles(const MVKey& key);                     // when they are automatic
    void ClampKeyHandles(const MVKey& key);                      // no handle reaches past the next key
    bool SetKeyHandleMode(const MVKey& key, MVHandleMode mode);  // also for new keys
    bool SetEaseHandles(const MVKey& key);                       // slow on both sides of it

    // The selected keys of `source` with their handles, moved by `offset`. Without keys there: its constant.
    void PasteKeys(const MVKeyedValue& source, double offset);

private:
    size_t IndexOf(const MVKey& key) const;  // the number of keys if it isn't one of them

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
// Joins the channels again. The colour gets the keys of all of them.
void JoinColorChannels(const MVKeyedValue<double>& red, const MVKeyedValue<double>& green,
                       const MVKeyedValue<double>& blue, MVKeyedValue<MVColor>& color);

// Sorts the times of keys, and adds some between them: with handles, values may swing past their keys.
void AddTimesBetween(std::vector<double>& times);
