/*
 * Holds one pointer to the catalogue, null until it is set, without owning it.
 */
#include "model/effect_catalogue.h"

namespace {

const MVEffectCatalogue* effectCatalogue = nullptr;

}  // namespace

const MVEffectCatalogue* GetEffectCatalogue() { return effectCatalogue; }

void SetEffectCatalogue(const MVEffectCatalogue* catalogue) { effectCatalogue = catalogue; }
