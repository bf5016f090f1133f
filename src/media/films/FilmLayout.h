#pragma once

#include "engine/graphics/Mesh.h"
#include "foundation/storage/VideoAddresses.h"

#include <string_view>

namespace lumora {

/// How the frame of a panorama film is divided into the view all around.
struct FilmLayout {
    enum class Projection {
        Sphere,
        /// The front half of the view.
        HalfSphere,
        /// In the upper row right, left and up; in the lower row down, front and back.
        Cube,
        /// In the upper row left, front and right; in the lower row down, back and up, turned on their side. Equal
        /// angles take equal room.
        EquiAngularCube
    };
    Projection projection = Projection::Sphere;
    StereoPacking stereo = StereoPacking::Mono;

    /// The layout by marks in the file's name: "_180", "_cube", "_eac"; "_tb" or "_orvex"; "_sbs", "_lr" or "_3dh".
    static FilmLayout OfName(std::string_view address);
    bool operator==(const FilmLayout&) const = default;

    /// A mesh around the origin, at a distance of one. Its texture places count from the upper left of one eye's part.
    MeshPtr BuildMesh(glm::ivec2 frameSize) const;
    /// Scale and offset of an eye's part in the texture. The left eye's part is the upper or the left one.
    glm::vec4 PartOf(bool rightEye) const;
};

} // namespace lumora
