/*
 * Builds a grid in the world that shows pictures through several drawing routes, and judges from a
 * rendered image whether they agree. Everything hangs below one root object, so moving or
 * destroying the root takes the grid along. AddRow fills one row and records its canvas graphics
 * in a shared list, which the state report and the repaint walk through. The judgement instead
 * photographs the grid and compares cells, pixel by pixel, with the one in the first column.
 */
#include "editions/workshop/SvgRig.h"

#include "foundation/edition/EnumNames.h"
#include "images/ImageView.h"
#include "services/diagnostics/ProbeText.h"
#include "ui/look/Look.h"

namespace lumora {

namespace {

/// The size of a cell in units, and the distance between two cells in cells.
constexpr float cellUnits = 100, step = 1.5f;

/// The largest size that fits into a cell and keeps the picture's proportions.
glm::vec2 SizeInCell(const ImageResult& image) {
    // The longer side becomes 100 units and the other follows: a picture of 200 by 50 gets 100 by
    // 25.
    return image.size * (cellUnits / std::max(image.size.x, image.size.y));
}

template <class T> T& AddFitting(Rectangle& cell, const ImageResult& image) {
    return Rectangle::Create("Picture", cell, SizeInCell(image)).GetObject().Add<T>();
}

} // namespace

void SvgSmokeProbeGraphic::Paint(CanvasPainter& painter) {
    populateCalls++;
    Rect place = Place().Local();
    glm::vec2 low = place.min, high = place.min + place.size;
    // A vertex has nine numbers: three for the position, two for texture coordinates, left at
    // zero, and four for the colour. The triangle fills the lower left half of the rectangle.
    auto mesh = std::make_shared<lumora::Mesh>(lumora::Mesh::Data{.attributes = {3, 2, 4},
                                                                  .vertices = {low.x,  low.y,  0, 0, 0, 1, 0, 0, 1, //
                                                                               low.x,  high.y, 0, 0, 0, 0, 1, 0, 1, //
                                                                               high.x, low.y,  0, 0, 0, 0, 0, 1, 1},
                                                                  .indices = {0, 1, 2}});
    painter.AddMesh(mesh, std::make_shared<Material>("masked"), tint);
}

const char* const SvgRig::titles[] = {"A: mesh\n(reference)",
                                      "B: Picture",
                                      "C: ImageView",
                                      "D: control\n(no picture)",
                                      "E: ImageView\n(own material)",
                                      "F: ImageView\n(own canvas)",
                                      "G: bare Graphic\n(triangle probe)",
                                      "H: Clip\n(left half only)"};

SvgRig::SvgRig(glm::vec3 position, float cellSize) : root(Object::Create("SvgSmokeTestRig")), cellSize(cellSize) {
    root->SetPosition(position);
    AddGround(-1);
    for (int column = 0; column < count; column++)
        AddLabel(titles[column], glm::vec3(float(column) * step, 0.8f, 0) * cellSize);
}

SvgRig::~SvgRig() {
    if (root) root->Destroy();
}

// In the root's own space: rows go down, and column -1, left of the reference, holds the row
// names. With a cell size of 1, column 2 in row 1 lies at (3, -1.5, 0). The row is converted
// before the minus, because negating the unsigned number would wrap round.
glm::vec3 SvgRig::PlaceOf(int column, size_t row) const {
    return glm::vec3(float(column), -float(row), 0) * step * cellSize;
}

Rectangle& SvgRig::AddCanvas(const std::string& name, int column, size_t row) {
    Rectangle& canvas = Canvas::CreateInWorld(name, glm::vec2(cellUnits), cellSize / cellUnits, root.Get());
    canvas.GetObject().SetLocalPosition(PlaceOf(column, row));
    return canvas;
}

/// Adds a ground behind a row, so that it is readable on any background. -1: behind the titles.
void SvgRig::AddGround(int row) {
    // Counted in cells. The width of 9 * 1.5 = 13.5, centred at 4.5, reaches half a step past the
    // names and past the last column. The strip behind the titles spans heights 0.75 to 1.5, right
    // on top of the ground of row 0.
    constexpr float width = (count + 1) * step, behind = 0.05f;
    float height = row < 0 ? step / 2 : step;
    Object& object = Object::Create("Ground", *root);
    object.SetLocalPosition(glm::vec3((width - 3 * step) / 2, row < 0 ? height * 1.5f : -float(row) * step, behind) *
                            cellSize);
    object.SetLocalScale(glm::vec3(width, height, 1) * cellSize);
    auto& ground = object.Add<MeshRenderer>();
    ground.mesh = lumora::Mesh::Quad();
    ground.material = std::make_shared<Material>("colour");
    ground.material->Set("_Colour", Look::ink);
}

void SvgRig::AddLabel(const std::string& text, glm::vec3 place) {
    constexpr glm::vec2 size{140, 50};
    Rectangle& canvas = Canvas::CreateInWorld("Label", size, cellSize / cellUnits, root.Get());
    canvas.GetObject().SetLocalPosition(place);
    Look::AddText("Text", canvas, text, Look::small, Look::white, AlignX::Centre);
}

void SvgRig::AddRow(const std::string& name, const ImageResult& image) {
    size_t row = rows.size();
    rows.push_back(name);
    AddGround(int(row));
    AddLabel(name, PlaceOf(-1, row));

    // The reference is a mesh and not a Graphic, so it does not enter the parts, and Describe and
    // Repaint pass it by. Mesh means the column here, which is why the type is written as
    // lumora::Mesh.
    Object& board = Object::Create("A_" + name, *root);
    board.SetLocalPosition(PlaceOf(Mesh, row));
    board.SetLocalScale(glm::vec3(SizeInCell(image) / cellUnits, 1) * cellSize);
    auto& mesh = board.Add<MeshRenderer>();
    mesh.mesh = lumora::Mesh::Quad();
    mesh.material = std::make_shared<Material>("unlit");
    mesh.material->blend = Material::Blend::Transparent;
    mesh.material->Set("_Texture", image.texture);

    auto cell = [&](const char* letter, Column column) -> Rectangle& { return AddCanvas(letter + name, column, row); };
    auto add = [&](const char* letter, Graphic& graphic) { parts.push_back({letter + name, graphic}); };
    auto addView = [&](Rectangle& place) -> ImageView& {
        auto& view = AddFitting<ImageView>(place, image);
        view.Show(image);
        return view;
    };
    add("B_", AddFitting<Picture>(cell("B_", Plain), image).SetTexture(image.texture));
    add("C_", addView(cell("C_", Sharp)));
    add("D_", Look::AddPlate(Rectangle::Create("Plate", cell("D_", Control)).Fill(), 0, Colour(0.8f, 0.8f, 0.8f, 1)));
    add("E_", addView(cell("E_", OwnLook)).SetMaterial(std::make_shared<Material>("unlit")));
    Rectangle& inner = Rectangle::Create("Canvas", cell("F_", OwnCanvas)).Fill();
    inner.GetObject().Add<Canvas>().OverrideSorting(true);
    add("F_", addView(inner));
    add("G_", Rectangle::Create("ProbeGraphic", cell("G_", Triangle)).Fill().GetObject().Add<SvgSmokeProbeGraphic>());
    Rectangle& leftHalf = Rectangle::Create("MaskLeftHalf", cell("H_", Clipped)).SetAnchors({0, 0}, {0.5f, 1});
    leftHalf.GetObject().Add<Clip>();
    ImageView& clipped = addView(leftHalf);
    // Measured in the left half, its parent, whose right edge runs through that middle. The
    // picture thus lies where the other columns have it, and FindOdd can compare its visible half
    // with the reference.
    clipped.Place().SetAnchors({1, 0.5f}, {1, 0.5f}); // the middle of the cell
    add("H_", clipped);
}

glm::vec3 SvgRig::MoveInFrontOf(const Camera& camera) {
    constexpr float distance = 7;
    const Object& eye = camera.GetObject();
    // The rotation comes first, since Right() below must already give the new direction. Columns
    // -1 to 7 have their middle at 4.5 cells, half of column 6's place, so the shift centres the
    // rig with its names.
    root->SetRotation(LookRotation(eye.Forward(), eye.Up()));
    root->SetPosition(eye.Position() + distance * eye.Forward() - PlaceOf(count - 2, 0).x / 2 * root->Right());
    return root->Position();
}

std::vector<std::string> SvgRig::Describe() const {
    std::vector<std::string> lines;
    for (auto& [name, graphic] : parts) {
        if (!graphic) {
            lines.push_back(name + ": destroyed");
            continue;
        }
        auto* picture = dynamic_cast<Picture*>(graphic.Get());
        auto* probe = dynamic_cast<SvgSmokeProbeGraphic*>(graphic.Get());
        std::string more;
        if (picture && picture->GetTexture())
            more = fmt::format(" texture={}x{}", picture->GetTexture()->Width(), picture->GetTexture()->Height());
        if (probe) more = fmt::format(" populateCalls={}", probe->populateCalls);
        Canvas* canvas = Canvas::Of(graphic->GetObject());
        lines.push_back(fmt::format("{}: active={} rect={:.0f}x{:.0f} canvas={}{}", name,
                                    YesOrNo(graphic->ActiveAndEnabled()), graphic->Place().Size().x,
                                    graphic->Place().Size().y, canvas ? NameOf(canvas->GetKind()) : "NONE", more));
    }
    return lines;
}

// A graphic ends switched on, even if it was off before.
void SvgRig::Repaint() const {
    for (auto& part : parts) {
        if (!part.graphic) continue;
        part.graphic->SetEnabled(false);
        part.graphic->SetEnabled(true);
    }
}

Image SvgRig::Photograph(int pixelsPerCell) const {
    constexpr float away = 10;
    glm::vec2 cells(float(count) * step, float(rows.size()) * step);
    Object& object = Object::Create("Camera", *root);
    object.SetLocalPosition(glm::vec3(float(count - 1) * step / 2, -float(rows.size() - 1) * step / 2, -away) *
                            cellSize);
    auto& camera = object.Add<Camera>();
    camera.SetEnabled(false);
    camera.target =
        std::make_shared<RenderTarget>(int(cells.x * float(pixelsPerCell)), int(cells.y * float(pixelsPerCell)));
    // The window is given at distance 1, so dividing by the distance makes the view exactly as
    // large as the grid at the pictures' depth. FindOdd relies on this to find the cells.
    camera.SetWindow({-cells / 2.0f / away, cells / away});
    camera.farPlane = 2 * away * cellSize;
    camera.Render();
    Image seen = camera.target->Read();
    object.Destroy();
    return seen;
}

std::vector<std::string> SvgRig::FindOdd() const {
    // Here 16 and 96: a cell begins 16 pixels inside its step, and the next one follows 96 pixels
    // on. Both must keep to the framing in Photograph.
    constexpr int pixels = 64, gap = int(pixels * (step - 1)) / 2, pitch = int(pixels * step);
    /// Allowed average difference, out of 255: the edges of a picture differ a little when it was drawn in another
    /// size.
    constexpr int tolerance = 6;
    Image seen = Photograph(pixels);
    auto differ = [&seen](glm::ivec2 one, glm::ivec2 other, int width) {
        long difference = 0;
        for (int y = 0; y < pixels; y++)
            for (int x = 0; x < width; x++)
                for (int channel = 0; channel < 3; channel++)
                    difference += std::abs(seen.Pixel(one.x + x, one.y + y)[channel] -
                                           seen.Pixel(other.x + x, other.y + y)[channel]);
        // Compares sums instead of averages: a full cell counts as different above 6 * 3 * 64 * 64
        // = 73728.
        return difference > long(tolerance) * 3 * width * pixels;
    };
    std::vector<std::string> odd;
    for (size_t row = 0; row < rows.size(); row++) {
        // The image's y grows upwards while the rig's rows go down: with three rows, row 0 starts
        // at y = 2 * 96 + 16 = 208.
        glm::ivec2 reference(gap, int(rows.size() - 1 - row) * pitch + gap);
        auto check = [&](int column, bool likeReference, int width) {
            // Odd is a cell that differs though it should match, or matches though it should
            // differ.
            if (differ(reference, reference + glm::ivec2(column * pitch, 0), width) == likeReference)
                odd.push_back(fmt::format("{}, column {:c}", rows[row], char('A' + column)));
        };
        for (int column : {int(Plain), int(Sharp), int(OwnLook), int(OwnCanvas)}) check(column, true, pixels);
        check(Clipped, true, pixels / 2);
        // These two must differ. In a blank photograph all cells would agree with the reference,
        // and these checks would be the ones to report it.
        for (int column : {int(Control), int(Triangle)}) check(column, false, pixels);
    }
    return odd;
}

} // namespace lumora
