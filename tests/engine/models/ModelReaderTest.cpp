#include "engine/models/ModelReader.h"

#include "engine/base/Texts.h"
#include "engine/models/Model.h"
#include "support/TemporaryFolder.h"

#include <assimp/Exporter.hpp>
#include <assimp/Importer.hpp>
#include <assimp/postprocess.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

/// A tetrahedron: 1 unit to the right, 2 up and 3 to the front.
constexpr std::string_view wedge = "v 0 0 0\nv 1 0 0\nv 0 2 0\nv 0 0 3\nf 1 3 2\nf 1 2 4\nf 1 4 3\nf 2 3 4\n";

/// Written by hand, because the library's own binary FBX files lack the ends of lists and can't be read.
std::string WedgeAsBinaryFbx() {
    std::string file("Kaydara FBX Binary  \0\x1a\0\xe8\x1c\0\0", 27);
    auto raw = [](auto value) { return std::string(reinterpret_cast<char*>(&value), sizeof value); };
    auto text = [&](std::string value) { return "S" + raw(int(value.size())) + value; };
    auto id = [&](int64_t value) { return "L" + raw(value); };
    auto list = [&](char kind, auto values) {
        return kind + raw(std::array{int(values.size()), 0, int(sizeof values)}) + raw(values);
    };
    auto node = [&](std::string name, std::vector<std::string> values, std::function<void()> children = {}) {
        size_t start = file.size();
        file += raw(std::array{0, int(values.size()), int(Join(values, "").size())}) + char(name.size()) + name +
                Join(values, "");
        if (children) children(), file.append(13, '\0');
        file.replace(start, 4, raw(int(file.size())));
    };
    node("FBXHeaderExtension", {}, [&] { node("FBXVersion", {"I" + raw(7400)}); });
    node("Objects", {}, [&] {
        node("Geometry", {id(1), text("Wedge"), text("Mesh")}, [&] {
            node("Vertices", {list('d', std::array<double, 12>{0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3})});
            node("PolygonVertexIndex", {list('i', std::array{0, 2, ~1, 0, 1, ~3, 0, 3, ~2, 1, 2, ~3})});
        });
        node("Model", {id(2), text("Wedge"), text("Mesh")}, [&] { node("Version", {"I" + raw(232)}); });
    });
    node("Connections", {}, [&] { node("C", {text("OO"), id(2), id(0)}), node("C", {text("OO"), id(1), id(2)}); });
    return file.append(13, '\0');
}

struct ModelReaderTest : testing::Test {
    Path Export(const char* format, const char* ending) {
        Assimp::Importer importer;
        Path file = folder / fmt::format("wedge-{}.{}", format, ending);
        if (format == std::string_view("fbx")) return WriteFile(file, WedgeAsBinaryFbx()), file;
        // The library's own OBJ files have normals.
        if (format == std::string_view("obj")) return WriteFile(file, wedge), file;
        constexpr unsigned steps = aiProcess_Triangulate | aiProcess_JoinIdenticalVertices;
        const aiScene* scene = importer.ReadFileFromMemory(wedge.data(), wedge.size(), steps, "obj");
        WriteFile(file, ""); // some versions see a 3MF file where none is, and fail to replace it
        EXPECT_EQ(Assimp::Exporter().Export(scene, format, file.string()), AI_SUCCESS) << format;
        return file;
    }
    ModelData Read(const std::string& name, const std::string& file) {
        ModelReader reader;
        auto answer = reader.Begin(name, file);
        while (auto* wanted = std::get_if<std::string>(&answer))
            answer = reader.Supply(ReadFile(folder / Path(*wanted).filename().string()).value_or(""));
        return std::get<ModelData>(std::move(answer));
    }
    std::string WhyNot(const std::string& name, const std::string& file) try {
        return Read(name, file), "";
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    TemporaryFolder folder;
};

constexpr std::pair<const char*, const char*> formats[] = {
    {"fbx", "fbx"},  {"fbxa", "fbx"}, {"gltf2", "gltf"}, {"glb2", "GLB"}, {"obj", "obj"},    {"stl", "stl"},
    {"stlb", "stl"}, {"ply", "ply"},  {"plyb", "ply"},   {"3mf", "3mf"},  {"collada", "dae"}};

TEST_F(ModelReaderTest, EveryFormatGivesTheSameShapeInOurSpace) {
    for (auto [format, ending] : formats) {
        SCOPED_TRACE(format);
        Path file = Export(format, ending);
        ModelData data = Read(file.filename(), *ReadFile(file));
        ASSERT_EQ(data.parts.size(), 1u);
        EXPECT_EQ(data.parts[0].indices.size(), 12u);
        EXPECT_EQ(data.parts[0].hull.size(), 4u);
        Model model(data);
        // FBX uses centimetres, and 3MF here millimetres.
        float unit = ending == std::string_view("fbx") ? 0.01f : ending == std::string_view("3mf") ? 0.001f : 1;
        EXPECT_LT(glm::distance(model.BoundsMin() / unit, glm::vec3(-1, 0, 0)), 0.001f);
        EXPECT_LT(glm::distance(model.BoundsMax() / unit, glm::vec3(0, 2, 3)), 0.001f);
    }
}

TEST_F(ModelReaderTest, SidesWithoutNormalsAreFlatAlsoWhereTheyShareCorners) {
    for (auto [format, ending] : formats) {
        SCOPED_TRACE(format);
        Path file = Export(format, ending);
        ModelData::Part part = Read(file.filename(), *ReadFile(file)).parts.at(0);
        auto* corners = reinterpret_cast<ModelData::Vertex*>(part.vertices.data());
        for (size_t i = 0; i < part.indices.size(); i += 3) {
            auto at = [&](size_t corner) { return corners[part.indices[i + corner]]; };
            glm::vec3 facing =
                glm::normalize(glm::cross(at(1).position - at(0).position, at(2).position - at(0).position));
            // The shader makes a side flat that has no normals.
            for (size_t corner : {0, 1, 2})
                EXPECT_TRUE(at(corner).normal == glm::vec3(0) || std::abs(glm::dot(at(corner).normal, facing)) > 0.99f);
        }
    }
}

/// The wedge as programs write it that make files smaller: its size is a part of 3.
std::string SmallWedge(const std::string& corners, const std::string& more = "") {
    return R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],"nodes":[{"mesh":0,"scale":[3,3,3]}],
        "meshes":[{"primitives":[{"attributes":{"POSITION":0,"COLOR_0":1,"TEXCOORD_0":0,"TEXCOORD_1":3},"indices":2,"material":0}]}],
        "accessors":[{"bufferView":0,"componentType":5122,"normalized":true,"count":4,"type":"VEC3"},
                     {"bufferView":1,"componentType":5121,"normalized":true,"count":4,"type":"VEC3"},
                     {"bufferView":2,"componentType":5121,"count":12,"type":"SCALAR"},
                     {"bufferView":1,"componentType":5121,"normalized":true,"count":4,"type":"VEC2"}],
        "bufferViews":[)" +
           corners +
           R"(,{"buffer":1,"byteOffset":0,"byteLength":16,"byteStride":4},
                        {"buffer":1,"byteOffset":16,"byteLength":12}],
        "buffers":[{"uri":"data:application/octet-stream;base64,)"
           "oAE8AAAAq6wBPAAAAFRTAQ8AAACqqQEPAAAAqqkBAQAAAAEDAAAA/gAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA="
           R"(","byteLength":74},{"uri":"rest.bin","byteLength":60}],
        "materials":[{"pbrMetallicRoughness":{"baseColorTexture":{"index":0,"texCoord":1,
            "extensions":{"KHR_texture_transform":{"offset":[0.25,0],"scale":[2,1]}}}}}],
        "textures":[{"extensions":{"EXT_texture_webp":{"source":0}}}],"images":[{"uri":"bark.webp"}])" +
           more + "}";
}

TEST_F(ModelReaderTest, FilesThatWereMadeSmallerShowAllOfThemselves) {
    std::string colours, numbers("\0\2\1\0\1\3\0\3\2\1\2\3", 12);
    for (int i = 0; i < 4; i++) colours += std::string("\xff\0\0\0", 4);
    std::array<int16_t, 16> corners{0, 0, 0, 0, 10922, 0, 0, 0, 0, 21845, 0, 0, 0, 0, 32767, 0};
    WriteFile(folder / "rest.bin", colours + numbers + std::string(reinterpret_cast<char*>(corners.data()), 32));
    std::vector<std::string> files{SmallWedge(R"({"buffer":1,"byteOffset":28,"byteLength":32,"byteStride":8})",
                                              R"(,"extensionsRequired":["KHR_mesh_quantization","EXT_texture_webp"])")};
#if __has_include(<meshoptimizer.h>)
    files.push_back(SmallWedge(R"({"buffer":2,"byteLength":32,"byteStride":8,"extensions":{"EXT_meshopt_compression":{
        "buffer":0,"byteLength":74,"byteStride":8,"count":4,"mode":"ATTRIBUTES"}}})",
                               R"(,"extensionsRequired":["EXT_meshopt_compression"])"));
#endif
    for (auto& file : files) {
        SCOPED_TRACE(&file - files.data());
        ModelData data = Read("a.gltf", file);
        ASSERT_EQ(data.parts.size(), 1u);
        auto& corner = *reinterpret_cast<ModelData::Vertex*>(data.parts[0].vertices.data());
        EXPECT_EQ(corner.colour, glm::vec4(1, 0, 0, 1));
        EXPECT_EQ(corner.place, glm::vec2(2.25f, 1));
        ASSERT_EQ(data.pictures.size(), 1u);
        EXPECT_EQ(data.pictures[0].name, "bark.webp");
        Model model(data);
        EXPECT_LT(glm::distance(model.BoundsMin(), glm::vec3(-1, 0, 0)), 0.001f);
        EXPECT_LT(glm::distance(model.BoundsMax(), glm::vec3(0, 2, 3)), 0.001f);
    }
    EXPECT_EQ(WhyNot("a.gltf", SmallWedge("{}", R"(,"extensionsRequired":["KHR_texture_basisu"])")),
              "it is of an unknown kind (it needs \"KHR_texture_basisu\", which can't be shown)");
    EXPECT_EQ(WhyNot("a.gltf", SmallWedge(R"({"buffer":1,"byteOffset":50,"byteLength":32})")), "it is damaged");
}

TEST_F(ModelReaderTest, NumbersMayBeginWithTheirPoint) {
    ModelData data = Read("a.OBJ", "v .5 -.5 0\nv\t.25 .75 0\nv 0 0 .5\nvt .5 .5\nf 1/1 2/1 3/1\n");
    Model model(data);
    EXPECT_EQ(model.BoundsMin(), glm::vec3(-0.5f, -0.5f, 0));
    EXPECT_EQ(model.BoundsMax(), glm::vec3(0, 0.75f, 0.5f));
}

TEST_F(ModelReaderTest, WhatIsNoModelOrTooMuchIsRefusedWithAReason) {
    EXPECT_EQ(WhyNot("a.glb", ""), "it is damaged (it is empty)");
    EXPECT_TRUE(WhyNot("a.fbx", "Kaydara").starts_with("it is damaged ("));
    EXPECT_EQ(WhyNot("a.glb", "<html>not found</html>"), "it is of an unknown kind (it is a web page)");
    EXPECT_NE(WhyNot("a.obj", "OFF\n3 1 0\n0 0 0\n1 0 0\n0 1 0\n3 0 1 2\n"), "") << "a format that is not ours";
    EXPECT_EQ(WhyNot("a.obj", "v 0 0 0\nv 1 1 1\nv 2 1 0\nl 1 2\nl 2 3\n"), "it has no triangles");
    EXPECT_EQ(WhyNot("a.ply", "ply\nformat binary_little_endian 1.0\nelement vertex 2000000000\nproperty float x\n"
                              "property float y\nproperty float z\nend_header\n" +
                                  std::string(24, 'A')),
              "it is damaged (it claims more than it holds)");

    // A thousand triangles, shown four thousand times.
    WriteFile(folder / "zeros.bin", std::string(36000, '\0'));
    std::vector<std::string> nodes(4000, R"({"mesh":0})"), numbers;
    for (size_t i = 0; i < nodes.size(); i++) numbers.push_back(std::to_string(i));
    std::string crowd = R"({"asset":{"version":"2.0"},"buffers":[{"uri":"zeros.bin","byteLength":36000}],
        "bufferViews":[{"buffer":0,"byteLength":36000}],"meshes":[{"primitives":[{"attributes":{"POSITION":0}}]}],
        "accessors":[{"bufferView":0,"componentType":5126,"count":3000,"type":"VEC3"}],"scene":0,"nodes":[)" +
                        Join(nodes, ",") + R"(],"scenes":[{"nodes":[)" + Join(numbers, ",") + "]}]}";
    EXPECT_EQ(WhyNot("a.gltf", crowd), "it is too large (it has more than three million triangles)");
}

TEST_F(ModelReaderTest, AFileThatCrashesTheLibraryCostsOnlyItself) {
    std::string deep =
        "<COLLADA><library_visual_scenes><visual_scene id='a'><node id='b'><instance_node url='#b'/></node>"
        "</visual_scene></library_visual_scenes><scene><instance_visual_scene url='#a'/></scene></COLLADA>";
    EXPECT_EQ(WhyNot("a.dae", deep), "it is damaged (or too much work to read)");
    EXPECT_EQ(WhyNot("a.obj", std::string(wedge)), "");
}

} // namespace
} // namespace lumora
