#include "editions/brightvault/BrightvaultGallery.h"

#include "editions/brightvault/CredentialCheck.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/StorageManager.h"
#include "library/CardFace.h"
#include "library/MenuGround.h"
#include "state/tour/Navigator.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/look/ButtonTip.h"
#include "ui/widgets/ScrollingColumn.h"

#include <algorithm>

namespace lumora {

namespace {

constexpr std::string_view loginDialog = "Login", scenarioDialog = "Scenario";
constexpr const char* scenarioFile = "pano.xml";

/// The subfolders of the tour folder that hold a tour, sorted by name, with 2 before 10.
std::vector<std::string> FindScenarios(const Path& content) {
    std::vector<std::pair<std::string, std::string>> byName;
    std::error_code ignored;
    for (std::filesystem::directory_iterator entry(content, ignored), end; entry != end; entry.increment(ignored)) {
        std::string name = entry->path().filename().string();
        if (!name.starts_with('.') && exists(entry->path() / scenarioFile, ignored))
            byName.emplace_back(SortingKey(name), name);
    }
    std::ranges::sort(byName);
    std::vector<std::string> names;
    for (auto& [key, name] : byName) names.push_back(std::move(name));
    return names;
}

/// Shows the edition's ground, name and sign where other editions have the menu of tours.
void BuildHall(Object& parent) {
    constexpr float logoSize = 48;
    constexpr glm::vec2 corner{64, -32};
    Rectangle& hall = PanelCanvas::Create("Hall", Look::ScreenOrder::Menu, &parent);
    hall.GetObject().SetActive(StateManager::IsMenu());
    StateManager::appState.onChanged.Add(hall, [&hall](auto, AppState now) {
        hall.GetObject().SetActive(now == AppState::Menu);
        if (now == AppState::Menu) hall.Get<PanelCanvas>()->Recentre();
    });
    MenuGround::Create(hall);
    LineLayout& brand = Look::AddRow("Brand", hall, 16);
    brand.Get<Rectangle>()->Pin({0, 1}, corner, {600, logoSize});
    Rectangle& logo = Rectangle::Create("Logo", *brand.Get<Rectangle>(), glm::vec2(logoSize));
    logo.GetObject().Add<LayoutElement>().preferred = glm::vec2(logoSize);
    Look::AddLogo(logo, logoSize);
    Look::AddText("Name", *brand.Get<Rectangle>(), Customization::Get().ProductName(), Look::OneLine(Look::heading));
}

/// Adds the last row of a panel: a button that leaves the panel open when it is pressed.
Look::ButtonParts AddLastButton(DialogPanel& panel, const char* name, const char* words, const char* icon = nullptr) {
    LineLayout& row = Look::AddRow("Buttons", *panel.Get<Rectangle>());
    row.alignment.x = 1;
    row.padding.w = 12;
    auto parts = Look::AddButton(name, *row.Get<Rectangle>(), words, icon, Look::ButtonKind::Main);
    panel.mainButton = parts.button;
    return parts;
}

} // namespace

void BrightvaultGallery::Awake() {
    BuildHall(GetObject());
    BuildLogin();
    BuildScenario();
    SplashController::onSplashScreenFinished.Add(*this, [this] { StartRoutine(Begin()); });
    EventManager::onMenuShown.Add(*this, [this] {
        if (!signedIn) return;
        ListScenarios();
        // A screen that has begun anew by itself has closed all panels.
        if (!DialogManager::IsDialogOpen(scenarioDialog)) Dialogs::Get().ShowDialog(scenarioDialog, {}, {});
    });
}

void BrightvaultGallery::Update() {
    constexpr float height = 56, between = 8, mostInView = 6;
    FitScrollingColumn(*togglesHolder, mostInView * (height + between) - between);
}

void BrightvaultGallery::OnFocus(bool focused) {
    if (focused && signedIn && StateManager::IsMenu()) ListScenarios();
}

void BrightvaultGallery::BuildLogin() {
    constexpr float width = 430, eye = 48, between = 12;
    DialogManager& dialogs = DialogManager::The();
    DialogPanel& panel =
        DialogPanel::Create(std::string(loginDialog), dialogs.CanvasPlace(), "Login/Title", "Login/Text");
    // The panel can't be closed without signing in.
    panel.dismissible = false;
    Rectangle& place = *panel.Get<Rectangle>();
    usernameInput = Look::AddField("Name", place, width, "Login/Name");
    Rectangle& row = *Look::AddRow("PasswordRow", place, between).Get<Rectangle>();
    passwordInput = Look::AddField("Password", row, width - eye - between, "Login/Password");
    passwordInput->SetContent(InputField::Content::Password);
    showPassword = Look::AddIconButton("ShowPassword", row, "Login/ShowPassword", Look::Icon::watched);
    showPassword.button->onToggle.Add(*this, [this] { TogglePassVisibility(); });
    for (auto& field : {usernameInput, passwordInput}) field->shared = false;

    TextStyle status = Untagged(Look::small, 3);
    statusText = Look::AddText("Status", place, {}, status, Look::clay);
    statusText->GetObject().Add<LayoutElement>().smallest.y = status.lineHeight;
    signInButton = AddLastButton(panel, "SignIn", "Login/SignIn");
    signInButton.button->onClick.Add(*this, [this] { DoLogin(); });
    usernameInput->onSubmit.Add(*this, [this](auto&) { passwordInput->Activate(); });
    passwordInput->onSubmit.Add(*this, [this](auto&) { DoLogin(); });
    FontReplacer::ChangeFont(panel.GetObject());
    dialogs.Register(panel);
}

void BrightvaultGallery::BuildScenario() {
    DialogManager& dialogs = DialogManager::The();
    DialogPanel& panel =
        DialogPanel::Create(std::string(scenarioDialog), dialogs.CanvasPlace(), "Scenario/Title", "Scenario/Text");
    panel.dismissible = false;
    panel.inMenuOnly = true;
    togglesHolder = AddScrollingColumn("Scenarios", *panel.Get<Rectangle>());
    togglesHolder->Get<LineLayout>()->spacing = 8;
    startButton = AddLastButton(panel, "Start", "Scenario/Start", Look::Icon::play);
    startButton.button->onClick.Add(*this, [this] { RunScenario(); });
    dialogs.Register(panel);
}

// Signing in.

Routine BrightvaultGallery::Begin() {
    co_await Until([] { return !Consent::IsMissing(); });
    ShowLogin();
}

void BrightvaultGallery::ShowLogin() {
    Log::Info("[BrightvaultGallery ShowLogin] ShowLogin");
    Dialogs::Get().ShowDialog(loginDialog, {}, {});
    Look::SetWords(*statusText, {});
    if (!CredentialCheck::Configured()) return Refuse("Login/NobodyCan");
    usernameInput->Activate();
}

void BrightvaultGallery::TogglePassVisibility() {
    bool hidden = passwordInput->GetContent() == InputField::Content::Password;
    passwordInput->SetContent(hidden ? InputField::Content::Text : InputField::Content::Password);
    showPassword.icon->SetText(hidden ? Look::Icon::hidden : Look::Icon::watched);
    showPassword.place->Get<ButtonTip>()->SetWords(hidden ? "Login/HidePassword" : "Login/ShowPassword");
    passwordInput->Activate();
}

void BrightvaultGallery::DoLogin() {
    if (!checking.Running()) checking = StartRoutine(CheckLogin());
}

Routine BrightvaultGallery::CheckLogin() {
    Log::Info("[BrightvaultGallery DoLogin] Somebody signs in");
    if (!CredentialCheck::Configured()) co_return Refuse("Login/NobodyCan");
    Look::SetWords(*statusText, {});
    signInButton.button->SetInteractable(false);
    auto accepted = co_await CredentialCheck::Accepts(std::string(Trim(usernameInput->Text())), passwordInput->Text());
    signInButton.button->SetInteractable(true);
    if (accepted && *accepted) co_return SignIn();
    passwordInput->SetText({});
    passwordInput->Activate();
    Refuse("Login/Wrong");
}

void BrightvaultGallery::Refuse(std::string_view reason) {
    Log::Info("[BrightvaultGallery DoLogin] {}", LanguageTools::GetTranslation(reason));
    Look::SetWords(*statusText, reason);
}

void BrightvaultGallery::SignIn() {
    signedIn = true;
    for (auto& field : {usernameInput, passwordInput}) field->SetText({});
    Dialogs::Get().CloseDialog(loginDialog);
    ListScenarios();
    Dialogs::Get().ShowDialog(scenarioDialog, {}, {});
}

// Scenarios.

void BrightvaultGallery::ListScenarios() {
    listing =
        Workers::Run([content = Path(StorageManager::preferredStoragePath)](auto) { return FindScenarios(content); });
    listing.Then([this](auto& found) { ShowScenarios(found ? *found : std::vector<std::string>()); });
}

void BrightvaultGallery::ShowScenarios(const std::vector<std::string>& folders) {
    std::vector<Object*> rows = togglesHolder->GetObject().Children();
    if (!folders.empty() && std::ranges::equal(rows, folders, {}, &Object::Name)) return;
    std::string chosen = ChosenScenario();
    for (Object* old : rows) old->Destroy();
    for (const std::string& folder : folders) {
        VRToggle& toggle = Look::AddAnswer(folder, *togglesHolder, {});
        Label& label = *toggle.GetObject().Child("Text")->Get<Label>();
        label.SetStyle(Untagged(Look::text, 2));
        label.SetText(folder);
        toggle.toggleName = folder;
        toggle.SetOn(folder == chosen, false);
        toggle.onChanged.Add(*this, [this](bool) { ChoiceChanged(); });
    }
    FontReplacer::ChangeFont(togglesHolder->GetObject());
    togglesHolder->GetObject().Parent()->SetActive(!folders.empty());
    std::string text =
        folders.empty() ? LanguageTools::GetTranslation("Scenario/None", {}, {StorageManager::preferredStoragePathText})
                        : "Scenario/Text";
    DialogManager::UpdateDialog(scenarioDialog, {}, text);
    ChoiceChanged();
}

std::string BrightvaultGallery::ChosenScenario() const {
    for (VRToggle* toggle : togglesHolder->GetObject().GetAllBelow<VRToggle>(true))
        if (toggle->IsOn()) return toggle->toggleName;
    return {};
}

void BrightvaultGallery::ChoiceChanged() { startButton.button->SetInteractable(!ChosenScenario().empty()); }

void BrightvaultGallery::RunScenario() {
    std::string name = ChosenScenario();
    if (name.empty()) return Log::Warning("[BrightvaultGallery RunScenario] No scenario selected");
    Log::Info("[BrightvaultGallery RunScenario] Selected Scenario: {}", name);
    Path file = Path(StorageManager::preferredStoragePath) / name / scenarioFile;
    std::string path = Replace(file.string(), "\\", "/");
    std::error_code ignored;
    if (!std::filesystem::exists(path, ignored)) {
        Log::Info("[BrightvaultGallery RunScenario] Scenario file not found: {}", path);
        return Dialogs::Get().ShowError("Scenario file not found: " + path, "ERROR", 0, {}, {}, "red");
    }
    Navigator::Get().StartTour(Address::OfTour("file://" + path), TourType::Storage, true);
}

} // namespace lumora
