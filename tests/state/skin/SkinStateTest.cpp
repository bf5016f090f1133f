#include "LUMO-Skin-Core/SealedText.h"
#include "foundation/ports/GuidedSession.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

using Operation = VariableOperation;

class SkinStateTest : public testing::Test {
protected:
    SkinStateTest() {
        TourState::Reset();
        NodeState::Reset();
        SkinLoadState::ResetSkin();
    }
    bool Set(std::string_view name, std::string_view value, Operation operation = Operation::Set) {
        return SkinVariables::SetVariableValue(name, operation, value);
    }
    std::string Format(std::string_view text) { return SkinPlaceholders::FormatWithPlaceholders(text); }

    FreshDevice device;
    struct : Referable {
    } owner;
};

TEST_F(SkinStateTest, VariablesFollowTheRulesOfTheirType) {
    struct Case {
        const char *type, *first;
        Operation operation;
        const char *operand, *result;
    };
    const Case cases[] = {
        {"number", "7", Operation::Div, "0", "7"},        {"number", "-7", Operation::Mod, "3", "-1"},
        {"number", "2", Operation::Add, " 2.5e1 ", "27"}, {"number", "2", Operation::Set, "1,5", "0"},
        {"number", "2", Operation::Min, "1.5", "1.5"},    {"number", "2", Operation::And, "1", "2"},
        {"text", "ab", Operation::Add, "cd", "abcd"},     {"text", "ab", Operation::Sub, "b", "ab"},
        {"boolean", "-1", Operation::Not, "", "False"},   {"boolean", "yes", Operation::Or, "TRUE", "True"},
        {"boolean", "true", Operation::Add, "0", "True"}};
    for (auto& [type, first, operation, operand, result] : cases) {
        SkinVariables::Reset();
        ASSERT_TRUE(SkinVariables::CreateVariable("It", type, first));
        EXPECT_TRUE(Set("it", operand, operation));
        EXPECT_EQ(SkinVariables::GetValue("IT"), result) << type << " " << first << " " << operand;
    }
    EXPECT_FALSE(SkinVariables::CreateVariable("it", "text", ""));
    EXPECT_TRUE(device.Logged("There is one already"));
    EXPECT_FALSE(Set("nothing", "1"));
    EXPECT_TRUE(device.Logged("Variable not found"));
}

TEST_F(SkinStateTest, BuiltInVariablesAreLiveGuardedAndStartAnewWithEachTour) {
    EXPECT_EQ(SkinVariables::AllVariables().size(), 72u);
    EXPECT_FLOAT_EQ(SkinVariables::GetNumber("lumo_polygon_border_width"), 0.04f);
    EXPECT_FALSE(Set("lumo_is_app", "false"));
    EXPECT_TRUE(device.Logged("read only"));
    EXPECT_EQ(SkinVariables::GetValue("lumo_system_date").size(), 10u);

    SkinVariables::SetLive("lumo_quiz_scoremax", [] { return "30"; });
    Set("score", "12");
    SkinLoadState::ResetSkin();
    EXPECT_EQ(SkinVariables::GetValue("score"), "0");
    EXPECT_EQ(Format("$(*lumo_quiz_scoremax)"), "30");
    SkinVariables::SetLive("lumo_quiz_scoremax", {});
}

TEST_F(SkinStateTest, TheNextUserGetsTheVariablesAsTheTourGaveThem) {
    SkinVariables::CreateVariable("coins", "number", "1");
    SkinVariables::CreateForUser("found", "text", "key");
    SkinVariables::SetVariableValue("opened", Operation::Set, "hall", false, true); // by a click
    for (auto* name : {"coins", "found", "lumo_show_polygons"}) Set(name, "0");
    SkinVariables::SetVariableValue("lumo_is_connected", Operation::Set, "true", true); // by the program
    for (auto& name : SkinVariables::AllVariables()) SkinVariables::Restart(name);
    EXPECT_EQ(SkinVariables::GetValue("coins"), "1");
    EXPECT_FALSE(SkinVariables::HasVariable("found") || SkinVariables::HasVariable("opened"));
    EXPECT_TRUE(SkinVariables::GetBool("lumo_show_polygons") && SkinVariables::GetBool("lumo_is_connected"));
}

TEST_F(SkinStateTest, WhatTheTourHasDoneByItselfIsThereForTheNextUserToo) {
    SkinVariables::CreateVariable("coins", "number", "1");
    SkinVariables::CreateVariable("open", "boolean", "false");
    SkinVariables::CreateVariable("ready", "boolean", "false");
    SkinVariables::CreateForUser("rooms", "number", "4"); // by a saved quiz
    Set("coins", "3", Operation::Add);                    // a question's reward
    Set("open", "", Operation::Not);                      // a menu, which the next place closes
    {
        GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
        Set("coins", "10", Operation::Add);
        Set("rooms", "1", Operation::Add);
        for (auto* name : {"open", "ready"}) Set(name, "", Operation::Not);
        SkinVariables::CreateForUser("lamps", "number", "5");
        SkinVariables::CreateForUser("hello", "text", Seal("Ann"));
    }
    Set("lamps", "0");
    for (auto& name : SkinVariables::AllVariables()) SkinVariables::Restart(name);
    EXPECT_EQ(Format("$(*coins) $(*open) $(*ready) $(*rooms) $(*lamps)"), "11 False True 1 5");
    EXPECT_EQ(SkinVariables::GetValue("hello"), "");
}

TEST_F(SkinStateTest, TheScoreIsWhatTheQuestionsGaveAndWhatScriptsAdded) {
    SkinVariables::SetVariableValue("lumo_quiz_basescore", Operation::Set, "10", true);
    auto scores = [] {
        return SkinVariables::GetValue("score") + " " + SkinVariables::GetValue("lumo_quiz_deltascore");
    };
    Set("score", "5", Operation::Add);
    EXPECT_EQ(scores(), "15 5");
    Set("score", "12");
    EXPECT_EQ(scores(), "12 2");
    Set("score", "2", Operation::Mul);
    EXPECT_EQ(scores(), "24 2");
}

TEST_F(SkinStateTest, AWrittenExitCommandLeavesTheTour) {
    struct : Navigator {
        int menus = 0;
        void ShowMenu(bool) override { menus++; }
    } navigator;
    navigator.PlugIn();
    Set("lumo_cmd_exit", "false");
    EXPECT_EQ(navigator.menus, 0);
    Set("lumo_cmd_exit", "true");
    EXPECT_EQ(navigator.menus, 1);
    Customization::Get().appController.overrideExitCommandActions = true;
    Set("lumo_cmd_exit", "true");
    EXPECT_EQ(navigator.menus, 1);
}

TEST_F(SkinStateTest, TextsAreFilledInFromNodeVariablesAndWhatIsGivenAlong) {
    Record hall;
    hall.Set("userdata_title", "The hall");
    hall.Set("userdata_custom_level", "3");
    TourState::open.panoDict["hall"] = hall;
    TourState::open.panoDict["yard"] = {};
    TourState::open.eyeNodePairs = {{"hall", "hall of the right eye"}, {"stairs"}, {"yard"}};
    NodeState::Begin("hall", 0, "stairs");
    SkinPlaceholders::SetNodePlaceholders("hall");

    OrderedMap<std::string> overrides{{"$(hs)", "$ut"}, {"$(*mine)", "$(*level)"}};
    auto format = [&](std::string_view text, bool dropMissing = false) {
        return SkinPlaceholders::FormatWithPlaceholders(text, &overrides, dropMissing);
    };
    EXPECT_EQ(format("$node, $(ut): $(prev) $(next) $(back)"), "hall, The hall: yard stairs stairs");
    EXPECT_EQ(format("$(*Level) $(*mine) $(*none) $(none)"), "3 3 $(*none) $(none)");
    EXPECT_EQ(format("$(*Level)$(*none)$(none)$(node)", true), "3hall");
    EXPECT_EQ(format("100 $ (net)"), "100 $ (net)");
    EXPECT_TRUE(SkinPlaceholders::HasDynamicPlaceholders("pan $ap"));
    EXPECT_EQ(format("pan $ap"), "pan 0.0");

    // Nothing of the last node may stay.
    SkinPlaceholders::SetNodePlaceholders("yard");
    EXPECT_EQ(format("[$(ut)] $(next)"), "[] hall");
}

TEST_F(SkinStateTest, ATextThatGrowsByItselfEndsBeforeTheMemoryDoes) {
    SkinVariables::CreateVariable("a", "text", "lumora");
    for (int i = 0; i < 12; i++) Set("a", "$(*a)$(*a)$(*a)", Operation::Add);
    EXPECT_LT(SkinVariables::GetValue("a").size(), 2u << 20);
    EXPECT_TRUE(device.Logged("too long"));
    std::string many;
    for (int i = 0; i < 1000; i++) many += "$(*a)";
    EXPECT_LT(Format(many).size(), 8u << 20);
    EXPECT_TRUE(device.Logged("too long"));
}

TEST_F(SkinStateTest, ListenersHearOfTheirItemUntilACircleEndsIt) {
    std::string heard;
    SkinVariables::CreateVariable("a", "number", "0");
    SkinVariables::CreateVariable("b", "number", "0");
    SkinEvents::RegisterElementEvent(owner, "variable", "a", [&] { heard += "a"; });
    SkinEvents::RegisterGlobalEvent(owner, "variable", [&] { heard += "."; });
    Set("a", "0");
    Set("a", "1");
    Set("b", "1");
    SkinEvents::InvokeEvent("variable");
    EXPECT_EQ(heard, "a..a.");

    int rounds = 0;
    SkinEvents::RegisterElementEvent(owner, "variable", "b", [&] {
        rounds++;
        Set("b", "1", Operation::Add);
    });
    Set("b", "5");
    EXPECT_EQ(rounds, 16);
    EXPECT_TRUE(device.Logged("Skin Action Error"));
    heard.clear();
    Set("a", "2");
    EXPECT_EQ(heard, "");
    EXPECT_EQ(SkinVariables::GetValue("a"), "2");
}

TEST_F(SkinStateTest, PhasesWaitForTheSkin) {
    std::string heard;
    auto listening = SkinEvents::onActionSource.Add([&](const std::string& type) { heard += type + " "; });
    SkinEvents::RegisterGlobalEvent(owner, "imagesloaded", [&] { heard += "images "; });
    SkinEvents::InvokeActionSourceDeferred("loaded");
    EXPECT_EQ(heard, "");
    SkinEvents::RunSkin();
    EXPECT_EQ(heard, "nodechanged tagschanged playerstatechanged loaded images ");
    heard.clear();
    SkinEvents::InvokeActionSourceDeferred("reloadlevels");
    SkinEvents::RunSkin();
    EXPECT_EQ(heard, "reloadlevels nodechanged tagschanged ");
}

} // namespace lumora
