#pragma once

#include "engine/video/PictureDecoder.h"
#include "engine/video/VideoPlayer.h"

namespace lumora {

/// The frame that is shown, on the graphics card. It holds the planes as they are stored, and once asked for also a
/// picture in colours that is drawn from them.
class FilmTexture {
public:
    struct Shape {
        double pixelShape = 1;
        int quarterTurns = 0;
        VideoPlayer::AlphaPacking packing = VideoPlayer::AlphaPacking::None;

        /// The size at which a frame of this stored size is shown.
        glm::ivec2 Seen(glm::ivec2 stored) const;
    };

    /// Throws std::runtime_error for a film that is too large for the card.
    FilmTexture(const FilmFrame& first, const Shape& shape);
    void Show(const FilmFrame& frame);

    glm::ivec2 Size() const { return size; }
    const TexturePtr& Colours();
    void GivePlanes(Material& material) const;

private:
    Shape shape;
    glm::ivec2 size;
    std::vector<TexturePtr> planes;
    std::vector<glm::vec4> toColour;
    Material conversion{"film"};
    std::optional<RenderTarget> colours;
};

} // namespace lumora
