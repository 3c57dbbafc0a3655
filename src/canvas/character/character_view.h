// Previews of characters for the character wizard.
#pragma once

#include <array>

#include "canvas/character/character.h"
#include "gui/paint/paint_control.h"

enum class LCharacterClip { Figure, Head };

// Paints the character centred and as large as possible.
void PaintCharacter(LPaintContext& context, const LCharacter& character, LCharacterClip clip, platform::Rect area);

// Shows the character. Call Invalidate after changing it.
class LCharacterView : public LPaintControl {
public:
    LCharacterView(const LCharacter& character, LCharacterClip clip) : character_(character), clip_(clip) {}

protected:
    void Paint(LPaintContext& context) override;

private:
    const LCharacter& character_;
    const LCharacterClip clip_;
};

// Shows the man and the woman side by side. A click or an arrow key selects one of them.
class MVCharacterPreview : public LPaintControl {
public:
    MVCharacterPreview() { isTabStop_ = true; }
    LCharacterBody GetChoice() const { return choice_; }

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    bool OnKeyDown(LKey key) override;

private:
    void Choose(LCharacterBody body);
    platform::Rect GetPlace(LCharacterBody body) const;

    LCharacterBody choice_ = LCharacterBody::Man;
};
