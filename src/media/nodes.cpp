#include "media/nodes.h"

namespace {

class PixelFormatNode : public LMediaFilter {
public:
    PixelFormatNode(LMediaSourceRef source, LPixelType type) : LMediaFilter(std::move(source)) {
        static_cast<LImageFormat&>(format_) = LImageFormat(type, format_.GetWidth(), format_.GetHeight());
        format_.SetPixelAspect(upstream_->GetFormat().GetPixelAspect());
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!LMediaFilter::ReadFrame(task, frame, timeoutMs)) return false;
        if (frame.image.GetType() == format_.GetType()) return true;
        LImageFormat wanted(format_.GetType(), frame.image.GetWidth(), frame.image.GetHeight());
        wanted.SetBottomUp(frame.image.GetFormat().IsBottomUp());
        LImageBuffer converted(wanted);
        if (!converted.HasPixels() || !converted.ConvertFrom(frame.image)) return false;
        frame.image = std::move(converted);
        return true;
    }
};

}  // namespace

LMediaSourceRef MakePixelFormatNode(LMediaSourceRef source, LPixelType type) {
    if (source->IsFailed() || source->GetFormat().GetType() == type) return source;
    return MakeCounted<PixelFormatNode>(std::move(source), type);
}
