#pragma once

#include "engine/base/Workers.h"
#include "engine/graphics/Texture.h"

#include <map>
#include <string>

namespace lumora {

/// An SVG that has been read, and can be drawn at any size.
class SvgPicture {
public:
    static bool IsSvg(std::string_view file);
    /// Throws std::runtime_error with the reason. Any thread.
    explicit SvgPicture(std::string_view file);
    glm::vec2 Size() const { return size; }
    /// To begin with, until somebody knows how large it is seen. Any thread.
    Image DrawFirst() const;

    /// With its longer side so many pixels long.
    Pending<JobResult<Image>> Draw(int side) const;
    /// Those who show it equally large share a texture.
    std::map<int, std::weak_ptr<Texture>> drawn;

private:
    glm::ivec2 SizeAt(int side) const;
    std::shared_ptr<const std::string> text;
    glm::vec2 size;
};

} // namespace lumora
