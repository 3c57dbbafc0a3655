// Applies effects and masks to the image of an object. All their values are copied from the model, so that a thread
// can work while the composition is edited.
#pragma once

#include "corelib/threads/task_context.h"
#include "effects/nodes/chain.h"
#include "model/object.h"

class MVObjectEffects {
public:
    static bool AreOn(const MVObject& object);  // true if it has any effects or masks

    // `matrix` maps the object to the pixels of its image.
    static std::shared_ptr<const MVObjectEffects> Copy(const MVObject& object, double time, const MVMatrix& matrix,
                                                       double pixelScale);

    // Changes a premultiplied BGRA32 image. False: stopped, or out of memory; the image is then undefined.
    bool Apply(LTaskContext& task, LImageBuffer& image) const;

private:
    bool ApplyEffects(LTaskContext& task, LImageBuffer& image) const;
    bool RenderMasks(LTaskContext& task, LImageBuffer& masks) const;

    std::unique_ptr<const MVEffectList> effects_;
    std::unique_ptr<const MVMaskList> masks_;
    MVMatrix matrix_;
    double time_ = 0;
    MVEffectView view_;
};

bool LooksAlwaysTheSame(const MVObject& object);  // ignores the opacity

// The scale of an object: the sum of its sides in pixels, divided by 20,000.
double GetPixelScale(const MVRectangle& bounds, const MVMatrix& matrix);

// How far effects and masks extend beyond the object, in pixels, at most `most`.
int GetEffectMargin(const MVObject& object, double time, double pixelScale, int most);
