/*
 * Plays the short sounds for buttons, messages and changes of place. Each is a child object found
 * by its name: the program's own are made at first use and then reused, while a tour's are made
 * when its configuration is loaded and carry the prefix "tour-".
 */
#include "media/sound/InterfaceSounds.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/look/ButtonSounds.h"

namespace lumora {

void InterfaceSounds::Awake() {
    // The setting is tested first, so with button sounds off the role is not claimed and no event
    // is connected, not even those for messages and places.
    if (!Customization::Get().appSettings.useButtonSounds || !Claim(*this)) return;
    ButtonSounds::onHover.Add(*this, [this](bool own) { PlayButton("pointer", own); });
    ButtonSounds::onClick.Add(*this, [this](bool own) { PlayButton("press", own); });
    ButtonSounds::onMessage.Add(*this, [] { Play("message"); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { LoadButtonSounds(); });
    EventManager::onTourBeforeNodeChanged.Add(*this, [](auto&, auto&) {
        if (NodeState::tourLoaded) Play("place");
    });
}

void InterfaceSounds::Play(const std::string& name) {
    if (!Instance()) return;
    if (Object* known = The().GetObject().Child(name)) return known->Get<SoundSource>()->PlayOneShot();
    auto& source = Object::Create(name, The().GetObject()).Add<SoundSource>();
    source.onError.Add(source, [name](auto& reason) { Log::Error("[InterfaceSounds] {}: {}", name, reason); });
    source.Open(Address::OfProgram("file://" + (Folders::Assets() / "sounds" / (name + ".wav")).string()));
    source.Play();
}

void InterfaceSounds::LoadButtonSounds() {
    const AppSettings& settings = Customization::Get().appSettings;
    for (auto& [name, file] :
         {std::pair("tour-pointer", settings.tourHoverFile), {"tour-press", settings.tourClickFile}}) {
        // The last tour's sound goes even if the new tour names none; `PlayButton` then falls back
        // on the program's sound.
        if (Object* before = GetObject().Child(name)) before->Destroy();
        if (!file.empty() && !settings.ignoreXmlGlobalAudio)
            Object::Create(name, GetObject()).Add<SoundSource>().Open(TourState::Named(file));
    }
}

void InterfaceSounds::PlayButton(const std::string& name, bool useGlobalSound) {
    // The program's sound is played on request, or when the tour has none of its own.
    Object* ofTour = useGlobalSound ? nullptr : GetObject().Child("tour-" + name);
    ofTour ? ofTour->Get<SoundSource>()->PlayOneShot() : Play(name);
}

} // namespace lumora
