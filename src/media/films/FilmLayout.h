#pragma once

#include "engine/graphics/Mesh.h"
#include "foundation/storage/VideoAddresses.h"

#include <string_view>

namespace lumora {

/// How the frame of a panorama film holds the view all around.
struct FilmLayout {
    enum class Projection {
        Sphere,
        /// The front half alone.
        HalfSphere,
        /// Right, left and up above down, front and back.
        Cube,
        /// Left, front and right above down, back and up, which lie on their side; equal angles take equal room.
        EquiAngularCube
    };
    Projection projection = Projection::Sphere;
    StereoPacking stereo = StereoPacking::Mono;

    /// By the marks in its file's name: "_180", "_cube", "_eac"; "_tb" or "_orvex"; "_sbs", "_lr" or "_3dh".
    static FilmLayout OfName(std::string_view address);
    bool operator==(const FilmLayout&) const = default;

    /// Around the origin, a unit away. Its texture places count from the upper left of one eye's part.
    MeshPtr BuildMesh(glm::ivec2 frameSize) const;
    /// Scale and offset of that part. The left eye's is the upper or the left one.
    glm::vec4 PartOf(bool rightEye) const;
};

} // namespace lumora
