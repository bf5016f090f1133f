#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "engine/ui/ScrollView.h"
#include "skin/SkinWorld.h"
#include "skin/reading/SkinHotspots.h"
#include "skin/types/SkinPicture.h"
#include "support/WebServer.h"
#include "ui/dialogs/ViewMessage.h"

namespace lumora {
namespace {

using State = SkinPicture::State;
constexpr glm::ivec3 red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255}, black{0};

std::string Png(glm::ivec3 colour, int width = 8, int height = 8) {
    Image image(width, height);
    for (size_t i = 0; i < image.pixels.size(); i++) image.pixels[i] = uint8_t(i % 4 == 3 ? 255 : colour[int(i % 4)]);
    return EncodePng(image);
}
const std::string blueSquare =
    "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 4 4'><rect width='4' height='4' fill='blue'/></svg>";

/// The tour is on a web server, which records the requests.
struct SkinPicturesTest : SkinWorld {
    SkinPicturesTest() {
        TourState::SetTour(Address::OfTour(server.Address()));
        SkinLoadState::skinPath = server.Address("/skin/");
    }
    static State StateOf(std::string_view id) { return Element(id).elementComponent->GetPictureState(); }
    void Settle() {
        world.Run(0.1);
        auto loads = [](auto& each) { return each->GetState() == State::Loading; };
        ASSERT_TRUE(world.StepUntil([&] {
            return std::ranges::none_of(SkinGlobals::SkinElements(), [&](auto& element) {
                return std::ranges::any_of(element->GetObject().template GetAllBelow<SkinPicture>(true), loads);
            });
        }));
        world.Step();
    }
    /// Coordinates are from the top left, as in skins.
    testing::AssertionResult Sees(int x, int y, glm::ivec3 colour) {
        return Shows(Display::Capture(), {x, 719 - y}, colour);
    }
    WebServer server;
};

TEST_F(SkinPicturesTest, APictureIsFoundWhereverItsExportHasPutIt) {
    server.Serve("/skin/source.png", {Png(red)});
    server.Serve("/images/exported.png", {Png(red)});
    server.Serve("/images/written.jpg", {Png(red)});
    server.Serve("/skin/pics.v2/formatted.webp", {Png(red)});
    server.Serve("/images/by_id.png", {Png(red)});
    server.Serve("/skin/vector.svg", {blueSquare});
    server.Serve("/skin/twin1.png", {Png(red)});
    server.Serve("/skin/cut.svg", {blueSquare.substr(0, 60)});
    const std::tuple<const char*, const char*, std::string, int, glm::ivec3> cases[] = {
        {"a", "image", "source.png", 0, red},       {"b", "button", "exported.png", 0, red},
        {"c", "image", "written.jpg", 2, red},      {"d", "image", "pics.v2/formatted", 2, red},
        {"By Id", "image", "other.png", 0, red},    {"e", "svg", "vector.svg", -1, blue},
        {"f", "image", ToBase64(Png(red)), 1, red}, {"g", "svg", ToBase64(blueSquare), -1, blue},
        {"h", "svg", "Inlined.svg", -1, blue},      {"Twin", "image", "twin1.png", 0, red},
        {"missing", "image", "gone.png", 0, black}, {"cut", "svg", "cut.svg", -1, black}};
    std::string elements;
    for (int y = 0; auto& [id, type, name, format, colour] : cases)
        elements += Xml(id, type,
                        fmt::format("<y>{}</y><image>{}</image><imageformat>{}</imageformat>", 40 * y++, name, format));
    std::string script;
    for (auto* name : {"inlined", "twin1"})
        script += fmt::format("els=me._{}__img=document.createElement('img');\nhs='data:image/svg+xml;base64,{}';\n",
                              name, ToBase64(blueSquare));
    Wear(elements, {}, script);
    Settle();

    for (int y = 0; auto& [id, type, name, format, colour] : cases) {
        EXPECT_EQ(StateOf(id), colour == black ? State::Failed : State::Shown) << id;
        EXPECT_TRUE(Sees(50, 20 + 40 * y++, colour)) << id;
    }
    EXPECT_TRUE(Sees(20, 220, black)) << "an SVG keeps its shape";
    for (auto& request : server.Requests()) EXPECT_FALSE(ContainsIgnoringCase(request.target, "inlined"));
    ASSERT_EQ(mistakes.size(), 2u);
    std::ranges::sort(mistakes);
    EXPECT_TRUE(mistakes[0].starts_with("The picture of the element \"cut\" (skin/cut.svg) is left out"))
        << mistakes[0];
    EXPECT_EQ(mistakes[0].find("404"), std::string::npos) << "it is there";
    EXPECT_NE(mistakes[1].find("\"missing\""), std::string::npos);
    EXPECT_FALSE(SkinLoadState::skinLoadingTextures);
}

TEST_F(SkinPicturesTest, NoNodeWaitsLongForAPictureThatHangsNorForOneThatIsGone) {
    server.Hang("/skin/never.png");
    std::string icon = Xml("icon", "image", "<image>never.png</image>");
    Wear(Xml("drawer", "container",
             "<visible>0</visible>" + Xml("list", "cloner",
                                          "<clonersource>table</clonersource><clonertitles>t|Row</clonertitles>"
                                          "<clonerdirection>vertical</clonerdirection>" +
                                              icon)));
    for (auto* tags : {"t", "_nop_"}) {
        Element("list").SetValue(tags);
        world.Run(0.1);
        EXPECT_EQ(SkinLoadState::skinLoadingTextures, Has("icon")) << tags;
    }

    Wear(icon);
    EXPECT_TRUE(SkinLoadState::skinLoadingTextures);
    world.Step(16);
    EXPECT_FALSE(SkinLoadState::skinLoadingTextures);
    EXPECT_TRUE(world.Logged("1 of the skin's pictures"));
}

TEST_F(SkinPicturesTest, AButtonShowsThePicturesThatItHasUnderThePointerAndWhilePressed) {
    for (auto [name, colour] : {std::pair("rest", red), {"over", green}, {"down", blue}})
        server.Serve(fmt::format("/skin/{}.png", name), {Png(colour)});
    std::string two = "<image>rest.png</image><imageover>over.png</imageover>";
    Wear(Xml("whole", "button", two + "<imageactive>down.png</imageactive>") +
         Xml("lacking", "button", two + "<imageactive>gone.png</imageactive><y>40</y>"));
    Settle();
    EXPECT_EQ(std::ranges::count(server.Requests(), "/skin/rest.png", &WebServer::Request::target), 1);

    for (auto [y, pressed] : {std::pair(20, blue), {60, green}}) {
        EXPECT_TRUE(Sees(50, y, red));
        world.input.MoveMouse({50, 720 - y});
        world.Run(0.1);
        EXPECT_TRUE(Sees(50, y, green));
        world.input.Press();
        world.Run(0.1);
        EXPECT_TRUE(Sees(50, y, pressed));
        world.input.Release();
        world.Step();
    }
    EXPECT_TRUE(Sees(50, 20, red));
}

TEST_F(SkinPicturesTest, AnExternalPictureIsScaledAlignedAndClipped) {
    server.Serve("/wide.png", {Png(red, 100, 50)});
    const std::tuple<const char*, int, bool, Rect> cases[] = {
        {"min", 4, false, {{0, 100}, {400, 200}}},        {"MIN", 8, true, {{300, 0}, {100, 50}}},
        {"max", 0, false, {{0, 0}, {800, 400}}},          {"none", 1, false, {{150, 350}, {100, 50}}},
        {"horizontal", 6, false, {{0, 0}, {400, 200}}},   {"vertical", 5, false, {{-400, 0}, {800, 400}}},
        {"something else", 2, true, {{0, 0}, {400, 400}}}};
    for (auto& [scaling, alignment, neverEnlarged, wanted] : cases) {
        Wear(Xml("photo", "external",
                 fmt::format(
                     "<y>320</y><width>400</width><height>400</height><url>wide.png</url><externalclip>1</externalclip>"
                     "<externalscaling>{}</externalscaling><externalalignment>{}</externalalignment>"
                     "<externalenlarge>{:d}</externalenlarge>",
                     scaling, alignment, neverEnlarged)));
        Settle();
        auto corners = Element("photo").GetObject().GetBelow<SkinPicture>()->Place().WorldCorners();
        EXPECT_LT(glm::distance(glm::vec2(corners[0]), wanted.min) + glm::distance(glm::vec2(corners[2]), wanted.Max()),
                  0.1f)
            << scaling;
        glm::vec2 inside = glm::clamp(wanted.Centre(), 10.f, 390.f);
        EXPECT_TRUE(Shows(Display::Capture(), inside, red)) << scaling;
        EXPECT_TRUE(Shows(Display::Capture(), {410, 200}, black)) << scaling;
        SkinGlobals::ResetSkin();
    }
}

TEST_F(SkinPicturesTest, AnExternalShowsItsLastAddressAloneAndMayLetGoWhileHidden) {
    server.Hang("/never.png");
    server.Serve("/large.png", {Png(green, 512, 512)});
    Wear(Xml("photo", "external", "<url>never.png</url><unloadonhide>1</unloadonhide>"));
    EXPECT_EQ(StateOf("photo"), State::Loading);
    Element("photo").SetValue("large.png", "0");
    Settle();
    EXPECT_TRUE(Sees(50, 20, green));

    size_t shown = Texture::TotalBytes();
    Element("photo").SetVisible(false);
    world.Step();
    EXPECT_LE(Texture::TotalBytes() + 512 * 512 * 4, shown);
    Element("photo").SetVisible(true);
    Settle();
    EXPECT_TRUE(Sees(50, 20, green));

    Element("photo").SetValue("file:///etc/hostname", "0");
    Settle();
    EXPECT_EQ(StateOf("photo"), State::Failed);
    server.Serve("/images/copied.png", {Png(red)});
    Element("photo").SetValue("file:///F:/photos/copied.png", "0");
    Settle();
    EXPECT_TRUE(Sees(50, 20, red));
    EXPECT_TRUE(world.Logged("Refused"));
}

TEST_F(SkinPicturesTest, WhoOpensAPictureThatIsMissingReadsSoEachTime) {
    ViewMessage::Build();
    Wear(Xml("frame", "external", "<url>gone.png</url>"));
    Settle();
    auto told = [] { return !ViewMessage::The().GetObject().GetAllBelow<Label>(false).empty(); };
    EXPECT_FALSE(told()) << "nobody has opened it";
    using Reach = GuidedSession::Reach;
    auto set = [this](Reach reach) {
        GuidedSession::Unsent action(reach);
        Element("frame").elementComponent->SetValue("gone.png", "");
        Settle();
    };
    for (Reach unasked : {Reach::Here, Reach::ByTour}) {
        set(unasked);
        EXPECT_FALSE(told()) << "a pointer has passed, or the tour does it by itself";
    }
    Element("frame").SetVisible(false);
    set(Reach::Everywhere);
    EXPECT_FALSE(told()) << "nobody would see the picture";
    Element("frame").SetVisible(true);
    for (int time = 0; time < 2; time++) {
        set(Reach::Everywhere);
        EXPECT_TRUE(told());
        world.Run(8);
        EXPECT_FALSE(told());
    }
    server.Serve("/gone.png", {Png(red)});
    Element("frame").elementComponent->SetValue("gone.png", "");
    Settle();
    EXPECT_EQ(StateOf("frame"), State::Shown);
    EXPECT_FALSE(told());
}

TEST_F(SkinPicturesTest, AHotspotsOwnPictureKeepsItsPixelsWhenTheViewZoomsUnlessItStandsInSpace) {
    server.Serve("/own.png", {Png(red)});
    Wear(Xml("look", "hotspot", Xml("own", "external", "<anchor>4</anchor><url>_custom</url>")));
    for (bool inSpace : {false, true}) {
        SkinGlobals::ResetHotspots();
        Record& hotspot = (TourState::open.hotspotsDict["n"] = {Record()}).front();
        for (auto [key, value] : {std::pair("id", "h"),
                                  {"skinid", "look"},
                                  {"type", "Normal"},
                                  {"customimage", "own.png"},
                                  {"customimagewidth", "256"},
                                  {"customimageheight", "128"},
                                  {"fov", "20"},
                                  {"use3D", inSpace ? "1" : "0"}})
            hotspot.Set(key, value);
        SkinGlobals::Build().StartRoutine(CreateSkinHotspots("n", 0));
        Settle();
        for (float fieldOfView : {70.f, 40.f}) {
            rig.SetFieldOfView(fieldOfView);
            world.Run(0.1);
            int half =
                inSpace ? int(360 * std::tan(glm::radians(10.f)) / std::tan(glm::radians(fieldOfView / 2))) : 128;
            EXPECT_TRUE(Sees(640 + half - 2, 360 + half / 2 - 2, red)) << inSpace << fieldOfView;
            EXPECT_TRUE(Sees(640 + half + 2, 360, black)) << inSpace << fieldOfView;
        }
    }
}

TEST_F(SkinPicturesTest, ANodeImageFollowsTheScriptsPatternOrItsIdAndHasCornersOfItsOwn) {
    server.Serve("/images/small_n3.webp", {Png(red)});
    server.Serve("/skin/node_image1_n3.jpg", {Png(green)});
    std::string corners = "<splitimageborderradius>1</splitimageborderradius>";
    for (int radius : {0, 20, 0, 0})
        corners += fmt::format("<imageborderradiussplitvalues>{}</imageborderradiussplitvalues>", radius);
    std::string node = "<nodeimagenodeid>n3</nodeimagenodeid><imageformat>1</imageformat>";
    Wear(Xml("My Thumb", "nodeimage", node + corners) + Xml("Node Image-1", "nodeimage", node + "<y>40</y>"), {},
         "els=me._my_thumb__img=document.createElement('img');\nsrc=basePath + \"images/small_\" + nodeId + "
         "\".webp\";\n");
    Settle();
    for (auto [x, y, colour] : {std::tuple(1, 1, red), {98, 1, black}, {98, 38, red}, {1, 38, red}, {50, 60, green}})
        EXPECT_TRUE(Sees(x, y, colour));
}

TEST_F(SkinPicturesTest, NodeImagesInAScrollAreaLoadWhenTheyComeNearItsView) {
    std::string thumbs;
    for (int i = 0; i < 30; i++) {
        server.Serve(fmt::format("/skin/t{0}_n{0}.png", i), {Png(red)});
        thumbs += Xml(fmt::format("t{}", i), "nodeimage",
                      fmt::format("<y>{}</y><nodeimagenodeid>n{}</nodeimagenodeid>", 40 * i, i));
    }
    Wear(Xml("area", "scrollarea", "<height>100</height><vertscrollbar>auto</vertscrollbar>" + thumbs));
    Settle();
    EXPECT_EQ(server.Requests().size(), 4u);
    Element("area").GetObject().GetBelow<ScrollView>()->SetNormalised({0, 0});
    world.Run(0.3);
    Settle();
    EXPECT_EQ(StateOf("t29"), State::Shown);
    EXPECT_EQ(StateOf("t15"), State::None);
}

} // namespace
} // namespace lumora
