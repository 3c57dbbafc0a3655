/*
 * Converts amounts of ink to screen pixels with LCMS. The constructor builds transform_ from a
 * profile, or leaves it empty if it rejects the profile. The other methods pass it on as it is, so
 * it must exist before they are called. In builds without the library, all of them do nothing.
 */
#include "platform/ink_colours.h"

#ifdef HAVE_LCMS2

#include <algorithm>
#include <vector>

#include <lcms2.h>

namespace platform {

namespace {

struct Close {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};

}  // namespace

InkColours::InkColours(std::string_view profile) {
    if (profile.empty()) return;
    const std::unique_ptr<void, Close> inks(
        cmsOpenProfileFromMem(profile.data(), static_cast<cmsUInt32Number>(profile.size())));
    const std::unique_ptr<void, Close> screen(cmsCreate_sRGBProfile());
    if (!inks || cmsGetColorSpace(inks.get()) != cmsSigCmykData) return;
    // Printers are described by a table. This tag replaces it by calculations, of which a small file can hold so many
    // that they take minutes.
    if (cmsIsTag(inks.get(), cmsSigDToB1Tag)) return;
    // REV means that 255 is no ink and 0 is full ink. The profiles may be closed afterwards, as
    // the transform doesn't need them.
    transform_.reset(cmsCreateTransform(inks.get(), TYPE_CMYK_8_REV, screen.get(), TYPE_BGRA_8,
                                        INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_BLACKPOINTCOMPENSATION));
}

void InkColours::show(const uint8_t* paper, uint8_t* pixels, size_t count) const {
    cmsDoTransform(transform_.get(), paper, pixels, static_cast<cmsUInt32Number>(count));
}

void InkColours::addBlack(const uint8_t* black, size_t step, uint8_t* pixels, size_t count) const {
    std::vector<uint8_t> paper(count * 4);
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* const pixel = pixels + i * 4;
        // Pixels are stored as blue, green, red, but cyan, which absorbs red, comes first among
        // the inks. The pixel 10, 20, 30 with black 200 becomes 30, 20, 10, 200.
        const uint8_t left[] = {pixel[2], pixel[1], pixel[0], black[i * step]};
        std::copy_n(left, 4, &paper[i * 4]);
    }
    show(paper.data(), pixels, count);
}

void InkColours::Free::operator()(void* transform) const { cmsDeleteTransform(transform); }

}  // namespace platform

#else

namespace platform {

InkColours::InkColours(std::string_view) {}
void InkColours::show(const uint8_t*, uint8_t*, size_t) const {}
void InkColours::addBlack(const uint8_t*, size_t, uint8_t*, size_t) const {}
void InkColours::Free::operator()(void*) const {}

}  // namespace platform

#endif
