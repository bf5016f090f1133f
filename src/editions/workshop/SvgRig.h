#pragma once

#include "engine/graphics/Image.h"
#include "engine/ui/Graphic.h"
#include "images/AnimImageService.h"

#include <string>
#include <vector>

namespace lumora {

/// A triangle with a red, a green and a blue corner. Shows whether a canvas draws anything at all.
class SvgSmokeProbeGraphic : public Graphic {
public:
    void Paint(CanvasPainter& painter) override;
    int populateCalls = 0;
};

/// Shows pictures in the world. Each has a row with every component that can show it. The first column is the
/// reference: a plain mesh without a canvas.
class SvgRig {
public:
    SvgRig(glm::vec3 position, float cellSize);
    ~SvgRig();
    SvgRig(const SvgRig&) = delete;

    void AddRow(const std::string& name, const ImageResult& image);
    /// Returns the new position.
    glm::vec3 MoveInFrontOf(const Camera& camera);

    /// One line for each part, with its state.
    std::vector<std::string> Describe() const;
    /// Draws all pictures again.
    void Repaint() const;
    /// The columns that look wrong, such as "solid, C: ImageView".
    std::vector<std::string> FindOdd() const;
    /// A picture of the rig, as a camera in front of it sees it.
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
