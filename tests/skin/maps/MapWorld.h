/*
 * Sets up a tour on a local web server and lets map tests fill it, work the map and look at the
 * result. The constructor changes state that the whole program shares: the navigator, the
 * preparation of web requests, the tour and the skin's path. A test then adds nodes, maps and
 * pictures and wears the element that Map describes. Positions are read from the live objects,
 * colours from a capture of the screen, and requests from the server's own list.
 */
#pragma once

#include "engine/net/Http.h"
#include "skin/logic/SkinActions.h"
#include "skin/maps/SkinElementMap.h"
#include "skin/pointers/HeardSkin.h"
#include "state/skin/SkinTriggers.h"
#include "state/tour/Navigator.h"
#include "support/ShownNode.h"
#include "support/WebServer.h"

namespace lumora {

/// A tour on the test's own server. Requests to map providers go there too: "https://host/path" arrives as
/// "/host/path".
struct MapWorld : HeardSkin, Navigator {
    MapWorld() {
        Navigator::PlugIn();
        // The lambda holds its own copy of the server's address, because it is called long after
        // this constructor has ended.
        Http::SetPreparation([own = server.Address()](HttpRequest& request) {
            const std::string& text = request.address.Text();
            if (text.starts_with("https://")) request.address = Address::OfProgram(own + text.substr(8));
        });
        TourState::SetTour(Address::OfTour(server.Address("/tour/")));
        SkinLoadState::skinPath = server.Address("/tour/skin/");
        TourState::ggInfoReady = true;
    }
    // The preparation is global. If it stayed, later requests would go to a server that is gone.
    ~MapWorld() override { Http::SetPreparation({}); }
    // The node is only noted and nobody goes there; a test that needs the change of node calls
    // Arrive.
    void OpenPanorama(std::string_view node, std::string_view, bool) override { opened.emplace_back(node); }

    using Values = std::initializer_list<std::pair<const char*, std::string>>;
    static void Put(Record& record, Values values) {
        for (auto& [key, value] : values) record.Set(key, value);
    }
    // Each node gets an entry of its own, as a place with one node for both eyes. The given values
    // are put after the title, so they can replace it.
    static void AddNode(const std::string& id, Values values = {}) {
        TourState::open.eyeNodePairs.push_back({id});
        Put(TourState::open.panoDict[id], {{"userdata_title", "Title of " + id}});
        Put(TourState::open.panoDict[id], values);
    }
    void Arrive(const std::string& node) {
        StandIn(node);
        // The id is set before the event, so that whoever hears the event and reads the id finds
        // the new node.
        SkinTriggers::data.nodeId = node;
        SkinEvents::InvokeEvent("nodechanged");
        world.Run(0.1);
    }
    // The picture has one colour throughout, so a small one will do for a tile or plan of any
    // size. Every fourth byte is the alpha, always opaque.
    void ServePicture(std::string path, glm::ivec3 colour, int side = 8) {
        Image picture(side, side);
        for (size_t at = 0; at < picture.pixels.size(); at++)
            picture.pixels[at] = at % 4 < 3 ? colour[int(at % 4)] : 255;
        server.Serve(std::move(path), {EncodePng(picture)});
    }

    /// A map of 400 by 300 in the middle of the screen.
    static std::string Map(std::string_view inner) {
        // The inner part comes last, so that a test can override the size or the controls given
        // here.
        return Xml("map", "map",
                   fmt::format("<anchor>4</anchor><width>400</width><height>300</height><mapcontrols>1</mapcontrols>{}",
                               inner));
    }
    static constexpr glm::vec2 middle{640, 360};
    static MapView& View() {
        auto* view = Element("map").GetObject().GetBelow<MapView>();
        if (!view) throw std::runtime_error("The map shows nothing");
        return *view;
    }
    /// The marker of a node; null while it is not visible.
    static SkinElement* Marker(const std::string& node) {
        Object* holder = View().GetObject().Child("MarkerHolder")->Child("*Marker-" + node);
        return holder ? holder->GetBelow<SkinElement>() : nullptr;
    }
    /// The marker's position, from the map's middle.
    static glm::vec2 PointOf(const std::string& node) {
        if (!Marker(node)) throw std::runtime_error("No marker is seen for " + node);
        return View().GetObject().ToLocal(Marker(node)->GetObject().Position());
    }
    void Act(const char* type, const char* value = "") {
        SkinActions::Run(Element("map"), {.type = type, .actionvalue = value, .actiontarget = "map"});
    }
    // Looks again step by step, since pictures take time to arrive. A distance below 5 counts as
    // the same colour: a red of 251 passes for 255, one of 250 does not. The point must lie on the
    // screen, as the pixel is read without a check here.
    testing::AssertionResult ComesToShow(glm::vec2 point, glm::ivec3 colour) {
        auto there = [&] {
            Image seen = Display::Capture();
            const uint8_t* pixel = seen.Pixel(int(middle.x + point.x), int(middle.y + point.y));
            return glm::distance(glm::vec3(pixel[0], pixel[1], pixel[2]), glm::vec3(colour)) < 5;
        };
        return world.StepUntil(there) ? testing::AssertionSuccess() : Shows(Display::Capture(), middle + point, colour);
    }
    size_t Asked(std::string_view part) const {
        return size_t(std::ranges::count_if(
            server.Requests(), [&](auto& request) { return request.target.find(part) != std::string::npos; }));
    }

    WebServer server;
    std::vector<std::string> opened;
    static constexpr glm::ivec3 red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255}, gold{255, 203, 71};
};

// As a macro it reports the line of the test that failed. The point is evaluated again for the
// message, so it must not change anything.
#define EXPECT_AT(point, x, y) EXPECT_LT(glm::distance(point, glm::vec2(x, y)), 1) << (point)[0] << ", " << (point)[1]

} // namespace lumora
