#include "images/AnimImageService.h"

#include "foundation/ports/EventManager.h"
#include "images/AnimImagePlayer.h"

namespace lumora {

void AnimImageService::Awake() {
    if (!Claim(*this)) return;
    EventManager::onResetTour.Add(*this, [this] {
        idle.Clear();
        files.Clear();
        // The holders of the old tour are gone after this frame. In the next tour, the same address may stand for
        // another picture.
        for (auto& [key, player] : players) player->RetainNoLonger();
    });
}

AnimImageHandle AnimImageService::Load(ImageRequest request, std::function<void(const ImageResult&)> onFrame) {
    AnimImageService& service = Instance() ? *Instance() : Object::Create("AnimImageService").Add<AnimImageService>();
    std::string key = request.address.Key() + (request.animate ? "" : "|still");
    Player& known = service.players[key];
    if (!known) known = service.idle.Take(key).value_or(nullptr);
    if (!known || known->Failed()) known = std::make_shared<AnimImagePlayer>(service, request);
    if (!std::exchange(known->isBusy, true)) service.busy.push_back(known);

    int id = known->Subscribe(request, std::move(onFrame));
    return AnimImageHandle([service = Ref(service), player = known, key, id] {
        if (!player->Unsubscribe(id) || !service) return;
        if (auto found = service->players.find(key); found != service->players.end() && found->second == player)
            service->Park(key);
    });
}

void AnimImageService::Park(const std::string& key) {
    Player player = std::move(players.extract(key).mapped());
    if (auto bytes = player->BytesToRetain()) idle.Admit(key, std::move(player), *bytes);
}

void AnimImageService::Update() {
    // A holder may load or drop pictures while it is called.
    for (auto& each : std::exchange(busy, {}))
        if (Player player = each.lock()) {
            player->isBusy = false;
            if (player->Publish() && !std::exchange(player->isBusy, true)) busy.push_back(player);
        }
}

} // namespace lumora
