/*
 * Recognises SVG files and draws them at a wanted size, on the calling thread or on a worker.
 */
#include "images/SvgPicture.h"

#include "engine/base/Texts.h"
#include "engine/graphics/Svg.h"

namespace lumora {

bool SvgPicture::IsSvg(std::string_view file) {
    std::string_view start = Trim(WithoutBom(file.substr(0, 4096)));
    return start.starts_with('<') && start.find("<svg") != start.npos && !ContainsIgnoringCase(start, "<html");
}

SvgPicture::SvgPicture(std::string_view file, std::stop_token stop)
    : text(std::make_shared<const std::string>(Trim(WithoutBom(file)))), size(Svg::ReadSize(*text, std::move(stop))) {}

glm::ivec2 SvgPicture::SizeAt(int side) const {
    // 300 x 100 at side 512 becomes 512 x 171; a very thin picture keeps at least one pixel.
    return glm::max(glm::ivec2(glm::round(size * (float(side) / std::max(size.x, size.y)))), 1);
}

Image SvgPicture::DrawFirst(std::stop_token stop) const {
    glm::ivec2 pixels = SizeAt(int(std::clamp(std::max(size.x, size.y), 64.f, 512.f)));
    return Svg::Draw(*text, pixels.x, pixels.y, std::move(stop));
}

Pending<JobResult<Image>> SvgPicture::Draw(int side) const {
    // The job shares the text, and so doesn't need this object to live until it ends.
    return Workers::Run([text = text, pixels = SizeAt(side)](std::stop_token stop) {
        return Svg::Draw(*text, pixels.x, pixels.y, std::move(stop));
    });
}

} // namespace lumora
