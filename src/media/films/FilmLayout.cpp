/*
 * Finds out from a film's name how its panorama is packed, and builds the mesh on which it is seen
 * from inside. OfName picks a projection and a stereo packing, BuildMesh makes a sphere or six
 * cube faces out of grids, and PartOf tells which part of the texture an eye gets. The mesh is the
 * same for both eyes, because its texture places cover one eye's part as 0 to 1 and PartOf moves
 * them into the frame.
 */
#include "media/films/FilmLayout.h"

#include "engine/base/Texts.h"

namespace lumora {

namespace {

/// Adds a grid for a part of the frame. `direction` turns a point of it, from -1 to 1 to the right and down, into a
/// direction in the view.
template <class F> void AddFilmPatch(Mesh::Data& mesh, const Rect& part, glm::ivec2 cells, F direction) {
    // A vertex is five floats, three for the point and two for the texture. Counting from `first`
    // lets several patches share one mesh.
    auto first = uint32_t(mesh.vertices.size() / 5), row = uint32_t(cells.x + 1);
    for (int y = 0; y <= cells.y; y++)
        for (int x = 0; x <= cells.x; x++) {
            glm::vec2 within = glm::vec2(x, y) / glm::vec2(cells), place = part.min + within * part.size;
            glm::vec3 point = direction(2.0f * within - 1.0f);
            mesh.vertices.insert(mesh.vertices.end(), {point.x, point.y, point.z, place.x, place.y});
            uint32_t here = first + y * row + x;
            // The last column and the last row of points only close the cells before them and
            // start none.
            if (x < cells.x && y < cells.y)
                mesh.indices.insert(mesh.indices.end(),
                                    {here, here + 1, here + row, here + 1, here + row + 1, here + row});
        }
}

void AddFilmSphere(Mesh::Data& mesh, int degrees) {
    constexpr int degreesPerCell = 4;
    // A full sphere gets 90 by 45 cells, a half one 45 by 45.
    AddFilmPatch(mesh, {{0, 0}, {1, 1}}, glm::ivec2(degrees, 180) / degreesPerCell, [degrees](glm::vec2 at) {
        // With 360 degrees, `at` = (0.5, 0) gives a yaw of 90 degrees and so the point (1, 0, 0),
        // straight to the right. Pitch grows downwards like the frame, hence the minus before its
        // sine.
        float yaw = glm::radians(at.x * degrees / 2), pitch = glm::radians(at.y * 90);
        return glm::vec3(std::sin(yaw) * std::cos(pitch), -std::sin(pitch), std::cos(yaw) * std::cos(pitch));
    });
}

void AddFilmCube(Mesh::Data& mesh, bool equiAngular, glm::vec2 pixel) {
    struct Face {
        glm::vec3 middle, right, down;
    };
    constexpr glm::vec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    const Face right{x, -z, -y}, left{-x, z, -y}, front{z, x, -y};
    // The order is that of the parts in the frame, by rows: index 4 lies in the lower row, middle
    // column. Each face names its middle and the directions in which its picture runs right and
    // down.
    const Face plain[] = {right, left, {y, x, z}, {-y, x, -z}, front, {-z, -x, -y}};
    const Face turned[] = {left, front, right, {-y, -z, -x}, {-z, y, -x}, {y, z, -x}};
    // A pixel is left out along the edges of each face: its neighbour in the frame belongs to another face, and would
    // shine in.
    constexpr glm::vec2 size{1 / 3.0f, 1 / 2.0f};
    for (int i = 0; i < 6; i++) {
        const Face& face = (equiAngular ? turned : plain)[i];
        Rect part{glm::vec2(i % 3, i / 3) * size + pixel, size - 2.0f * pixel};
        // A plain face is flat and evenly spaced, so one cell is enough. The equi-angular one is
        // curved in its spacing and needs many.
        AddFilmPatch(mesh, part, glm::ivec2(equiAngular ? 24 : 1), [&](glm::vec2 at) {
            // The edges stay at 1, since the tangent of 45 degrees is 1, but 0.5 moves to about
            // 0.41.
            if (equiAngular) at = glm::tan(at * glm::radians(45.0f));
            // The corners of the cube are the square root of 3 away from its middle, so this puts
            // them at a distance of one and the rest of each face nearer.
            return (face.middle + at.x * face.right + at.y * face.down) / std::sqrt(3.0f);
        });
    }
}

} // namespace

FilmLayout FilmLayout::OfName(std::string_view address) {
    // "films/Reef_180_TB.mp4?x=1" becomes "reef_180_tb.mp4", which is a half sphere with the left
    // eye above. Marks in folders or in the query do not count.
    std::string name = LowerAscii(address.substr(0, address.find('?')));
    // Without a slash the search gives `npos`, and adding 1 wraps to 0, so nothing is erased.
    name.erase(0, name.find_last_of("/\\") + 1);
    auto has = [&](auto... marks) { return ((name.find(marks) != name.npos) || ...); };
    StereoPacking stereo = has("_tb", "_orvex")         ? StereoPacking::TopBottom
                           : has("_sbs", "_lr", "_3dh") ? StereoPacking::LeftRight
                                                        : StereoPacking::Mono;
    if (has("_180")) return {Projection::HalfSphere, stereo};
    // Cube layouts leave the stereo packing at Mono, whatever other marks the name has.
    if (has("_cube")) return {Projection::Cube};
    if (has("_eac")) return {Projection::EquiAngularCube};
    return {Projection::Sphere, stereo};
}

MeshPtr FilmLayout::BuildMesh(glm::ivec2 frameSize) const {
    Mesh::Data mesh;
    if (projection == Projection::Sphere || projection == Projection::HalfSphere)
        AddFilmSphere(mesh, projection == Projection::Sphere ? 360 : 180);
    else
        AddFilmCube(mesh, projection == Projection::EquiAngularCube, 1.0f / glm::vec2(frameSize));
    return std::make_shared<Mesh>(std::move(mesh));
}

glm::vec4 FilmLayout::PartOf(bool rightEye) const {
    // For TopBottom this is (0, 0.5): both eyes get the scale (1, 0.5), and the right one starts
    // at (0, 0.5). For Mono it is zero, and both see the whole frame.
    glm::vec2 second(stereo == StereoPacking::LeftRight ? 0.5f : 0, stereo == StereoPacking::TopBottom ? 0.5f : 0);
    return {1.0f - second, rightEye ? second : glm::vec2(0)};
}

} // namespace lumora
