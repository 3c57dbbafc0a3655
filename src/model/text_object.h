// Texts as objects: formatted, keyed, and animated character by character.
#pragma once

#include <array>
#include <optional>
#include <utility>

#include "model/object.h"
#include "model/text_layout.h"

class MVObjectText : public MVObject {
public:
    LFontDescription font = {.face = "Arial", .size = 20};  // for parts of the text without formatting
    MVTextAlign alignment = MVTextAlign::Left;
    // Where the aligned edge of the lines stays while keys change the text, in hundredths of a unit. Without it, all
    // texts begin at 0.
    std::optional<double> alignedEdge;
    MVTextAnimation::Mode animationMode = MVTextAnimation::None;

    bool layoutTimeLock = false;  // while the text is being edited: shows all of it, without its animation

    bool customName = false;  // false: the object is named after the first line of its text

    std::array<int32_t, 3> furtherLayout = {0, 1, 0};  // stored for other versions of the program
    bool layoutFlag = true;

    explicit MVObjectText(std::string name = {}, MVPoint position = {});
    MVObjectText(const MVObjectText& other, MVCopy copy);
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    void SetName(std::string name) override;
    void UpdateName();  // after a change of the text

    MVTextParameter& GetText() { return GetProperty<MVTextParameter>(MVPropertyId::Text, 4); }
    MVColorParameter& GetFillColor() { return GetProperty<MVColorParameter>(MVPropertyId::FillColor, 5); }
    MVColorParameter& GetStrokeColor() { return GetProperty<MVColorParameter>(MVPropertyId::StrokeColor, 6); }
    MVNumberParameter& GetStrokeWidth() { return GetProperty<MVNumberParameter>(MVPropertyId::StrokeWidth, 7); }
    const MVTextParameter& GetText() const { return GetProperty<MVTextParameter>(MVPropertyId::Text, 4); }
    const MVColorParameter& GetFillColor() const { return GetProperty<MVColorParameter>(MVPropertyId::FillColor, 5); }
    const MVColorParameter& GetStrokeColor() const {
        return GetProperty<MVColorParameter>(MVPropertyId::StrokeColor, 6);
    }
    const MVNumberParameter& GetStrokeWidth() const {
        return GetProperty<MVNumberParameter>(MVPropertyId::StrokeWidth, 7);
    }
    // TextAnimation to TextMotionEnd.
    MVNumberParameter& GetTextAnimParam(MVPropertyId id) { return GetProperty<MVNumberParameter>(id, PlaceOf(id)); }
    const MVNumberParameter& GetTextAnimParam(MVPropertyId id) const {
        return GetProperty<MVNumberParameter>(id, PlaceOf(id));
    }

    MVRectangle GetBoundsAtTime(double time) const override;
    MVRectangle GetExtent() const override;
    bool UsesProperty(MVPropertyId id) const override;  // those of the current animation

    // In hundredths of a unit. Valid until the next call; one thread at a time.
    const MVTextDrawing& LayoutAtTime(double time) const;
    void SwapDrawing(MVObjectText& other);  // so that the same text needn't be laid out again

private:
    static constexpr size_t PlaceOf(MVPropertyId id) {
        return 8 + static_cast<size_t>(id) - static_cast<size_t>(MVPropertyId::TextAnimation);
    }

    struct Layout {  // all values that determine the drawing
        MVString text;
        LFontDescription font;
        MVTextAlign alignment = MVTextAlign::Left;
        MVTextAnimation animation;
        std::optional<double> edge;
        double shift = 0;  // to the right

        bool operator==(const Layout&) const = default;
    };
    Layout GetLayout(double time) const;

    mutable Layout laidOut_;
    mutable MVTextDrawing drawing_;
};

// While it lives, a text is laid out without its animation: where it comes to rest, and with all letters. What is
// placed around a text for all times goes by this.
class MVFinishedText {
public:
    explicit MVFinishedText(MVObject& object) : text_(As<MVObjectText>(&object)) {
        if (text_) wasLocked_ = std::exchange(text_->layoutTimeLock, true);
    }
    ~MVFinishedText() {
        if (text_) text_->layoutTimeLock = wasLocked_;
    }
    MVFinishedText(const MVFinishedText&) = delete;
    MVFinishedText& operator=(const MVFinishedText&) = delete;

private:
    MVObjectText* const text_;  // null for other objects
    bool wasLocked_ = false;
};
