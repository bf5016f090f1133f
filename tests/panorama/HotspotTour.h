/*
 * Runs a small tour of two nodes frame by frame, without a window or a real headset, as the base
 * for tests of hotspots. The constructor puts the static state where a running tour would have it
 * and builds the camera, pointers, cube and session. A test then calls Add for its hotspots, Open
 * to load the node and wait until it is visible, and the pointer functions to act on it. What the
 * code under test asks of the session or the dialogs ends up as text in one list.
 */
#pragma once

#include "engine/graphics/Renderer.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Interface.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/HotspotMark.h"
#include "panorama/CubeBuilder.h"
#include "panorama/LoadTourData.h"
#include "panorama/MenuMark.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "support/FreshDevice.h"
#include "support/PlainTour.h"
#include "support/ScriptedHeadset.h"
#include "support/TestDisplay.h"
#include "ui/canvases/Fades.h"
#include "ui/look/PointerLooks.h"
#include "xr/devices/XRManager.h"

#include <gtest/gtest.h>

namespace lumora {

/// A hall and a garden with the hotspots that a test adds. The viewer has a screen of 1280 by 720. The class replaces
/// the tour session and notes what is requested from it.
class HotspotTour : public testing::Test, public Navigator, public Dialogs {
protected:
    using Values = std::initializer_list<std::pair<std::string, std::string>>;

    // The members are complete before this body runs, so the objects created here already have a
    // device to live in.
    HotspotTour() {
        Customization::Get().Load("lumora");
        LumoraConfig::Get().buildForBrand = XRDeviceBrand::Standalone;
        Preferences::Init();
        LanguageTools::Init();
        SplashController::splashFinished = SplashController::splashAndFadeFinished = true;
        SkinLoadState::ResetSkin();
        SkinLoadState::MarkSkinLoadSettled(false);
        StateManager::appState = AppState::Tour;
        // From here on, calls to the navigator and the dialogs arrive at this object. A later
        // PlugIn by another object takes its place.
        Navigator::PlugIn();
        Dialogs::PlugIn();
        // The pointers are attached to the rig, so it has to be built first.
        rig = BuildCameraRig();
        BuildPointers(rig);
        CubeBuilder::BuildHolders();
        BuildFadeOverlay();
        Object::Create("VRScript").Add<VRScript>();
        Object& session = Object::Create("TourManager");
        session.Add<LoadTourData>();
        session.Add<MenuMark>();
        TourState::tourXmlType = "pano2vr";
        tour.AddNode("hall", {120, 150, 130});
        tour.AddNode("garden", {60, 160, 60});
    }
    // This state is static and outlives the fixture. Without the reset the next test would start
    // in the middle of a tour.
    ~HotspotTour() override {
        StateManager::Reset();
        ResetStartupFlags();
    }

    // Unlike a request for a whole tour, which is just noted, a change of node is really carried
    // out by the loader.
    void OpenPanorama(std::string_view nodeId, std::string_view targetPan, bool reload) override {
        LoadTourData::OpenPanorama(std::string(nodeId), std::string(targetPan), reload);
    }
    // An entry is the address alone, or the address, " at " and the node if one is forced.
    void StartTour(const Address& tour, TourType, bool, std::string_view forceNode) override {
        asked.push_back(tour.Text() + std::string(forceNode.empty() ? "" : " at ") + std::string(forceNode));
    }
    void OpenLinkedTour(const Address& link, std::string_view node, std::function<void(const Failure&)>,
                        FindTour find) override {
        // The routine goes on after this call has returned, so it keeps its own string of the node
        // instead of a view that may have ended by then.
        LoadTourData::The().StartRoutine([=, this, node = std::string(node)]() -> Routine {
            Address found = link;
            HttpResponse file;
            if (find) co_await find(found, file);
            // A link whose search fails leaves no entry in the list.
            if (found && file.Ok()) StartTour(found, TourType::Storage, false, node);
        });
    }
    void ShowTourDialog() override { asked.emplace_back("menu"); }
    void ShowNearestMenu() override { ShowTourDialog(); }
    bool HasMenu() const override { return true; }
    // The message is the one argument that is noted. The functions passed along are not called, so
    // no button is ever pressed here.
    void ShowError(std::string_view message, std::string_view, float, std::function<void()>, std::function<void()>,
                   std::string_view) override {
        asked.emplace_back(message);
    }

    /// By default, the hotspot shows a text and is straight ahead.
    void Add(const std::string& id, Values values = {}, const std::string& node = "hall") {
        // Has to be called before the node opens, since the hotspots are built from these records.
        Record& record = TourState::open.hotspotsDict[node].emplace_back();
        for (auto& [key, value] : Values{{"id", id}, {"type", "Normal"}, {"x_mode", "none"}}) record.Set(key, value);
        // The test's values come last and replace the defaults: {"x_mode", "image"} wins over
        // "none".
        for (auto& [key, value] : values) record.Set(key, value);
    }
    void Open(const std::string& node = "hall") {
        LoadTourData::OpenPanorama(node);
        WaitFor(node);
    }
    // A failed ASSERT leaves this function but not the test that called it, which then runs on.
    void WaitFor(const std::string& node) {
        ASSERT_TRUE(world.StepUntil([&] {
            // The id changes before the extras are loaded and the fade is over. Hotspots can be
            // found and clicked once all three hold.
            return NodeState::currentNodeId == node && NodeState::extrasLoaded &&
                   StateManager::fadeState == FadeState::Visible;
        })) << node;
    }
    void PutOnHeadset() {
        // The pose is set before the start, so the first frames in the headset already have a head
        // position.
        script->next.head = Pose();
        XRManager::The().StartXR();
        ASSERT_TRUE(world.StepUntil([] { return XRManager::vrActive && !XRManager::The().InitInProgress(); }));
    }

    // Gives null for an unknown id. Mark and Words use the result unchecked, so they need a
    // hotspot of the open node.
    static HotspotVR* Find(std::string_view id) {
        for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
            if (hotspot->hotspotId == id) return hotspot;
        return nullptr;
    }
    static Object& Mark(std::string_view id) { return *Find(id)->GetObject().FindBelow("Mark"); }
    /// The visible words at a hotspot, joined by "|", without icons.
    static std::string Words(std::string_view id) {
        std::vector<std::string> words;
        for (Label* label : Find(id)->GetObject().GetAllBelow<Label>())
            if (label->Style().font != "Phosphor" && !label->Text().empty()) words.push_back(label->Text());
        return Join(words, "|");
    }

    /// Moves the mouse there and waits until all movements are over.
    void Point(const Object& target) {
        world.input.MoveMouse(OnScreen(target));
        world.Run(0.3);
    }
    void Click(const Object& target) {
        Point(target);
        Click();
    }
    void Click() {
        world.input.Press();
        // The frame in between lets the press be seen before the release comes.
        world.Step();
        world.input.Release();
        world.Run(0.55); // the next one is no double click
    }
    void PointAway() {
        world.input.MoveMouse({5, 5});
        world.Run(0.3);
    }
    // Uses the position of the object, not the middle of its corners, and the camera as it stands
    // at this moment.
    static glm::vec2 OnScreen(const Object& target) { return Camera::Main()->WorldToScreen(target.Position()); }

    TestDisplay display{1280, 720};
    FreshDevice world;
    Pointers pointers;
    Interface interface;
    // The test and the headset share this script, so what a test writes into it is what the
    // headset delivers next.
    std::shared_ptr<ScriptedHeadset> script = std::make_shared<ScriptedHeadset>();
    Headset headset{script};
    PlainTour tour;
    CameraRig rig;
    /// Everything that was requested: tours, "menu", and messages.
    std::vector<std::string> asked;
};

} // namespace lumora
