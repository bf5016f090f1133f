#pragma once

#include "engine/graphics/Image.h"
#include "engine/ui/Graphic.h"
#include "images/AnimImageService.h"

#include <string>
#include <vector>

namespace lumora {

/// A triangle with a red, a green and a blue corner: shows whether a canvas draws anything at all.
class SvgSmokeProbeGraphic : public Graphic {
public:
    void Paint(CanvasPainter& painter) override;
    int populateCalls = 0;
};

/// Pictures side by side in the world, each in a row with everything that can show it. The first column is the measure:
/// a plain mesh, without any canvas.
class SvgRig {
public:
    SvgRig(glm::vec3 position, float cellSize);
    ~SvgRig();
    SvgRig(const SvgRig&) = delete;

    void AddRow(const std::string& name, const ImageResult& image);
    /// Where it stands then.
    glm::vec3 MoveInFrontOf(const Camera& camera);

    /// How each part stands, a line each.
    std::vector<std::string> Describe() const;
    /// Has all of them painted anew.
    void Repaint() const;
    /// The columns that don't look as they should: "solid, C: ImageView".
    std::vector<std::string> FindOdd() const;
    /// What a camera before it sees.
    Image Photograph(int pixelsPerCell) const;

private:
    enum Column { Mesh, Plain, Sharp, Control, OwnLook, OwnCanvas, Triangle, Clipped, count };
    static const char* const titles[count];
    glm::vec3 PlaceOf(int column, size_t row) const;
    Rectangle& AddCanvas(const std::string& name, int column, size_t row);
    void AddGround(int row);
    void AddLabel(const std::string& text, glm::vec3 place);

    struct Part {
        std::string name;
        Ref<Graphic> graphic;
    };
    Ref<Object> root;
    float cellSize;
    std::vector<std::string> rows;
    std::vector<Part> parts;
};

} // namespace lumora
