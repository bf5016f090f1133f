#include "session/panels/UsersPanel.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "session/RemoteControl.h"
#include "session/panels/SwitchLook.h"
#include "ui/widgets/ScrollingColumn.h"

namespace lumora {

UsersPanel& UsersPanel::Build(Rectangle& canvas) {
    LineLayout& column = Look::AddColumn("Users", canvas, 8);
    column.padding = {8, 8, 8, 16};
    column.fillAcross = true;
    column.GetObject().Add<FitContent>().height = true;
    Rectangle& place = column.Get<Rectangle>()->SetSizeOffset({width, 0});
    Look::AddPanel(place);
    auto& panel = column.GetObject().Add<UsersPanel>();
    panel.BuildHeader(place);
    panel.BuildList(place);
    panel.Listen();
    return panel;
}

void UsersPanel::BuildHeader(Rectangle& panel) {
    LineLayout& line = Look::AddRow("Header", panel, 8);
    line.padding = {12, 0, 4, 0};
    Rectangle& header = *line.Get<Rectangle>();
    heading = Look::AddText("Heading", header, {}, Look::OneLine(Look::heading));
    Look::TakeRest(heading->Place());
    RemoteControl& session = RemoteControl::The();
    if (!Customization::Get().appSettings.allowRemoteControl) {
        auto parts = Look::AddIconButton("Handle", header, "Buttons/HideUserList", Look::Icon::down,
                                         Look::ButtonKind::Usual, VRButton::VRButtonTypes::Toolbar);
        parts.button->onToggle.Add(*this, [this] { ToggleUserListPosition(); });
        handle = parts.button;
        return;
    }
    if (Customization::Get().appSettings.allowMicrophone) {
        microphonesButton =
            SwitchLook::AddIconButton("Microphones", header, Look::Icon::microphone, Look::Icon::microphoneOff,
                                      "Buttons/EnableMics", "Buttons/DisableMics");
        microphonesButton->onToggle.Add(*this, [&session] { session.ToggleOtherMics(); });
    }
    soundsButton = SwitchLook::AddIconButton("Sounds", header, Look::Icon::sound, Look::Icon::soundOff,
                                             "Buttons/EnableAudioBackround", "Buttons/DisableAudioBackround");
    soundsButton->onToggle.Add(*this, [&session] { session.ToggleSoundsEveryone(); });
}

void UsersPanel::BuildList(Rectangle& panel) {
    userList = AddScrollingColumn("View", panel);
    view = userList->GetObject().Parent()->Get<Rectangle>();
}

void UsersPanel::Listen() {
    PlayerScript::onUserStarted.Add(*this, [this](PlayerScript& player) { AddUserBar(player); });
    PlayerScript::onUserStopped.Add(*this, [this](PlayerScript& player) { RemoveUserBar(player); });
    PlayerScript::onStatusChanged.Add(*this, [this](PlayerScript& player) {
        UserBar* row = RowOf(player);
        if (!row) return;
        row->ShowName();
        row->UpdateStatusIcons();
        row->ShowScore();
        row->UpdateButtons();
    });
    PlayerScript::onRolesChanged.Add(*this, [this] {
        for (UserBar* row : userList->GetObject().GetAllBelow<UserBar>(true)) row->UpdateButtons();
        // Only guides may switch the microphones and sounds of all users.
        const PlayerScript* user = RemoteControl::The().localPlayer.Get();
        for (auto& button : {microphonesButton, soundsButton})
            if (button) button->GetObject().SetActive(user && user->isGuide);
    });
    for (PlayerScript* player : RemoteControl::The().GetPlayers()) AddUserBar(*player);
}

UserBar* UsersPanel::RowOf(const PlayerScript& player) const {
    for (UserBar* row : userList->GetObject().GetAllBelow<UserBar>(true))
        if (row->Player() == &player) return row;
    return nullptr;
}

void UsersPanel::AddUserBar(PlayerScript& player) {
    if (RowOf(player)) return;
    Log::Info("[UsersPanel AddUserBar] Creating userbar for: {}", player.Name());
    UserBar& row = UserBar::Create(*userList, player);
    if (player.IsLocalPlayer()) row.GetObject().SetSiblingIndex(0);
    // The user at the station needs no row: all actions are in the bar.
    if (player.IsLocalPlayer() && player.isHost) row.GetObject().SetActive(false);
    if (RemoteControl::The().localPlayer) row.UpdateButtons();
    CountVisitors();
}

void UsersPanel::RemoveUserBar(PlayerScript& player) {
    if (UserBar* row = RowOf(player)) row->GetObject().Destroy();
    CountVisitors();
}

void UsersPanel::CountVisitors() {
    auto rows = userList->GetObject().GetAllBelow<UserBar>(true);
    auto count = std::ranges::count_if(rows, [](UserBar* row) { return row->Player() && !row->Player()->isHost; });
    heading->SetText(count == 1 ? LanguageTools::GetTranslation("Session/OneVisitor")
                                : LanguageTools::GetTranslation("Session/Visitors", {}, {std::to_string(count)}));
}

void UsersPanel::Update() {
    FitScrollingColumn(*userList, std::max(room, 0.0f));
    const PlayerScript* user = RemoteControl::The().localPlayer.Get();
    if (user && microphonesButton) microphonesButton->ChangeButtonIcon(user->isMicAllowed);
    if (user && soundsButton) soundsButton->ChangeButtonIcon(user->isSoundAllowed);
}

void UsersPanel::ToggleUserListPosition() {
    if (Customization::Get().appSettings.allowRemoteControl) return;
    hideList = !hideList;
    for (UserBar* row : userList->GetObject().GetAllBelow<UserBar>(true)) row->ShowPanoInfo(false);
    view->GetObject().SetActive(!hideList);
    handle->Get<ButtonTip>()->SetWords(hideList ? "Buttons/ShowUserList" : "Buttons/HideUserList");
}

} // namespace lumora
