#include "state/skin/SkinEvents.h"

#include "foundation/ports/Dialogs.h"

#include <map>
#include <utility>
#include <vector>

namespace lumora {

namespace {

constexpr int deepest = 16;

struct Bus {
    /// By type; listeners get the item.
    std::map<std::string, Event<const std::string&>, std::less<>> events;
    std::vector<std::string> deferred;
    bool skinRan = false, suspended = false;
};
Bus bus;
/// Calls that run now, one inside the other.
int depth = 0;

void Suspend(const std::string& what) {
    bus.suspended = true;
    Dialogs::Get().ShowError(fmt::format("A circular action loop was detected in the skin and action processing has "
                                         "been stopped.\n\n{}\n\nPlease reload the tour or load a different tour to "
                                         "continue.",
                                         what),
                             "Skin Action Error", 0, {}, {}, "red");
}

template <class E> void Tell(const E& event, const std::string& argument, std::string_view what) {
    if (bus.suspended) return;
    if (depth >= deepest) return Suspend(fmt::format("{}{}", what, argument));
    depth++;
    event(argument);
    depth--;
}

void TellPhase(const std::string& type) {
    SkinEvents::InvokeActionSource(type);
    if (type == "loaded") SkinEvents::InvokeEvent("imagesloaded");
}

} // namespace

void SkinEvents::InvokeEvent(std::string_view type, std::string_view item) {
    auto event = bus.events.find(type);
    if (event == bus.events.end()) return;
    Tell(event->second, std::string(item), fmt::format("InvokeEvent recursion limit reached.\nEvent: {}/", type));
}

void SkinEvents::InvokeActionSource(std::string_view type) {
    Tell(onActionSource, std::string(type), "InvokeActionSource recursion limit reached.\nAction source: ");
}

void SkinEvents::InvokeActionSourceDeferred(std::string_view type) {
    if (bus.skinRan)
        TellPhase(std::string(type));
    else
        bus.deferred.emplace_back(type);
}

void SkinEvents::RegisterElementEvent(const Referable& owner, std::string_view type, std::string_view item,
                                      std::function<void()> action) {
    bus.events[std::string(type)].Add(owner,
                                      [item = std::string(item), action = std::move(action)](const std::string& told) {
                                          if (told.empty() || told == item) action();
                                      });
}

void SkinEvents::RegisterGlobalEvent(const Referable& owner, std::string_view type, std::function<void()> action) {
    bus.events[std::string(type)].Add(owner, [action = std::move(action)](const std::string&) { action(); });
}

void SkinEvents::RunSkin() {
    bool first = !std::exchange(bus.skinRan, true);
    for (auto* type : {"nodechanged", "tagschanged"}) {
        InvokeEvent(type);
        InvokeActionSource(type);
    }
    if (first) InvokeActionSource("playerstatechanged");
    InvokeEvent("placeholder");
    InvokeEvent("variable");
    for (auto& type : std::exchange(bus.deferred, {})) TellPhase(type);
}

void SkinEvents::Reset() {
    // An event that is being told now ends, too.
    for (auto& [type, event] : bus.events) event.RemoveAll();
    bus = {};
}

} // namespace lumora
