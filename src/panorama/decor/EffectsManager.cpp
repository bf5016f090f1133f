/*
 * Turns a node's flare records and the effect preferences into objects of the scene.
 * CreateLensFlares passes the records of each eye's node to CreateFlare, where the id decides
 * between a lens flare and a burst of confetti. ActivateEffects works without records and hangs
 * its particles where both eyes see them.
 */
#include "panorama/decor/EffectsManager.h"

#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/ColourText.h"
#include "panorama/decor/FlareHandler.h"
#include "panorama/decor/Particles.h"
#include "scripts/VRScript.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"

namespace lumora {

void EffectsManager::CreateLensFlares(const std::vector<std::string>& nodes) {
    // A limit, since a flare may cover the whole view.
    constexpr size_t MaxFlares = 16;
    for (size_t eye = 0; eye < nodes.size(); eye++) {
        const TourState::Records& flares = TourState::RecordsOf(TourState::open.flaresDict, nodes[eye]);
        // The limit holds for each node; records after the 16th are skipped without a message.
        for (size_t i = 0; i < std::min(flares.size(), MaxFlares); i++) {
            Object& flare = CreateFlare(flares[i], fmt::format("flare_{}_{}", nodes[eye], i),
                                        eye == 0 ? *NodeObjects::DummyLeft : *NodeObjects::DummyRight);
            // A single node's flares hang under the left dummy, so only this layer lets the right
            // eye see them.
            flare.SetLayer(nodes.size() == 1 ? Layer::BothEyes : eye == 0 ? Layer::LeftEye : Layer::RightEye);
            NodeObjects::Place(flare);
        }
    }
}

Object& EffectsManager::CreateFlare(const Record& record, std::string name, Object& parent) {
    using Kind = Particles::Kind;
    Object& object = Object::Create(std::move(name), parent);
    // The id also carries instructions, found in any case: "Confetti_Bomb" is a bomb 2 units away,
    // "confetti_rain" stands at 3, and a flare at 9.
    std::string id = LowerAscii(record["id"]);
    auto has = [&](const char* word) { return id.find(word) != id.npos; };
    // A missing or unreadable value takes the usual one.
    auto number = [&](const char* key, double usual) { return float(ReadNumber(record[key]).value_or(usual)); };
    bool confetti = id.starts_with("confetti");
    object.SetLocalPosition(PanTiltPoint(number("pan", 0), number("tilt", 0), !confetti ? 9 : has("rain") ? 3 : 2));
    if (confetti) {
        object.Add<Particles>(has("fountain") ? Kind::ConfettiFountain
                              : has("bomb")   ? Kind::ConfettiBomb
                                              : Kind::ConfettiRain);
    } else {
        Colour colour = record["color"].empty() ? Colour(1) : GetColorFromString(record["color"]);
        // The type is limited before the conversion to int, which a huge number would not survive.
        // Initialize narrows it further to the looks it has: 7 becomes the fourth.
        object.Add<FlareHandler>().Initialize(int(std::clamp(number("type", 1), 0.f, 99.f)), colour,
                                              number("alpha", 75), number("blinding", 25));
    }
    ElementControl& control = VRScript::SetElementId(object, record["id"], "Flare");
    // Hiding goes through the control, so it must wait until the id is set.
    if (has("_hidden")) control.Hide();
    return object;
}

void EffectsManager::ActivateEffects() {
    using Kind = Particles::Kind;
    // Each effect is tested by itself, so several can run together.
    auto add = [](const TourPreference<bool>& wanted, const char* name, Kind kind) {
        if (!wanted.Get()) return;
        Object& effect = Object::Create(name, *NodeObjects::DummyBoth);
        effect.Add<Particles>(kind);
        NodeObjects::Place(effect);
    };
    add(preferences.effectSnow, "effectSnow", Kind::Snow);
    add(preferences.effectRain, "effectRain", Kind::Rain);
    add(preferences.effectLeaves, "effectLeaves", Kind::Leaves);
    add(preferences.effectButterflies, "effectButterflies", Kind::Butterflies);
    add(preferences.effectConfetti, "effectConfetti", Kind::Confetti);
}

} // namespace lumora
