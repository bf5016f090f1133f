#pragma once

#include "foundation/ports/EventManager.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"
#include "skin/reading/SkinLoader.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "support/PlainTour.h"
#include "support/TestDisplay.h"
#include "ui/InterfaceWorld.h"

namespace lumora {

struct SkinDisplay {
    TestDisplay display{1280, 720};
};

/// A viewer with every kind of pointer, in a tour without nodes. The test supplies the skin.
struct SkinWorld : SkinDisplay, InterfaceWorld {
    SkinWorld() {
        SkinLoadState::ResetSkin();
        SkinLoadState::skinPath = TourState::loadingXmlPath + "skin/";
        Object::Create("VRScript").Add<VRScript>();
        SkinGlobals::Build();
    }
    ~SkinWorld() override {
        SkinGlobals::ResetSkin();
        SkinLoadState::ResetSkin();
    }

    /// The XML of an element. By default it is visible, 100 by 40, at the top left.
    static std::string Xml(std::string_view id, std::string_view type, std::string_view inner = {}) {
        return fmt::format("<element><id>{}</id><type>{}</type><x>0</x><y>0</y><width>100</width><height>40</height>"
                           "<anchor>0</anchor><scalex>1</scalex><scaley>1</scaley><center>4</center><alpha>1</alpha>"
                           "<visible>1</visible>{}</element>",
                           id, type, inner);
    }

    /// Loads a skin; false if the files are not valid.
    bool Loads(SkinFiles files) {
        SkinLoader::Load(std::move(files));
        EXPECT_TRUE(world.StepUntil([] { return !SkinLoadState::skinLoading; }));
        return SkinLoadState::skinLoaded;
    }
    /// Builds a skin and starts it as an open node does. `beside` holds variables, sounds and the like.
    void Wear(std::string_view elements, std::string_view beside = {}, std::string script = {}) {
        std::string xml = fmt::format("<skin><version>5</version>{}<elements>{}</elements></skin>", beside, elements);
        ASSERT_TRUE(Loads({.xml = xml, .js = std::move(script)})) << world.LogText();
        SkinEvents::RunSkin();
        world.Step();
    }

    /// The first element with this id.
    static SkinElement& Element(std::string_view id) {
        auto found = SkinGlobals::ElementsWithId(id);
        if (found.empty()) throw std::runtime_error(fmt::format("The skin has no element {}", id));
        return *found.front();
    }
    static bool Has(std::string_view id) { return !SkinGlobals::ElementsWithId(id).empty(); }

    PlainTour tour;
    /// The messages for the skin's author.
    std::vector<std::string> mistakes;

private:
    Subscription listening = EventManager::onAuthorError.Add([this](auto& text) { mistakes.push_back(text); });
};

} // namespace lumora
