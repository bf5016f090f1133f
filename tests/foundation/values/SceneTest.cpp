#include "engine/graphics/Camera.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/TextureLoadGate.h"
#include "foundation/values/ScenePaths.h"

#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

struct LockedSession : GuidedSession {
    SessionStatus status{.available = true, .joined = true, .locked = true, .randomSeedBase = 1234};
    LockedSession() { PlugIn(); }
    SessionStatus Status() const override { return status; }
};
struct OpenQuiz : Quiz {
    bool open = true;
    OpenQuiz() { PlugIn(); }
    bool IsQuestionOpen() const override { return open; }
    bool IsQuestionElement(const Object& element) const override { return element.Name() == "Answer"; }
};

TEST(InteractionRule, AGuideHoldsAllButAnOpenQuestion) {
    TestWorld world;
    Object &answer = Object::Create("Answer"), &door = Object::Create("Door");
    EXPECT_TRUE(IsInteractionAllowed(door));

    // Until a session is plugged in, everything is allowed. From here on an element needs three
    // things: the edition's permission, an open question and being part of that question.
    LockedSession session;
    OpenQuiz quiz;
    EXPECT_FALSE(IsInteractionAllowed(answer)) << "the edition does not allow questions now";
    Customization::Get().appQuestionSettings.allowQuestionsWhenControlled = true;
    EXPECT_TRUE(IsInteractionAllowed(answer));
    EXPECT_FALSE(IsInteractionAllowed(door));
    quiz.open = false;
    EXPECT_FALSE(IsInteractionAllowed(answer));
    session.status.locked = false;
    EXPECT_TRUE(IsInteractionAllowed(door));
    Customization::Get().Reset();
}

TEST(ScenePaths, NameObjectsAndComponents) {
    TestWorld world;
    Object &a = Object::Create("A"), &b = Object::Create("B", a), &c = Object::Create("C", b);
    // An inactive object in the middle of a path is still found, along with its children. An
    // inactive root, as set further down, hides the whole path.
    b.SetActive(false);
    EXPECT_EQ(GetGameObjectByPath("A/B/C"), &c);
    EXPECT_EQ(GetGameObjectByPath("/A/B"), &b);
    auto& camera = c.Add<Camera>();
    EXPECT_EQ(GetComponentByPath("A/B/C/Camera:C"), &camera);
    // The object exists but has no Light, so the type before the colon has to match too.
    EXPECT_EQ(GetComponentByPath("A/B/C/Light:C"), nullptr);
    EXPECT_EQ(GetComponentByPath("Camera"), nullptr);
    a.SetActive(false);
    EXPECT_EQ(GetGameObjectByPath("A/B/C"), nullptr);
    EXPECT_TRUE(world.Logged("Object not found: A/B/C"));
}

TEST(ScenePaths, ListsAreShuffledAlikeEverywhere) {
    auto shuffled = [](const char* uniqueSeed, int baseSeed) {
        std::vector<std::string> list{"a", "b", "c", "d", "e"};
        ShuffleList(list, uniqueSeed, baseSeed);
        return Join(list, "");
    };
    // A changed order would break the agreement between devices, so a failure here calls for
    // restoring the algorithm, not for a new expected text.
    EXPECT_EQ(shuffled("question 1", 4711), "edbca") << "a wire format: other versions must agree";
    EXPECT_NE(shuffled("question 2", 4711), "edbca");
    LockedSession session;
    // A base seed of 0 stands for the session's randomSeedBase, here 1234.
    EXPECT_EQ(shuffled("question 1", 0), shuffled("question 1", 1234)) << "the session's seed";
}

TEST(TextureLoadGate, GrantsSoManyUploadsAFrame) {
    TestWorld world;
    // Takes grants until the gate refuses and returns their number. The two kinds have separate
    // budgets, so using up the first leaves the second untouched.
    auto granted = [](bool multiRes) {
        int count = 0;
        while (TextureLoadGate::TryAcquire(multiRes)) count++;
        return count;
    };
    for (int frame = 0; frame < 2; frame++) {
        world.Step();
        EXPECT_EQ(granted(true), 4);
        EXPECT_EQ(granted(false), 1);
    }
    // Even a budget of 0 grants one upload per frame, so loading cannot come to a standstill.
    TextureLoadGate::singleResBudgetPerFrame = 0;
    world.Step();
    EXPECT_EQ(granted(false), 1);
    TextureLoadGate::singleResBudgetPerFrame = 1;
}

TEST(StateManager, TellsRealChangesOnly) {
    StateManager::Reset();
    int changes = 0;
    auto heard = StateManager::fadeState.onChanged.Add([&](FadeState old, FadeState now) {
        changes++;
        EXPECT_EQ(old, FadeState::Black);
        EXPECT_EQ(now, StateManager::fadeState);
        EXPECT_FALSE(StateManager::IsFaded());
    });
    // The state is already Black after Reset, so this assignment must stay silent. The next one
    // calls the handler once, with the new value already stored.
    StateManager::fadeState = FadeState::Black;
    StateManager::fadeState = FadeState::FadingFromBlack;
    EXPECT_EQ(changes, 1);
    StateManager::Reset();
}

} // namespace lumora
