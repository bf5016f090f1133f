/*
 * Takes the JSON out of a text or binary glTF file, unpacks its lists, turns small whole numbers
 * into floats, and writes the file anew only when something has changed. The new numbers gather in
 * `numbers`, which the JSON names as one more buffer, while the old buffers stay as they are. The
 * constructor does all the work through Rewrite. Views are unpacked first, because accessors are
 * read through them; then each primitive gets its floats and, after that, its placed picture
 * coordinates.
 */
#include "engine/models/reader/PlainGltf.h"

#include "engine/base/Digests.h"
#include "engine/base/Failure.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

#ifdef LUMORA_MESHOPTIMIZER
#include <meshoptimizer.h>
#endif

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <span>

namespace lumora {

namespace {

[[maybe_unused]] constexpr const char *packing = "EXT_meshopt_compression", *webPictures = "EXT_texture_webp",
                                      *moving = "KHR_texture_transform";
constexpr size_t fileHeader = 12;

void Demand(bool holds) {
    if (!holds) throw Failed(Failure::Kind::Damaged);
}

// The place is compared before it is subtracted, so a huge one can't wrap around. The bytes are
// copied because a number may lie at an address that doesn't suit its type.
template <class T> T ReadAt(std::string_view bytes, size_t place) {
    T value{};
    Demand(place <= bytes.size() && bytes.size() - place >= sizeof value);
    std::memcpy(&value, bytes.data() + place, sizeof value);
    return value;
}

/// One part of a binary file: the first is its text, and the second, if there is one, its first buffer.
std::string_view PartAt(std::string_view file, size_t place) {
    // The header holds the part's length and its kind, four bytes each. A part that isn't there
    // gives an empty view, and a length that reaches past the file's end is cut short.
    constexpr size_t header = 8;
    if (place + header > file.size()) return {};
    return file.substr(place + header, ReadAt<uint32_t>(file, place));
}

// Both parts are filled up to multiples of 4, the text with spaces and the buffer with zeros. The
// 28 bytes are the file's header of 12 and two part headers of 8: a text of 101 bytes and a buffer
// of 10 give 28 + 104 + 12 = 144.
std::string JoinParts(std::string text, std::string binary) {
    text.resize((text.size() + 3) / 4 * 4, ' ');
    binary.resize((binary.size() + 3) / 4 * 4);
    std::string file = "glTF";
    auto add = [&](uint32_t number) { file.append(reinterpret_cast<char*>(&number), sizeof number); };
    add(2), add(uint32_t(28 + text.size() + binary.size()));
    add(uint32_t(text.size())), file += "JSON" + text;
    // The length 4 is given because the text would otherwise end before its zero byte.
    add(uint32_t(binary.size())), file += std::string("BIN\0", 4) + binary;
    return file;
}

/// glTF's numbers for the types of numbers.
enum Kind { Byte = 5120, UnsignedByte, Short, UnsignedShort, Float = 5126 };

// The whole numbers of four bytes, 5124 and 5125, are refused. ReadRows calls this first, so
// ReadAsFloat meets no kind but the five listed.
size_t SizeOf(int kind) {
    Demand(kind == Float || (kind >= Byte && kind <= UnsignedShort));
    return kind == Float ? 4 : kind >= Short ? 2 : 1;
}

/// A whole number that is "normalised" stands for a part of 1.
float ReadAsFloat(std::string_view bytes, size_t place, int kind, bool normalised) {
    // The argument only tells the type. Signed types reach one step further below zero than above:
    // -128 / 127 would be less than -1, so it is raised to -1.
    auto read = [&]<class T>(T) {
        float value = ReadAt<T>(bytes, place);
        return normalised ? std::max(value / float(std::numeric_limits<T>::max()), -1.f) : value;
    };
    switch (kind) {
    case Byte: return read(int8_t());
    case UnsignedByte: return read(uint8_t());
    case Short: return read(int16_t());
    case UnsignedShort: return read(uint16_t());
    default: return ReadAt<float>(bytes, place);
    }
}

// The base colour comes first, which PlacePictures relies on. A material without the inner object
// is gone through twice, so `act` must bear seeing a picture again.
void ForEachPicture(Json& material, auto act) {
    for (Json* holder :
         {material.contains("pbrMetallicRoughness") ? &material["pbrMetallicRoughness"] : &material, &material})
        for (const char* name :
             {"baseColorTexture", "metallicRoughnessTexture", "emissiveTexture", "normalTexture", "occlusionTexture"})
            if (holder->contains(name)) act((*holder)[name]);
}

// With both gone, the picture uses set 0 unchanged, which is where PlacePictures puts the finished
// coordinates. If the transform stayed, it could be applied a second time.
void ForgetPlace(Json& picture) {
    picture.erase("texCoord");
    if (picture.contains("extensions")) picture["extensions"].erase(moving);
}

#ifdef LUMORA_MESHOPTIMIZER

// The decoders return 0 when they succeed. They expect fitting row sizes, so these are checked
// before each call. Any mode other than the two named is read as a list of triangles.
bool UnpackRows(std::string& rows, size_t count, size_t size, const std::string& mode, std::string_view packed) {
    auto bytes = reinterpret_cast<const unsigned char*>(packed.data());
    if (mode == "ATTRIBUTES")
        return size % 4 == 0 && meshopt_decodeVertexBuffer(rows.data(), count, size, bytes, packed.size()) == 0;
    if (size != 2 && size != 4) return false;
    if (mode == "INDICES") return meshopt_decodeIndexSequence(rows.data(), count, size, bytes, packed.size()) == 0;
    return count % 3 == 0 && meshopt_decodeIndexBuffer(rows.data(), count, size, bytes, packed.size()) == 0;
}

/// Some rows are packed in a form that has to be worked out once they are unpacked.
bool Filter(std::string& rows, size_t count, size_t size, const std::string& filter) {
    if (filter == "OCTAHEDRAL" && (size == 4 || size == 8))
        return meshopt_decodeFilterOct(rows.data(), count, size), true;
    if (filter == "QUATERNION" && size == 8) return meshopt_decodeFilterQuat(rows.data(), count, size), true;
    if (filter == "EXPONENTIAL" && size % 4 == 0) return meshopt_decodeFilterExp(rows.data(), count, size), true;
    // An unknown filter, or one whose row size doesn't fit, gives false, and Unpack then fails.
    return filter == "NONE";
}

#endif

} // namespace

PlainGltf::PlainGltf(std::string source, Files files) : file(std::move(source)), files(std::move(files)) {
    bool isBinary = file.starts_with("glTF");
    // The first version is written otherwise, and knows none of this.
    if (isBinary && ReadAt<uint32_t>(file, 4) != 2) return;
    std::string_view text = isBinary ? PartAt(file, fileHeader) : file;
    // The second part starts where the text ends: a text of 100 bytes starts at 12 + 8 = 20, so
    // the next header is at 120.
    if (isBinary) binary = PartAt(file, size_t(text.data() + text.size() - file.data()));
    gltf = Json::parse(text, nullptr, false);
    // What is wrong with a text that can't be read is the library's to tell.
    if (!gltf.is_object()) return;
    // Missing keys and values of the wrong type surface as the JSON library's exceptions, so the
    // steps below can use `at` and conversions without checks of their own.
    try {
        Rewrite();
    } catch (const Json::exception&) {
        Demand(false);
    }
    if (!rewritten) return;
    text = {};
    // Text that is not valid UTF-8 gets replacement characters here; by default the library would
    // throw.
    std::string written = gltf.dump(-1, ' ', false, Json::error_handler_t::replace);
    // `binary` points into the old `file`, so it is copied before `file` is replaced. Nothing
    // reads it afterwards.
    file = isBinary ? JoinParts(std::move(written), std::string(binary)) : std::move(written);
}

void PlainGltf::Rewrite() {
    RefuseUnknown();
    NameWebPictures();
    for (const char* list : {"buffers", "bufferViews", "accessors", "meshes"})
        if (!gltf.contains(list)) return;
    // This is the number that the new buffer will get. It has to be known before the first view
    // points there, though the buffer itself is added at the end, when its length is final.
    added = gltf["buffers"].size();
    for (Json& view : gltf["bufferViews"]) Unpack(view);
    for (Json& mesh : gltf["meshes"])
        for (Json& primitive : mesh.at("primitives")) {
            Json attributes = primitive.at("attributes");
            // Accessors can be shared by several primitives. Once rewritten they hold floats, and
            // colours have four numbers, so WriteFloats leaves them alone the next time.
            for (auto& [name, number] : attributes.items())
                if (!name.starts_with("JOINTS_") && !name.starts_with("WEIGHTS_") && !name.starts_with('_'))
                    WriteFloats(gltf["accessors"].at(number.get<size_t>()), name.starts_with("COLOR_"));
            PlacePictures(primitive);
        }
    // This waits until all primitives are done: several can share a material, and each needs its
    // transform and set number to place its own coordinates.
    for (size_t material : placed) ForEachPicture(gltf["materials"].at(material), ForgetPlace);
    if (numbers.empty()) return;
    gltf["buffers"].push_back({{"uri", numbersName}, {"byteLength", numbers.size()}});
    rewritten = true;
}

void PlainGltf::RefuseUnknown() const {
    constexpr std::array known{"KHR_draco_mesh_compression",
                               "KHR_mesh_quantization",
                               moving,
                               "KHR_lights_punctual",
                               webPictures,
#ifdef LUMORA_MESHOPTIMIZER
                               packing
#endif
    };
    // Only extensions that the file calls required count. Packed lists are among the known ones
    // only in builds with meshoptimizer, so other builds refuse files that require them.
    for (const Json& name : gltf.value("extensionsRequired", Json::array())) {
        auto needed = name.get<std::string>();
        // Without such a material's finer points, the model still has its shape and its colours.
        if (!needed.starts_with("KHR_materials_") && !std::ranges::count(known, needed))
            throw Failed(Failure::Kind::UnknownKind, fmt::format("it needs \"{}\", which can't be shown", needed));
    }
}

void PlainGltf::NameWebPictures() {
    if (!gltf.contains("textures")) return;
    // A texture that also names an ordinary picture keeps that one.
    for (Json& texture : gltf["textures"])
        if (!texture.contains("source") && texture.contains("extensions") &&
            texture["extensions"].contains(webPictures)) {
            texture["source"] = texture["extensions"][webPictures].at("source");
            rewritten = true;
        }
}

void PlainGltf::Unpack([[maybe_unused]] Json& view) {
#ifdef LUMORA_MESHOPTIMIZER
    if (!view.contains("extensions") || !view["extensions"].contains(packing)) return;
    Json packed = view["extensions"][packing];
    // `start` is noted before the rows are added, as the view has to point at their first byte.
    size_t count = packed.at("count"), size = packed.at("byteStride"), start = numbers.size();
    constexpr size_t largestRow = 256, most = 1 << 30;
    // Checked before memory is taken. Dividing keeps the product from overflowing: rows of 16
    // bytes may number at most 67,108,864.
    Demand(size > 0 && size <= largestRow && count <= most / size);
    std::string rows(count * size, '\0');
    // The extension has its own buffer, offset and length under the same keys as a view, so
    // BytesOf can read it like one.
    Demand(UnpackRows(rows, count, size, packed.at("mode"), BytesOf(packed)));
    Demand(Filter(rows, count, size, packed.value("filter", "NONE")));
    AddNumbers(rows);
    view.erase("extensions");
    view.update({{"buffer", added}, {"byteOffset", start}, {"byteLength", rows.size()}});
#endif
}

/// Leaves lists that the library unpacks itself, and those that only list what differs.
void PlainGltf::WriteFloats(Json& accessor, bool isColour) {
    // The library takes a colour without opacity for one that can't be seen.
    bool lacksOpacity = isColour && accessor.at("type") == "VEC3";
    if (accessor.at("componentType") == int(Float) && !lacksOpacity) return;
    if (!accessor.contains("bufferView") || accessor.contains("sparse")) return;
    std::vector<float> floats = ReadRows(accessor);
    if (lacksOpacity) {
        std::vector<float> colours;
        // A colour of 0.2, 0.4, 0.6 becomes 0.2, 0.4, 0.6, 1.
        for (size_t i = 0; i < floats.size(); i += 3)
            colours.insert(colours.end(), {floats[i], floats[i + 1], floats[i + 2], 1});
        floats = std::move(colours);
        accessor["type"] = "VEC4";
    }
    PointTo(accessor, floats);
}

// The bytes may lie in `numbers`, whose memory can move when it grows. So everything is copied out
// here before a caller adds to it.
std::vector<float> PlainGltf::ReadRows(const Json& accessor) {
    int kind = accessor.at("componentType");
    std::string type = accessor.at("type");
    Demand(type == "VEC2" || type == "VEC3" || type == "VEC4");
    // The row's length is the type's last character: "VEC3" gives 3.
    size_t numbersInRow = size_t(type.back() - '0'), size = SizeOf(kind), count = accessor.at("count");
    const Json& view = gltf["bufferViews"].at(accessor.at("bufferView").get<size_t>());
    std::string_view bytes = BytesOf(view);
    // Rows can have gaps: three shorts take 6 bytes but often start 8 apart. Without a stride they
    // follow each other directly.
    size_t place = accessor.value("byteOffset", size_t(0)), step = view.value("byteStride", numbersInRow * size);
    // Each row takes at least one byte, so a larger count must be wrong and is refused before
    // memory is reserved for it. ReadAt checks each number's place.
    Demand(step >= numbersInRow * size && count <= bytes.size());
    bool normalised = accessor.value("normalized", false);
    std::vector<float> floats;
    floats.reserve(count * numbersInRow);
    for (size_t i = 0; i < count; i++, place += step)
        for (size_t j = 0; j < numbersInRow; j++)
            floats.push_back(ReadAsFloat(bytes, place + j * size, kind, normalised));
    return floats;
}

void PlainGltf::PointTo(Json& accessor, const std::vector<float>& floats) {
    std::string_view bytes(reinterpret_cast<const char*>(floats.data()), floats.size() * sizeof(float));
    // The offset is the end of `numbers` before the floats are added, so this has to come before
    // AddNumbers.
    gltf["bufferViews"].push_back({{"buffer", added}, {"byteOffset", numbers.size()}, {"byteLength", bytes.size()}});
    AddNumbers(bytes);
    // These describe the old numbers. The floats are already normalised, and their limits may
    // differ.
    for (const char* old : {"normalized", "min", "max"}) accessor.erase(old);
    accessor.update({{"bufferView", gltf["bufferViews"].size() - 1}, {"byteOffset", 0}, {"componentType", int(Float)}});
}

/// The library places moved or enlarged pictures wrongly, which all have whose places are written as small numbers. One
/// set of places serves all pictures of a material.
void PlainGltf::PlacePictures(Json& primitive) {
    if (!primitive.contains("material")) return;
    size_t material = primitive["material"];
    Json picture;
    ForEachPicture(gltf.at("materials").at(material), [&](const Json& found) {
        if (picture.is_null()) picture = found;
    });
    if (picture.is_null()) return;
    Json change = picture.value("extensions", Json::object()).value(moving, Json::object());
    // A set named in the transform takes precedence over the picture's own.
    size_t set = change.value("texCoord", picture.value("texCoord", size_t(0)));
    std::string name = fmt::format("TEXCOORD_{}", set);
    if ((change.empty() && set == 0) || !primitive["attributes"].contains(name)) return;

    // This is a copy, because primitives with other materials may use the same accessor and need
    // it unchanged.
    Json accessor = gltf["accessors"].at(primitive["attributes"][name].get<size_t>());
    if (!accessor.contains("bufferView") || accessor.contains("sparse")) return;
    std::vector<float> places = ReadRows(accessor);
    Demand(accessor["type"] == "VEC2");
    auto scale = change.value("scale", std::array{1.f, 1.f}), offset = change.value("offset", std::array{0.f, 0.f});
    float turn = change.value("rotation", 0.f);
    // Scaled first, then turned, then moved. With a quarter turn alone, (1, 0) becomes (0, -1).
    for (size_t i = 0; i < places.size(); i += 2) {
        float x = places[i] * scale[0], y = places[i + 1] * scale[1];
        places[i] = std::cos(turn) * x + std::sin(turn) * y + offset[0];
        places[i + 1] = std::cos(turn) * y - std::sin(turn) * x + offset[1];
    }
    PointTo(accessor, places);
    // The size before the accessor is added is the number it will have.
    primitive["attributes"]["TEXCOORD_0"] = gltf["accessors"].size();
    gltf["accessors"].push_back(accessor);
    placed.insert(material);
}

// Filling up to 4 keeps each later start at a multiple of 4: 10 bytes take up 12. The view's
// length leaves out the filling.
void PlainGltf::AddNumbers(std::string_view bytes) {
    numbers += bytes;
    numbers.resize((numbers.size() + 3) / 4 * 4);
}

std::string_view PlainGltf::BytesOf(size_t buffer) {
    // This comes first because the new buffer is not in the JSON's list yet, and `at` would throw.
    if (buffer == added) return numbers;
    auto uri = gltf["buffers"].at(buffer).value("uri", std::string());
    if (uri.empty()) return binary;
    if (!uri.starts_with("data:")) return files(uri);
    // Decoded once and kept. A map doesn't move its entries, so views of earlier buffers stay
    // valid as others are added.
    auto [entry, isNew] = embedded.try_emplace(buffer);
    if (isNew) entry->second = FromBase64(std::string_view(uri).substr(uri.find(',') + 1)).value_or("");
    return entry->second;
}

std::string_view PlainGltf::BytesOf(const Json& view) {
    std::string_view bytes = BytesOf(view.at("buffer").get<size_t>());
    size_t start = view.value("byteOffset", size_t(0)), length = view.at("byteLength");
    // With 100 bytes and a start of 60, a length of 50 fails because only 40 are left. The first
    // check keeps the subtraction from wrapping.
    Demand(start <= bytes.size() && length <= bytes.size() - start);
    return bytes.substr(start, length);
}

} // namespace lumora
