/*
 * Plays both the headsets and the guide, and checks which headset the station begins to connect to
 * and where its list stands on the screen. Announcements go straight into the discovery, and
 * requests go through `WindowsRemoteSettings::onConnect`, whose second argument is true for a
 * request by itself and false for a choice of the guide. A choice of the guide shows at once in
 * the connection manager, while a request by itself is judged after `world.Run` has let time pass.
 * The layout tests compare corners of the button and the list.
 */
#include "streaming/station/VelaCustomHeadsetList.h"

#include "foundation/ports/Quiz.h"
#include "session/LiveView.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "skin/SkinWorld.h"
#include "streaming/station/ManualHeadsetDialog.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

struct HeadsetList : SkinWorld {
    HeadsetList() {
        DialogManager::Build();
        VelaCustomHeadsetList::Build(Canvas::CreateOnScreen("Tools"), connection, discovery,
                                     ManualHeadsetDialog::Build(discovery));
    }
    // Members are made in the order of their declaration and before the constructor's body, which
    // hands them to the list. The connection takes the discovery, so it has to stay below it.
    Object& object = Object::Create("Station");
    VelaHeadsetDiscovery& discovery = object.Add<VelaHeadsetDiscovery>();
    VelaConnectionManager& connection = object.Add<VelaConnectionManager>(object.Add<VelaNetworkManager>(), discovery);
};

TEST_F(HeadsetList, AnAddressIsEnoughToConnectAHeadset) {
    auto connecting = [&] {
        auto* headset = discovery.GetHeadset(connection.CurrentConnectingHeadsetId());
        return headset ? headset->serverIP : "";
    };
    // Neither address is ever announced. The second request comes while the first one is still
    // connecting and must replace it.
    for (const char* address : {"127.0.0.7", "127.0.0.8"}) {
        WindowsRemoteSettings::onConnect(address, false);
        EXPECT_EQ(connecting(), address);
    }
}

/// Others would cover the station with messages.
TEST_F(HeadsetList, ByItselfItConnectsOnlyWhoShowsAPicture) {
    discovery.OnHeadsetDiscovered("127.0.0.7", 3333, "Ben", "A0");
    world.Run(20); // another device has this address now
    // The request comes first and the announcement a second later, so the result depends on what
    // that announcement says. A `pictureAt` of 0 stands for a headset without a picture.
    auto connecting = [&](int pictureAt) {
        WindowsRemoteSettings::onConnect("127.0.0.7", true);
        world.Run(1);
        discovery.OnHeadsetDiscovered("127.0.0.7", pictureAt, "Anna", "A1");
        world.Run(4);
        return connection.CurrentConnectingHeadsetId();
    };
    EXPECT_EQ(connecting(0), "");
    EXPECT_EQ(connecting(3333), "A1_127.0.0.7") << "it has told so after its first announcement";
    connection.CloseConnection();
    world.Run(20);
    EXPECT_EQ(connecting(0), "") << "it has shown one before";
    WindowsRemoteSettings::onConnect("127.0.0.8", false);
    EXPECT_EQ(connecting(3333), "manual_127.0.0.8_3333") << "the guide has chosen another one";
}

/// On Wi-Fi some are lost, and once the headset has joined the session, no later one asks for its picture.
TEST_F(HeadsetList, ByItselfItWaitsForALaterAnnouncement) {
    auto announce = [&] { WindowsRemoteSettings::onConnect("127.0.0.7", true); };
    announce();
    world.Run(6);
    discovery.OnHeadsetDiscovered("127.0.0.7", 3333, "Anna", "A1");
    world.Run(3);
    EXPECT_EQ(connection.CurrentConnectingHeadsetId(), "A1_127.0.0.7");
    // This request is still waiting when the connection is closed, and closing must end it too.
    // Otherwise the headset, which is already known, would be connected again within the next
    // seconds.
    announce();
    connection.CloseConnection();
    world.Run(5);
    EXPECT_EQ(connection.CurrentConnectingHeadsetId(), "") << "the guide has closed it";
    announce();
    LiveView::onViewBegins();
    discovery.OnHeadsetDiscovered("127.0.0.7", 3333, "Anna", "A1");
    world.Run(5);
    EXPECT_EQ(connection.CurrentConnectingHeadsetId(), "") << "the guide looks in on a visitor";
}

TEST_F(HeadsetList, OpensBesideWhatASkinShowsAtTheLeftEdge) {
    Wear(Xml("places", "rectangle", "<backgroundenabled>1</backgroundenabled><width>200</width><height>720</height>"));
    EventManager::onTourExtrasLoaded("a", "");
    world.Run(0.5);
    Work("Tools/Headsets");
    world.Run(1);
    for (const char* path : {"Tools/Headsets", "Tools/HeadsetList"}) {
        auto corners = At(path).Get<Rectangle>()->WorldCorners();
        // The skin's rectangle takes the left 200 units, so both must begin between 200 and 216.
        EXPECT_NEAR(corners[0].x, 208, 8) << path;
        EXPECT_GT(corners[0].y, 360) << path;
    }
}

TEST_F(HeadsetList, GivesWayToAQuestionThatNeedsItsPlace) {
    struct Asking : Quiz {
        bool IsQuestionOpen() const override { return open; }
        bool open = false;
    } quiz;
    quiz.PlugIn();
    Rectangle& question = PanelCanvas::Create("Question", Look::ScreenOrder::Question);
    Look::AddPanel(Rectangle::Create("Panel", question, {1000, 600}));
    for (bool open : {true, false}) {
        // The assignment changes the quiz's answer and the visible panel together, so the two
        // can't disagree.
        question.GetObject().SetActive(quiz.open = open);
        world.Run(0.3);
        EXPECT_EQ(IsThere("Tools/Headsets"), !open);
    }
}

TEST_F(HeadsetList, OpensBesideItsButtonAndTheToursInTheMenu) {
    auto corner = [](const char* path, size_t which) { return At(path).Get<Rectangle>()->WorldCorners()[which]; };
    for (AppState state : {AppState::Menu, AppState::Tour}) {
        StateManager::appState = state;
        world.Run(0.1);
        // Pressed in the first pass only. The second pass checks that the open list moves when the
        // state changes.
        if (state == AppState::Menu) Work("Tools/Headsets");
        world.Run(1);
        bool menu = state == AppState::Menu;
        // Opposite corners are compared, because the list lies on one side of its button in the
        // menu and on the other during a tour.
        auto button = corner("Tools/Headsets", menu ? 1 : 0), list = corner("Tools/HeadsetList", menu ? 0 : 1);
        EXPECT_NEAR(list.y, button.y, 10) << menu;
        EXPECT_EQ(list.x > 900, menu);
    }
}

} // namespace
} // namespace lumora
