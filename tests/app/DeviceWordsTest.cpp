/*
 * Pins the words by which devices know each other's components, messages and commands, comparing
 * them with copies written out by hand. Clicks are replayed on an object without components, and
 * the whole log is compared. The names of types and commands are read from the code itself and
 * joined with spaces into one text. A word changed in the code therefore shows up here as a
 * difference between two texts.
 */
#include "engine/base/Texts.h"
#include "engine/peers/VoiceChat.h"
#include "engine/scene/MethodTable.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "scripts/ElementControl.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/joining/CustomAuthenticator.h"
#include "session/joining/CustomNetworkManager.h"
#include "session/mirroring/GuiArrowsControl.h"
#include "session/mirroring/SyncStateManager.h"
#include "session/mirroring/WorldSpaceMouse.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

/// A device repeats another's click by these names. After one was changed, devices with an older version don't follow.
TEST(DeviceWordsTest, ClicksHaveTheNamesThatOtherVersionsKnow) {
    // Each row pairs a component with its methods, separated by single spaces, at which Split cuts
    // them. The order of the rows is free, since the expected log is built in the same pass as the
    // calls.
    constexpr std::pair<std::string_view, std::string_view> clicks[] = {
        {"EasyUrl", "SwitchType EnableTourInput DisableTourInput ExecuteInput"},
        {"HotspotMenu", "NextPage PreviousPage HideMenu"},
        {"HotspotVR", "MyClick CloseDescription OpenLinkAt"},
        {"MapWatcher", "ReceiveSync"},
        {"MediaControlPanel", "EnableCanvas CloseCanvas ToggleControl Play Pause Stop Mute UnMute Close"},
        {"MediaOverlay", "ButtonClick Close Play Pause Stop Mute Unmute"},
        {"MenuButtonVR", "OnClicked"},
        {"MeshButtonDefault", "OnClicked"},
        {"OrderSynchronizer", "OrderChildrenByName"},
        {"PageButton", "OnClicked"},
        {"PdfControlBar", "NextPage PreviousPage Close"},
        {"PreviewCard", "ClickPlay SetFavorite ToggleDelete"},
        {"QuizManager", "CancelQuestion CloseResult TakeAnswer"},
        {"ScrollButton", "ScrollRemote"},
        {"ScrollWatcher", "ScrollRemote"},
        {"SkinElement", "OnRemoteClick"},
        {"SkinElementInputField", "RepeatAnswer"},
        {"SkinElementSeekbar", "SeekTime"},
        {"SliderFillHandler", "SliderClicked"},
        {"SyncMedia", "ReceiveSync"},
        {"TourManager", "ShowMenu HideMenu ShowTourDialog HideTourDialog CloseIsolatedMedia RestartTour"},
        {"VRButton", "OnClicked"},
        {"VRInputField", "SetInputFieldValue"},
        {"VRToggle", "OnRemoteClicked"},
        {"WebViewHolder", "HideWebView"},
    };
    TestWorld world;
    // It has no components, so a repeated click finds no receiver and nothing is opened, played or
    // closed.
    Object& nothing = Object::Create("Nothing");
    std::string allKnown;
    for (auto& [component, methods] : clicks)
        for (auto& method : Split(methods, " ")) {
            MethodTable::Repeat(nothing, component, method);
            // The expected line names the component but not the method: EasyUrl with its four
            // methods adds the same line four times.
            allKnown += fmt::format("[MethodTable.Call] \"Nothing\" has no {}\n", component);
        }
    // The log is compared as a whole, so a message with other words, a missing line or an
    // additional one fails the test.
    EXPECT_EQ(world.LogText(), allKnown);
}

// Joins the class names in the order of the template arguments. At least one type is needed,
// because the vector deduces its element type from its entries.
template <class... T> std::string NamesOf() { return Join(std::vector{std::string(detail::ClassName<T>())...}, " "); }

TEST(DeviceWordsTest, MessagesAndStatesHaveTheNamesThatOtherVersionsKnow) {
    // The extra parentheses keep the preprocessor from taking the commas between the template
    // arguments for those between the macro's arguments.
    EXPECT_EQ((NamesOf<HotspotVR, ElementControl, QuizManager>()), "HotspotVR ElementControl QuizManager");
    // A nested type is known by its own name without the class around it: LiveView::LiveClick
    // gives "LiveClick".
    EXPECT_EQ((NamesOf<LiveView::LiveClick, LiveView::LiveVideoSync, SyncStateManager::StateMessage,
                       GuiArrowsControl::FocusArrows>()),
              "LiveClick LiveVideoSync StateMessage FocusArrows");
    EXPECT_EQ((NamesOf<VoiceChat::Speech, RemoteControl::ResetQuiz, SyncStateManager::LeadersState>()),
              "Speech ResetQuiz LeadersState");
    EXPECT_EQ((NamesOf<CustomAuthenticator::AuthRequestMessage, CustomAuthenticator::AuthResponseMessage,
                       CustomAuthenticator::StationQuestion, CustomAuthenticator::StationAnswer>()),
              "AuthRequestMessage AuthResponseMessage StationQuestion StationAnswer");
}

// Unlike the names of types, those of commands are asked of the command objects, so the caller
// needs an instance of the component that has them.
template <class... C> std::string WordsFor(const C&... commands) {
    return Join(std::vector{std::string(commands.Name())...}, " ");
}

TEST(DeviceWordsTest, CommandsHaveTheNamesThatOtherVersionsKnow) {
    TestWorld world;
    // The components added here only give access to their commands. None is sent, and the world
    // takes no step.
    Object& asleep = Object::CreateInactive("Asleep");
    const auto& user = asleep.Add<PlayerScript>();
    EXPECT_EQ(WordsFor(user.CmdSetVRActive, user.CmdSetVoiceId, user.CmdSetController, user.CmdSetControllerHide,
                       user.CmdMenuActive, user.CmdJoin, user.CmdFollowMe, user.CmdLockUsers, user.CmdTourNodePanChange,
                       user.CmdSetQuestionMode, user.CmdSetGaze, user.CmdSetName, user.CmdPointAt),
              "CmdSetVRActive CmdSetVoiceId CmdSetController CmdSetControllerHide CmdMenuActive CmdJoin CmdFollowMe "
              "CmdLockUsers CmdTourNodePanChange CmdSetQuestionMode CmdSetGaze CmdSetName CmdPointAt");
    const auto& control = asleep.Add<RemoteControl>();
    EXPECT_EQ(WordsFor(control.CmdEnableMic, control.CmdAllowOtherMics, control.CmdSetSoundsEveryone,
                       control.CmdSetGuide, control.CmdSetLaser, control.CmdSetScoreForPlayer),
              "CmdEnableMic CmdAllowOtherMics CmdSetSoundsEveryone CmdSetGuide CmdSetLaser CmdSetScoreForPlayer");
    // LiveView is constructed with the network manager, which is therefore added first, as its
    // argument.
    EXPECT_EQ(WordsFor(asleep.Add<LiveView>(asleep.Add<CustomNetworkManager>()).CmdPlayerIsViewing,
                       asleep.Add<WorldSpaceMouse>().CmdActivateHostMouse),
              "CmdPlayerIsViewing CmdActivateHostMouse");
}

} // namespace
} // namespace lumora
