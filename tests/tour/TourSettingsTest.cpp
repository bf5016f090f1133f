/*
 * Opens tours whose settings lie beside them on a local web server and checks the overlays,
 * buttons and menus read from there, and that a later tour inherits none of them. OpenTour resets,
 * sets the new address and only then raises the event for the loaded configuration. The settings
 * arrive some steps later, so each test steps the device until a flag or a log line shows that
 * they were dealt with.
 */
#include "tour/TourSettings.h"

#include "foundation/ports/StateManager.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

// The style stands between the two buttons because it applies to those after it: first keeps the
// default text colour, second becomes red with black text.
constexpr const char* file = "\xEF\xBB\xBF"
                             R"(<?xml version="1.0"?><all><toursettings>
    <overlay id="top">
        <image id="logo" filename="logo.png"/>
        <textbutton id="first" enabled="1" anchor="8" x="10.5" y="20" width="90" height="30" text="Go" action="go"/>
        <buttonstyle color="FF0000"/>
        <textbutton id="second" enabled="true"/>
    </overlay>
    <menu type="categories" direction="vertical" samevariationonly="1">
        <fields nodes="indoors"/>
        <buttons spacing="4"><button label="Rooms" includetag="room" variation="night"/></buttons>
    </menu>
</toursettings></all>)";

class TourSettingsTest : public testing::Test {
protected:
    TourSettingsTest() { Customization::Get().appSettings.tourSettingsFile = "settings.xml"; }
    // The static appState is changed by a test and would otherwise carry over.
    ~TourSettingsTest() { StateManager::Reset(); }
    void OpenTour(const char* folder) {
        EventManager::onResetTour();
        TourState::SetTour(Address::OfTour(server.Address(folder) + "pano.xml"));
        EventManager::onTourConfigLoaded("pano.xml", server.Address(folder));
    }

    FreshDevice device;
    WebServer server;
    TourSettings& settings = Object::Create("TourSettings").Add<TourSettings>();
};

} // namespace

TEST_F(TourSettingsTest, ReadsTheFileBesideTheTour) {
    server.Serve("/a/settings.xml", {.body = file});
    OpenTour("/a/");
    ASSERT_TRUE(device.StepUntil([&] { return settings.settingsLoaded; }));

    auto& image = settings.imageOverlays.at(0);
    EXPECT_EQ(std::tie(image.overlayid, image.filename, image.enabled, image.anchor),
              std::tuple("top", "logo.png", false, 0));
    auto &first = settings.textButtonOverlays.at(0), &second = settings.textButtonOverlays.at(1);
    EXPECT_TRUE(first.enabled);
    // The word true does not count as switched on, unlike the 1 of the first button.
    EXPECT_FALSE(second.enabled);
    EXPECT_EQ(first.style.text, Colour(1));
    EXPECT_EQ(second.style.color, Colour(1, 0, 0, 1));
    EXPECT_EQ(second.style.text, Colour(0, 0, 0, 1));
    auto& menu = settings.screenMenus.at(0);
    EXPECT_EQ(std::tie(menu.direction, menu.samevariationonly, menu.nodes, menu.spacing),
              std::tuple("horizontal", true, "indoors", 4));
    auto& button = menu.screenButtons.at(0);
    EXPECT_EQ(std::tie(button.includetag, button.variation, button.width), std::tuple("room", "", 0));

    Rectangle& place = Rectangle::Create("Overlay", *settings.screenMenuHolder);
    // Anchor 8 gives the corner (1, 0), from which x counts inward: 10.5 becomes -10.5, while y
    // stays 20.
    TourSettings::SetProperties(place, first.anchor, first.x, first.y, first.width, first.height);
    EXPECT_EQ(place.AnchorMin(), glm::vec2(1, 0));
    EXPECT_EQ(place.Position(), glm::vec2(-10.5, 20));
}

TEST_F(TourSettingsTest, NothingOfOneTourReachesTheNext) {
    server.Serve("/a/settings.xml", {.body = file});
    // The root is never closed, so parsing fails.
    server.Serve("/b/settings.xml", {.body = R"(<?xml version="1.0"?><toursettings>)"});
    OpenTour("/a/");
    ASSERT_TRUE(device.StepUntil([&] { return settings.settingsLoaded; }));
    Object& holder = *settings.screenMenuHolder;
    for (auto* name : {"MainMENU", "Overlay-1", "Clock"}) Object::Create(name, holder);
    // This request may still be under way when the next tour opens; a late answer must not fill
    // the menus again.
    settings.GetTourSettingsXML(Address::OfTour(server.Address("/a/settings.xml")));

    OpenTour("/b/");
    ASSERT_TRUE(device.StepUntil([&] { return device.Logged("Error parsing"); }));
    EXPECT_TRUE(settings.screenMenus.empty());
    ASSERT_EQ(holder.Children().size(), 1u);
    // Children named like menus and overlays are removed, whatever the case of their letters; the
    // clock stays.
    EXPECT_EQ(holder.Children()[0]->Name(), "Clock");

    StateManager::appState = AppState::Menu;
    device.Step();
    EXPECT_FALSE(holder.Active());
}

} // namespace lumora
