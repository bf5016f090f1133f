#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The kind of a file, by its ending: in lower case, without the dot.
struct FileKinds {
    using Endings = std::vector<std::string_view>;

    static inline const Endings imageFormats{"jpeg", "jpg", "png", "gif", "webp"};
    static inline const Endings vectorFormats{"svg"};
    static inline const Endings videoFormats{"mp4", "m4v", "mkv", "mpg", "mpeg", "avi", "mov", "webm"};
    static inline const Endings audioFormats{"mp3", "ogg", "wav"};
    static inline const Endings pdfFormats{"pdf"};
    static inline const Endings modelFormats{"fbx", "obj", "gltf", "stl", "3mf", "zip", "glb"};
    static inline const Endings splatFormats{"splat", "pts", "las", "laz", "ply"};
    /// Added to a scene's name for the node of the right eye.
    static constexpr std::string_view stereoSuffix = "_lumo_stereo";

    static bool Is(const Endings& kind, std::string_view ending) {
        return std::find(kind.begin(), kind.end(), ending) != kind.end();
    }
    /// Whether files of this kind are shown or played.
    static bool IsKnown(std::string_view ending) {
        for (auto* kind : {&imageFormats, &vectorFormats, &videoFormats, &audioFormats, &pdfFormats, &modelFormats})
            if (Is(*kind, ending)) return true;
        return false;
    }
    /// The type for a report that is sent or for a page's files, by the ending with the dot.
    static std::string GetMimeType(std::string_view ending);
};

} // namespace lumora
