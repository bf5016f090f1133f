#pragma once

#include "images/AnimImageService.h"

#include <optional>
#include <string_view>
#include <vector>

namespace lumora {

/// The places where a picture that a skin names may be found, the likeliest first. The skin's source keeps its pictures
/// in "skin/"; an export has them in its script, in "images/", or as Base64 instead of their names.
struct SkinPictureSources {
    /// The script's picture of that name, then the files. One with the ending `format` goes before the name as written.
    static SkinPictureSources Named(std::string_view name, std::string_view format = {});
    /// The files alone.
    static SkinPictureSources Files(std::string_view name, std::string_view format = {});
    /// A whole address, and nothing else.
    static SkinPictureSources At(Address address) { return {{{std::move(address)}}}; }
    /// Adds the sources that are not in the list yet, at its end.
    void Add(const SkinPictureSources& more);

    std::vector<ImageRequest> requests;
};

/// The picture's file, when an export has written it instead of a name.
std::optional<std::string> PictureInPlaceOfName(std::string_view name);
/// The form of an element's id that the authoring tool uses in the names of files.
std::string FileNameOfId(std::string_view id);

} // namespace lumora
