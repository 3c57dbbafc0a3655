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
    static std::shared_ptr<MVObjectEffects> Copy(const MVObject& object, double time, const MVMatrix& matrix,
                                                 const MVEffectView& view);

    // Some effects go by a small image of the whole object, which has to be set before Apply.
    static bool NeedMiniature(const MVObject& object);
    void SetMiniature(LImageBuffer image, double scale);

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

// The bounds that effects go by. A text has those of the finished one while it is typed.
MVRectangle GetEffectBounds(const MVObject& object, double time);

// `matrix` maps the object to pixels, `unit` is the height of its composition in pixels.
MVEffectView GetEffectView(const MVRectangle& bounds, const MVMatrix& matrix, double unit = 0);

// How far effects and masks extend beyond the object, in pixels, at most `most`.
int GetEffectMargin(const MVObject& object, double time, double pixelScale, int most);
