#include "session/UserLinks.h"

#include "engine/base/Log.h"
#include "session/RemoteControl.h"
#include "session/mirroring/SyncStateManager.h"

namespace lumora {

static std::vector<PlayerScript*> AllUsers() {
    auto* control = RemoteControl::Instance();
    return control ? control->GetPlayers() : std::vector<PlayerScript*>();
}

static bool IsNoGuide(const PlayerScript& user, std::string_view command) {
    if (user.isGuide) return false;
    Log::Warning("S [PlayerScript {}] {} is not a guide", command, user.Name());
    return true;
}

void SetFollowMe(PlayerScript& guide, bool on) {
    if (IsNoGuide(guide, "CmdFollowMe")) return;
    guide.followMe = on;
    for (PlayerScript* user : AllUsers()) {
        // Users who watch others must not be moved along, nor the station. And a guide who follows another user could
        // lead nobody.
        bool stays = user->isViewing || user->isHost || user == &guide || !user->isJoined;
        if (user != &guide) user->followMe = false; // nobody follows another guide any more
        user->isFollowing = on && !stays ? &guide : nullptr;
    }
}

void SetLock(PlayerScript& guide, bool on) {
    if (IsNoGuide(guide, "CmdLockUsers")) return;
    for (PlayerScript* user : AllUsers()) {
        user->isLocking = on && user == &guide;
        user->isLockedBy = on && user != &guide && user->isJoined ? &guide : nullptr;
        if (user->isLockedBy) SyncStateManager::The().Welcome(*user);
    }
}

void LetAllGo(PlayerScript& guide) {
    if (guide.isLocking) SetLock(guide, false);
    guide.followMe = false;
    for (PlayerScript* user : AllUsers()) // another guide may lead the others then
        if (user->isFollowing.Get() == &guide) user->isFollowing = nullptr;
}

void TieNewcomer(PlayerScript& newcomer) {
    for (PlayerScript* user : AllUsers()) {
        if (user == &newcomer) continue;
        if (user->isLocking) newcomer.isLockedBy = user;
        if (user->followMe && !newcomer.isHost) newcomer.isFollowing = user;
    }
    if (newcomer.isLockedBy) SyncStateManager::The().Welcome(newcomer);
}

void Untie(PlayerScript& leaving) {
    LetAllGo(leaving);
    for (auto* link : {&leaving.isFollowing, &leaving.isLockedBy}) *link = nullptr;
}

void ReleaseLinks(PlayerScript& leaving) {
    for (PlayerScript* user : AllUsers())
        for (auto* link : {&user->isLockedBy, &user->isFollowing, &user->isViewing, &user->isViewedBy})
            if (link->Get() == &leaving) *link = nullptr;
}

} // namespace lumora
