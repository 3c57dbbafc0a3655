/*
 * Puts typed keyed values behind the common parameter interface, and gathers parameters and keys
 * from a tree of nodes. An edit is first checked against the value's type. Where the type rules it
 * out, false comes back and the keyed value isn't touched; otherwise the call goes on to
 * MVKeyedValue. CollectParameters walks the tree, and CollectKeys and CollectSelectedParameters
 * start from its list.
 */
#include "model/values/parameter.h"

#include <algorithm>
#include <iterator>

#include "model/time_math.h"

namespace {

// The node type is the only record of T at run time: PasteKeys and VisitParameter cast by it.
// VisitParameter takes a type it doesn't know for a double, so each T needs its own entry here.
template <class T>
constexpr MVNodeType kType = MVNodeType::None;
template <>
constexpr MVNodeType kType<double> = MVNodeType::Number;
template <>
constexpr MVNodeType kType<int32_t> = MVNodeType::Integer;
template <>
constexpr MVNodeType kType<MVPoint> = MVNodeType::Point;
template <>
constexpr MVNodeType kType<MVColor> = MVNodeType::Color;
template <>
constexpr MVNodeType kType<MVString> = MVNodeType::Text;
template <>
constexpr MVNodeType kType<MVVertices> = MVNodeType::VertexPath;
template <>
constexpr MVNodeType kType<MVGradient> = MVNodeType::Gradient;

// Refuses retiming, removing and handle modes for whole numbers. Adding, pasting and MapKeyTimes
// don't ask for it.
template <class T>
constexpr bool kKeysStay = kType<T> == MVNodeType::Integer;
template <class T>
constexpr bool kHasEase = kType<T> == MVNodeType::Number || kType<T> == MVNodeType::Point ||
                          kType<T> == MVNodeType::Color || kType<T> == MVNodeType::Gradient;

void CollectParametersOf(MVModelNode& node, std::vector<MVAnimationBase*>& to) {
    for (const auto& child : node.GetChildren()) {
        // A property that the node doesn't use is left out together with everything below it.
        if (!node.UsesProperty(child->Id())) continue;
        if (IsParameter(child->Type())) to.push_back(static_cast<MVAnimationBase*>(child.get()));
        if (IsGroup(child->Type())) CollectParametersOf(*child, to);
    }
}

}  // namespace

bool MVAnimationBase::HasSelectedKeys() const {
    // KeyList isn't const because it hands out changeable keys; the cast is sound as long as they
    // are only read here.
    return std::ranges::any_of(const_cast<MVAnimationBase*>(this)->KeyList(),
                               [](const MVKey& key) { return key.Has(MVKey::Selected); });
}

std::vector<double> MVAnimationBase::CopyKeyTimes() const {
    std::vector<double> times;
    for (const MVKey& key : const_cast<MVAnimationBase*>(this)->KeyList()) times.push_back(key.time);
    return times;
}

std::vector<int64_t> MVAnimationBase::CollectKeyMilliseconds(int64_t base) const {
    std::vector<int64_t> times;
    // The key's time is rounded before the base is added, so the sum is exact however large the
    // base is.
    for (const double time : CopyKeyTimes()) times.push_back(base + RoundToInteger(time));
    return times;
}

template <class T>
MVAnimatedValue<T>::MVAnimatedValue(MVPropertyId id, Range range, T constant)
    : MVAnimationBase(kType<T>, id, range), Keyed(std::move(constant)) {}

template <class T>
std::unique_ptr<MVModelNode> MVAnimatedValue<T>::Clone(MVCopy copy) const {
    return std::make_unique<MVAnimatedValue>(*this, copy);
}

template <class T>
bool MVAnimatedValue<T>::RetimeKey(const MVKey& key, double time) {
    return !kKeysStay<T> && Keyed::RetimeKey(key, time);
}

template <class T>
bool MVAnimatedValue<T>::RemoveKey(const MVKey& key) {
    return !kKeysStay<T> && Keyed::RemoveKey(key);
}

template <class T>
bool MVAnimatedValue<T>::RemoveSelectedKeys() {
    return !kKeysStay<T> && Keyed::RemoveSelectedKeys();
}

template <class T>
bool MVAnimatedValue<T>::SetKeyHandleMode(const MVKey& key, MVHandleMode mode) {
    return !kKeysStay<T> && Keyed::SetKeyHandleMode(key, mode);
}

template <class T>
bool MVAnimatedValue<T>::SetEaseHandles(const MVKey& key) {
    return kHasEase<T> && Keyed::SetEaseHandles(key);
}

template <class T>
bool MVAnimatedValue<T>::PasteKeys(const MVAnimationBase& source, double offset) {
    // The cast below relies on this check: equal node types mean the same T. True then means that
    // the types matched, even if the source had no keys.
    if (source.Type() != Type()) return false;
    Keyed::PasteKeys(static_cast<const MVAnimatedValue&>(source), offset);
    return true;
}

// The header declares these as extern, so the members defined above exist for these types only. A
// further type needs a line here and there, a kType and a case in VisitParameter.
template class MVAnimatedValue<double>;
template class MVAnimatedValue<int32_t>;
template class MVAnimatedValue<MVPoint>;
template class MVAnimatedValue<MVColor>;
template class MVAnimatedValue<MVString>;
template class MVAnimatedValue<MVVertices>;
template class MVAnimatedValue<MVGradient>;

std::vector<MVAnimationBase*> CollectParameters(MVModelNode& node) {
    std::vector<MVAnimationBase*> parameters;
    CollectParametersOf(node, parameters);
    return parameters;
}

std::vector<MVKeyReference> CollectKeys(MVModelNode& node) {
    std::vector<MVKeyReference> keys;
    for (MVAnimationBase* parameter : CollectParameters(node)) {
        // Stores the id instead of the key's address, so that FindKey can tell later whether the
        // key still exists.
        for (const MVKey& key : parameter->KeyList()) keys.push_back({parameter, key.id});
    }
    return keys;
}

std::vector<MVKeyReference> CopySelectedKeyReferences(std::span<const MVKeyReference> keys) {
    std::vector<MVKeyReference> selected;
    // Keys that were removed since are dropped, as FindKey returns null for them. Their parameter
    // must still exist, because it is asked.
    std::ranges::copy_if(keys, std::back_inserter(selected), [](const MVKeyReference& reference) {
        const MVKey* const key = reference.parameter->FindKey(reference.key);
        return key && key->Has(MVKey::Selected);
    });
    return selected;
}

void RemoveKeyReferencesOf(std::vector<MVKeyReference>& keys, const MVAnimationBase& parameter) {
    std::erase_if(keys, [&](const MVKeyReference& key) { return key.parameter == &parameter; });
}

std::vector<MVAnimationBase*> CollectSelectedParameters(MVModelNode& node) {
    std::vector<MVAnimationBase*> parameters = CollectParameters(node);
    std::erase_if(parameters, [](const MVAnimationBase* parameter) { return !parameter->HasSelectedKeys(); });
    return parameters;
}

// Stops at the first parameter with keys, without building a list. Unlike CollectParameters it
// doesn't ask UsesProperty, so keys of a property that isn't in use count too.
bool HasKeysBelow(const MVModelNode& node) {
    return std::ranges::any_of(node.GetChildren(), [](const auto& child) {
        return IsParameter(child->Type()) ? static_cast<const MVAnimationBase&>(*child).HasKeys()
                                          : IsGroup(child->Type()) && HasKeysBelow(*child);
    });
}
