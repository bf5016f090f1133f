#include "state/skin/SkinEvents.h"

#include "engine/base/Texts.h"
#include "foundation/ports/Dialogs.h"
#include "state/skin/SkinLoadState.h"

#include <map>
#include <memory>
#include <utility>
#include <vector>

namespace lumora {

namespace {

constexpr int deepest = 16;

/// The listeners to one type of event.
struct Audience {
    Event<> ofAll;
    std::map<std::string, Event<>> byItem;
};

struct Bus {
    /// Shared with the calls that are raising the event: a listener may open another tour, which clears this list.
    std::map<std::string, std::shared_ptr<Audience>, std::less<>> events;
    std::vector<std::string> deferred;
    bool skinRan = false, suspended = false;
    int addedSinceSweep = 0;
};
Bus bus;
/// How many events are being raised now, one inside the other.
int depth = 0;

std::string KeyOfItem(std::string_view type, std::string_view item) {
    return type.starts_with("variable") ? Lower(item) : std::string(item);
}

template <class F> void ForAllEvents(F action) {
    for (auto& [type, audience] : bus.events) {
        action(audience->ofAll);
        for (auto& [item, event] : audience->byItem) action(event);
    }
}

/// An event removes ended listeners only when it is raised, and some events never are.
void SweepListeners() {
    bus.addedSinceSweep = 0;
    struct : Referable {
    } nobody;
    ForAllEvents([&](Event<>& event) { event.Remove(nobody); });
}

Audience& AudienceToJoin(std::string_view type) {
    if (++bus.addedSinceSweep > 10'000) SweepListeners();
    auto& audience = bus.events[std::string(type)];
    if (!audience) audience = std::make_shared<Audience>();
    return *audience;
}

template <class Call, class Reason> void Tell(Call call, Reason reason) {
    if (bus.suspended || SkinEvents::deferEventsDuringParse) return;
    if (depth >= deepest) return SkinEvents::SuspendActions(reason());
    depth++;
    call();
    depth--;
}

void TellAudience(const Audience& audience, const std::string& item) {
    if (item.empty())
        for (auto& [name, event] : audience.byItem) event();
    else if (auto found = audience.byItem.find(item); found != audience.byItem.end())
        found->second();
    audience.ofAll();
}

void TellPhase(const std::string& type) {
    SkinEvents::InvokeActionSource(type);
    if (type == "loaded") SkinEvents::InvokeEvent("imagesloaded");
}

} // namespace

void SkinEvents::InvokeEvent(std::string_view type, std::string_view item) {
    auto found = bus.events.find(type);
    if (found == bus.events.end()) return;
    Tell([&, audience = found->second] { TellAudience(*audience, KeyOfItem(type, item)); },
         [&] { return fmt::format("InvokeEvent recursion limit reached.\nEvent: {}/{}", type, item); });
}

void SkinEvents::InvokeActionSource(std::string_view type) {
    Tell([&] { onActionSource(std::string(type)); },
         [&] { return fmt::format("InvokeActionSource recursion limit reached.\nAction source: {}", type); });
}

void SkinEvents::SuspendActions(std::string_view reason) {
    if (std::exchange(bus.suspended, true)) return;
    Dialogs::Get().ShowError(fmt::format("A circular action loop was detected in the skin and action processing has "
                                         "been stopped.\n\n{}\n\nPlease reload the tour or load a different tour to "
                                         "continue.",
                                         reason),
                             "Skin Action Error", 0, {}, {}, "red");
}

void SkinEvents::InvokeActionSourceDeferred(std::string_view type) {
    if (bus.skinRan)
        TellPhase(std::string(type));
    else if (!SkinLoadState::skinLoadingError)
        bus.deferred.emplace_back(type);
}

void SkinEvents::RegisterElementEvent(const Referable& owner, std::string_view type, std::string_view item,
                                      std::function<void()> action) {
    AudienceToJoin(type).byItem[KeyOfItem(type, item)].Add(owner, std::move(action));
}

void SkinEvents::RegisterGlobalEvent(const Referable& owner, std::string_view type, std::function<void()> action) {
    AudienceToJoin(type).ofAll.Add(owner, std::move(action));
}

void SkinEvents::RunSkin() {
    SweepListeners();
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
    // Also ends an event that is being raised now.
    ForAllEvents([](Event<>& event) { event.RemoveAll(); });
    bus = {};
    deferEventsDuringParse = false;
}

} // namespace lumora
