#pragma once

#include "engine/graphics/Texture.h"

#include <string>
#include <string_view>

namespace lumora {

/// A picture that a setting names, for the start of the program; null for none.
TexturePtr LoadEditionPicture(const std::string& file);

/// Makes the black view that covers everything while something changes. It is black at first. Call this once.
void BuildFadeOverlay();

/// A fade that is under way goes on from its present state, in the time that is left. Option "pano" shows the edition's
/// picture between two places; "remote" darkens the view behind a guide's tools.
void FadeToBlack(float seconds, float delay = 0, std::string_view option = {});
void FadeFromBlack(float seconds, float delay = 0, std::string_view option = {});

/// Puts the viewer into the tour, or into the dark void while a node is still loading.
void RevealPanorama();
/// Turns the rig so that the menu is where the viewer looks, or as the tour wants it.
void ReorientRig(bool menu);

} // namespace lumora
