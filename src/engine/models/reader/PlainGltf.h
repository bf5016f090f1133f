#pragma once

#include "engine/base/Json.h"

#include <nlohmann/json.hpp>

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace lumora {

/// Rewrites a glTF file as the library understands it. Programs that make such files smaller pack their lists, write
/// corners as small whole numbers, and pictures as WebP: of all that, the library knows nothing, and shows nothing.
/// Throws std::runtime_error, also where a file needs an extension that can't be shown.
class PlainGltf {
public:
    /// Gives the file with this name, empty if there is none.
    using Files = std::function<const std::string&(const std::string& name)>;
    /// The name under which the rewritten file asks for `numbers`.
    static constexpr const char* numbersName = "numbers-of-lumora.bin";

    PlainGltf(std::string file, Files files);

    std::string file, numbers;

private:
    void Rewrite();
    void RefuseUnknown() const;
    void NameWebPictures();
    void Unpack(Json& view);
    void WriteFloats(Json& accessor, bool isColour);
    void PlacePictures(Json& primitive);

    std::vector<float> ReadRows(const Json& accessor);
    void PointTo(Json& accessor, const std::vector<float>& floats);
    void AddNumbers(std::string_view bytes);
    std::string_view BytesOf(size_t buffer);
    /// The bytes that a view, or something like it, speaks of.
    std::string_view BytesOf(const Json& view);

    Files files;
    /// The second part of a binary file: its first buffer.
    std::string_view binary;
    std::map<size_t, std::string> embedded;
    Json gltf;
    /// The materials whose pictures have been placed.
    std::set<size_t> placed;
    bool rewritten = false;
    /// The number of the buffer that `numbers` is.
    size_t added = 0;
};

} // namespace lumora
