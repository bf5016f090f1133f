#include "LUMO-Zip/ZipArchiveService.h"
#include "engine/base/Json.h"
#include "engine/base/Workers.h"
#include "engine/models/Lighting.h"
#include "media/models/ModelMaterialCache.h"
#include "media/models/ModelWorld.h"
#include "support/WebServer.h"

#include <nlohmann/json.hpp>

namespace lumora {
namespace {

struct ModelLoaderTest : ModelWorld {
    /// Writes a cube whose material uses this picture.
    static void WritePainted(const Path& into, const std::string& picture) {
        WriteFile(into / "painted.obj", CubeFile("mtllib painted.mtl\nusemtl paint\n"));
        WriteFile(into / "painted.mtl", "newmtl paint\nmap_Kd " + picture + "\n");
    }
    /// The dominant colours of the left and the right half of a cube straight ahead.
    std::string Halves() {
        auto name = [](glm::ivec3 seen) {
            auto leads = [&](int i) { return seen[i] > std::max(seen[(i + 1) % 3], seen[(i + 2) % 3]) + 60; };
            return leads(0) ? "red" : leads(1) ? "green" : leads(2) ? "blue" : "grey";
        };
        return fmt::format("{} {}", name(Seen({360, 300})), name(Seen({440, 300})));
    }
    static constexpr glm::u8vec3 red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};
};

TEST(ModelOptionsTest, TheyAreFoundInADescriptionAndWhatIsWrongIsRefused) {
    auto options =
        ModelOptions::Parse(R"(text {"other":{"scale":9}} {"ModelOptions":{"worldvalues":true,"offsetX":"1.5","x":0,
        "collide":0,"color32":{"g":0},"weight":2}} more {"modeloptions":{"weight":3}})");
    EXPECT_TRUE(options.worldValues && !options.collide);
    EXPECT_EQ(glm::vec3(options.offsetX, options.scale, options.weight), glm::vec3(1.5f, 1, 3));
    EXPECT_EQ(options.color32, Colour(1, 0, 1, 1));
    EXPECT_EQ(ModelOptions::Parse(R"({"modeloptions":{"color":"#0000ff","color32":{"b":0}}})").color32,
              Colour(0, 0, 1, 1));
    for (auto [description, unknown] :
         {std::pair(R"({"distance": 3} {"modeloptions": {"scal": 2}})",
                    R"("distance" ("modeloptions" is missing around it), "scal" (is "scale" meant?))"),
          {R"({"modeloption": {"scale": 2}})", R"("modeloption" (is "modeloptions" meant?))"},
          {R"({'modeloptions': {'scale': 2}})", R"('modeloptions' (is "modeloptions" meant?))"},
          {R"(A {scale} of 1:20 {"note": {"scale": 2}})", ""}})
        EXPECT_EQ(ModelOptions::Parse(description).unknown, unknown);
    for (const char* wrong : {"5", R"({"scale":"large"})", R"({"scale":1,,})", R"({"gravity":[]})"})
        EXPECT_THROW(ModelOptions::Parse(fmt::format(R"({{"modeloptions":{}}})", wrong)), std::runtime_error) << wrong;
}

TEST_F(ModelLoaderTest, CopiesShareOneImportAndEachHasItsOwnPlaceAndColour) {
    WebServer server;
    server.ServeFolder(folder);
    Add(server.Address("/cube.obj"), R"("distance":3,"color":"#ff0000")");
    Add(server.Address("/cube.obj"), R"("distance":4,"offsetZ":1,"scale":2)", 90);
    Add(server.Address("/cube.obj"),
        R"("worldvalues":true,"offsetX":1,"offsetY":-2,"offsetZ":3,"angleZ":30,"brightness":2)", 45);
    auto models = Load();
    ASSERT_EQ(models.size(), 3u);
    EXPECT_LT(glm::distance(models[1]->Position(), glm::vec3(-4, 1, 0)), 0.001f);
    EXPECT_NEAR(models[1]->Forward().x, 1, 0.001) << "it faces the viewer";
    EXPECT_EQ(models[1]->LocalScale(), glm::vec3(2));
    EXPECT_LT(glm::distance(models[2]->Position(), glm::vec3(1, 3, -2)), 0.001f);
    EXPECT_NEAR(EulerAngles(models[2]->Rotation()).y, 30, 0.01);
    EXPECT_EQ(Lighting::Lamp(), 5);
    EXPECT_EQ(Halves(), "red red");
    EXPECT_EQ(models[1]->GetBelow<MeshRenderer>()->material->GetVector("_Colour"), Colour(1));

    auto& late = ModelLoader::The().LoadModel(server.Address("/cube.obj"), {});
    EXPECT_EQ(late.modelParent->GetBelow<MeshRenderer>()->mesh, models[0]->GetBelow<MeshRenderer>()->mesh);
    EXPECT_EQ(server.Requests().size(), 1u);
}

TEST_F(ModelLoaderTest, TheyEndWithTheirNodeAlsoWhileOnTheirWay) {
    for (int i = 0; i < 5; i++) Add("cube.obj");
    Enter("hall");
    device.Step();
    Enter("garden");
    Workers::Drain();
    device.Run(1);
    EXPECT_TRUE(ModelLoader::Controllers().empty());

    std::weak_ptr<Mesh> mesh = Load().at(0)->GetBelow<MeshRenderer>()->mesh;
    Customization::Get().appSettings.allowModels = false;
    EXPECT_TRUE(Load().empty());
    EXPECT_TRUE(mesh.expired());
}

TEST_F(ModelLoaderTest, OnlyAFewAreOnTheirWayAtOnce) {
    WebServer server;
    for (int i = 0; i < 9; i++) {
        std::string path = fmt::format("/{}.obj", i);
        server.Hang(path);
        Add(server.Address(path));
    }
    Enter("hall");
    ASSERT_TRUE(
        device.StepUntil([&] { return ModelLoader::Controllers().size() == 9 && server.Requests().size() >= 4; }));
    device.Run(1);
    EXPECT_EQ(server.Requests().size(), 4u);

    TourState::open.modelDict.clear();
    for (int i = 0; i < 9; i++) {
        WriteFile(folder / fmt::format("{}.obj", i), CubeFile());
        Add(fmt::format("{}.obj", i));
    }
    EXPECT_EQ(Load().size(), 9u) << "those that were called off hold no place";
}

TEST_F(ModelLoaderTest, OneThatKeepsItsReaderBusyHoldsUpNoOther) {
    // Each node contains the next one twice, which gives a trillion nodes.
    std::string nodes;
    for (int i = 0; i < 40; i++)
        nodes +=
            fmt::format("<node id='n{0}'><instance_node url='#n{1}'/><instance_node url='#n{1}'/></node>", i, i + 1);
    WriteFile(folder / "endless.dae",
              "<COLLADA><library_nodes>" + nodes +
                  "<node id='n40'/></library_nodes><library_visual_scenes><visual_scene id='a'><node id='b'>"
                  "<instance_node url='#n0'/></node></visual_scene></library_visual_scenes><scene>"
                  "<instance_visual_scene url='#a'/></scene></COLLADA>");
    Add("endless.dae");
    Add("cube.obj");
    Enter("hall");
    EXPECT_TRUE(device.StepUntil(
        [] {
            auto models = ModelLoader::Controllers();
            return models.size() == 2 && models[1]->modelParent;
        },
        60));
    EXPECT_TRUE(said.empty() && ModelLoader::IsLoading());
    Enter("garden");
}

TEST_F(ModelLoaderTest, WhatBothEyesNameStandsOnce) {
    TourState::open.eyeNodePairs = {{"hall", "garden"}};
    for (const char* eye : {"hall", "garden"}) Add("cube.obj", "", 0, eye);
    EXPECT_EQ(Load().size(), 1u);
}

TEST_F(ModelLoaderTest, WhatFailsIsToldOnceAndTheOthersStand) {
    WriteFile(folder / "broken.glb", "glTF and no more");
    WriteFile(folder / "broken.zip", "PK");
    for (const char* url : {"broken.glb", "broken.glb", "missing.fbx", "broken.zip", "../outside.obj"}) Add(url);
    Add("cube.obj", R"("scale":"large")");
    EXPECT_EQ(Load().size(), 1u);
    EXPECT_EQ(said.size(), 5u) << testing::PrintToString(said);
    EXPECT_TRUE(device.Logged("Refused") && device.Logged("[ModelLoader]"));
    EXPECT_NE(mistakes.find("(outside.obj) is left out: it lies outside"), mistakes.npos) << mistakes;
}

TEST_F(ModelLoaderTest, NothingIsToldInAPlaceThatDidNotLoadItself) {
    NodeState::ForgetTiles();
    NodeState::ExpectTiles(1);
    NodeState::TileFailed("there is none");
    Add("missing.fbx");
    Load();
    NodeState::ShowTiles();
    device.Run(1);
    EXPECT_TRUE(said.empty() && device.Logged("[ModelLoader]"));
}

TEST_F(ModelLoaderTest, AModelReadsNothingOutsideItsFolder) {
    WebServer server;
    server.ServeFolder(folder);
    WriteFile(folder / "secret.png", Png(red, red));
    std::string secret = folder / "secret.png";
    for (std::string home : {TourState::loadingXmlPath, server.Address()})
        for (std::string name :
             {secret, "file://" + secret, server.Address("/secret.png"), std::string("../secret.png"),
              std::string("a\\..\\..\\secret.png"), std::string("%2e%2e%2fsecret.png")}) {
            WritePainted(folder / "models", name);
            TourState::open.modelDict.clear();
            mistakes.clear();
            Add(home + "models/painted.obj");
            EXPECT_EQ(Load().size(), 1u);
            EXPECT_EQ(Halves(), "grey grey") << home << " " << name;
            EXPECT_NE(mistakes.find("\"secret.png\" is not in its folder"), mistakes.npos) << name << mistakes;
        }
    for (auto& request : server.Requests()) EXPECT_TRUE(request.target.starts_with("/models/")) << request.target;

    WritePainted(folder / "models", "C:\\Users\\keeper\\my paint.png");
    WriteFile(folder / "models/my paint.png", Png(green, blue));
    Load();
    EXPECT_EQ(Halves(), "green blue") << "the picture lies beside it, and is seen the right way round";
}

TEST_F(ModelLoaderTest, AnArchiveHoldsTheModelAndItsPictures) {
    WritePainted(folder / "packed/source", "Paint.png");
    WriteFile(folder / "packed/textures/paint.PNG", Png(blue, red));
    ZipArchiveService::CreateFromFolder(folder / "packed", folder / "model.zip", 6);
    Add("model.zip");
    Load();
    EXPECT_EQ(Halves(), "blue red");
    EXPECT_EQ(mistakes, "");
}

TEST_F(ModelLoaderTest, TheCacheSparesTheSecondLoadAndIsNeverStaleOrBroken) {
    if (!Texture::TakesCompressed()) GTEST_SKIP() << "this driver takes no compressed textures";
    WritePainted(folder, "paint.png");
    WriteFile(folder / "paint.png", Png(red, blue));
    Add("painted.obj");
    Load();
    Path cache = ModelMaterialCache::GetCachePath(TourState::loadingXmlPath + "painted.obj"),
         blob = cache / "blob_0.texcache";
    Json list = *ParseJson(ReadFile(cache / "cache_metadata.json").value_or("{}"));
    EXPECT_EQ(WriteJson(list["mappings"]), R"([{"materialIndex":0,"propertyName":"_BaseMap","blobId":0}])");

    WriteFile(blob,
              ModelMaterialCache::SerializeTextureCache(0, TextureData::From(DecodeImage(Png(green, green)), true)));
    Load();
    EXPECT_EQ(Halves(), "green green") << "the cache is shown, not the picture";

    WriteFile(folder / "paint.png", Png(blue, red));
    Load();
    EXPECT_EQ(Halves(), "blue red");

    auto whole = std::filesystem::file_size(blob);
    std::filesystem::resize_file(blob, whole - 1);
    Load();
    EXPECT_EQ(Halves(), "blue red");
    EXPECT_EQ(std::filesystem::file_size(blob), whole);

    WriteFile(folder / "paint.png", "no picture");
    EXPECT_EQ(Load().size(), 1u);
    EXPECT_FALSE(std::filesystem::exists(cache));
    EXPECT_NE(mistakes.find("\"paint.png\" is not shown"), mistakes.npos);
}

TEST(ModelMaterialCacheTest, KeysAndBlobsKeepTheirFormat) {
    for (auto [address, key] : {std::pair("", "00000017"), {"a", "0000032A"}, {"abc", "000BECEB"}})
        EXPECT_EQ(ModelMaterialCache::GetStableHash(address), key);
    using namespace std::string_literals;
    TextureData texture{std::string(130, 'n'), 4, 260, Texture::Format::BC3, false, "xy"};
    EXPECT_EQ(ModelMaterialCache::SerializeTextureCache(7, texture),
              "\7\0\0\0\x82\1"s + texture.name + "\4\0\0\0\4\1\0\0\14\0\0\0\0\0\0\0\0\2\0\0\0xy"s);
}

TEST_F(ModelLoaderTest, EachSideHasTheLightThatThePanoramaSendsFromThere) {
    WebServer server;
    server.Serve("/around.png", {Png(red, blue)});
    for (auto& [id, node] : TourState::open.panoDict) node.Set("tilevrurl", server.Address("/around.png"));
    Load();
    EXPECT_TRUE(server.Requests().empty()) << "no model, no light";

    Add("cube.obj", R"("distance":3,"angleZ":45,"brightness":0)");
    Load();
    EXPECT_EQ(Halves(), "red blue");
    server.Serve("/around.png", {.status = 404});
    Load();
    EXPECT_EQ(Halves(), "grey grey");
    EXPECT_GT(Seen({360, 300}).r, 80);
}

} // namespace
} // namespace lumora
