#pragma once

#include "engine/base/Workers.h"
#include "engine/graphics/Texture.h"

#include <map>
#include <stop_token>
#include <string>

namespace lumora {

/// An SVG that has been read, and can be drawn at any size.
class SvgPicture {
public:
    static bool IsSvg(std::string_view file);
    /// Throws std::runtime_error with the reason. Any thread.
    explicit SvgPicture(std::string_view file, std::stop_token stop = {});
    glm::vec2 Size() const { return size; }
    /// A first drawing, for as long as it is not known how large the picture is shown. Any thread.
    Image DrawFirst(std::stop_token stop = {}) const;

    /// Draws the picture with `side` pixels on its longer side.
    Pending<JobResult<Image>> Draw(int side) const;
    /// Textures by their size: views that show the picture equally large share one.
    std::map<int, std::weak_ptr<Texture>> drawn;

private:
    glm::ivec2 SizeAt(int side) const;
    std::shared_ptr<const std::string> text;
    glm::vec2 size;
};

} // namespace lumora
