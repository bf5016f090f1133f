#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/video/VideoPlayer.h"
#include "media/films/FilmLayout.h"

namespace lumora {

/// Shows a film all around its object, behind everything else, to each eye its own part.
class PanoramaScreen : public Component {
public:
    /// Call this when the player has its first frame. `distance` is in metres.
    void Show(const VideoPlayer& player, const FilmLayout& layout, float distance);
    void Hide();
    bool IsShown() const { return !eyes.empty(); }
    void SetGrayscale(bool on);

private:
    std::vector<Ref<MeshRenderer>> eyes;
    bool grayscale = false;
};

} // namespace lumora
