// What happens to an object after it was painted by itself: its effects, then its masks. All that they need is copied
// out of the model, so that a thread can work with it while the scene is edited.
#pragma once

#include "corelib/threads/task_context.h"
#include "effects/nodes/chain.h"
#include "model/object.h"

class MVObjectEffects {
public:
    static bool AreOn(const MVObject& object);  // any of them

    // `matrix` leads from the object to the pixels of its picture.
    static std::shared_ptr<const MVObjectEffects> Copy(const MVObject& object, double time, const MVMatrix& matrix,
                                                       double pixelScale);

    // Changes the picture, which is BGRA32 and premultiplied. False, with an undefined picture, when stopped or without
    // memory.
    bool Apply(LTaskContext& task, LImageBuffer& picture) const;

private:
    bool ApplyEffects(LTaskContext& task, LImageBuffer& picture) const;
    bool RenderMasks(LTaskContext& task, LImageBuffer& masks) const;

    std::unique_ptr<const MVEffectList> effects_;
    std::unique_ptr<const MVMaskList> masks_;
    MVMatrix matrix_;
    double time_ = 0;
    MVEffectView view_;
};

bool LooksAlwaysTheSame(const MVObject& object);  // but for its opacity

// How large an object is seen: the pixels of both its sides, in 20,000.
double GetPixelScale(const MVRectangle& bounds, const MVMatrix& matrix);

// How far effects and masks reach beyond what they are applied to, in pixels, up to `most`.
int GetEffectMargin(const MVObject& object, double time, double pixelScale, int most);
