// Objects that are attached to others. Children follow their parent's motion at the times counted from their own
// origin, so both need the same one.
#pragma once

#include <unordered_map>

#include "model/composition.h"

// Gives the object another parent, or none. It stays in its place at the current time.
void AttachObject(const MVSourceComposition& composition, MVObject& object, MVTransform* parent);

// Keeps children on their parents while the times of objects change:
//
//   const MVAttachments attachments(composition);
//   object.origin += 1000;
//   attachments.Restore(composition);
class MVAttachments {
public:
    explicit MVAttachments(const MVSourceComposition& composition);
    void Add(const MVObject& child) { delays_[child.Serial()] = 0; }
    void AddCopy(const MVObject& copy, const MVObject& original);
    void ScaleSpeed(double factor);  // if that of the whole composition changes

    // Moves their origins, and returns the objects that it has changed. Bars and keys stay in place. Clips keep their
    // origin, where their source begins, and their parents take it over. If several clips of a parent begin at
    // different times, only some can follow it exactly.
    std::vector<MVObject*> Restore(const MVSourceComposition& composition) const;

private:
    struct Member {
        MVObject* object;
        const MVObject* parent;
        int64_t delay, wholeDelay;  // from the parent, and from the first object
    };
    std::vector<Member> ListFamily(MVObject& first) const;  // parents before their children

    // Between the origins of parents and children: 0, unless an older project was stored with another one.
    std::unordered_map<MVSerial, int64_t> delays_;
};
