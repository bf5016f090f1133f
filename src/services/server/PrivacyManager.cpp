/*
 * Builds the dialog that asks for consent to store data, and carries out the answer. Build creates
 * the component, Awake makes the dialog and connects its handlers, and Start opens it when consent
 * is missing. Both buttons end in Confirm, which stores the answer in the preferences and a file
 * and submits a record of it. ShowPolicy swaps the message for a page with the policy, and
 * UpdateTexts sets the words again whenever the language or the page changes.
 */
#include "services/server/PrivacyManager.h"

#include "content/InternetManager.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/ConsentFileStore.h"
#include "services/server/PrivacyConsentClient.h"
#include "state/tour/Navigator.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/headset/ClickAdvice.h"
#include "ui/web/TourPages.h"
#include "ui/widgets/PreferenceWidgets.h"

namespace lumora {

namespace {

constexpr float usualWidth = 480;
constexpr glm::vec2 pageSize{718, 360};

// The switch changes only `chosen`. `given` is written in Confirm alone, so closing the dialog
// without an answer leaves the earlier one in force.
Preference<bool>&given = preferences.consentDataStorage, &chosen = preferences.consentDataStorageTemp;

const PrivacySettings& Policy() { return Customization::Get().privacySettings; }
/// The words for where users can change their answer. Some editions have no settings, and a public screen has no menu
/// in its tours either.
const char* WhereToChange() {
    if (preferences.SettingsAreReachable()) return "Privacy/Consent";
    return Customization::Get().appSettings.popupMenuEnabled ? "Privacy/ConsentInTours" : "";
}

PrivacySettings::PolicySetting OwnTexts() { return Policy().TextsFor(LanguageTools::CurrentLanguageCode()); }

} // namespace

void PrivacyManager::Build() {
    // Comes before the check below, so texts can name the policy's address even in an edition that
    // does not ask.
    LanguageParameters::Provide("PRIVACYPOLICY", GetPolicyUrl);
    if (!Policy().usePrivacyConsent) return;
    Object& object = Object::Create("Privacy");
    object.Add<PrivacyConsentClient>();
    object.Add<PrivacyManager>();
}

void PrivacyManager::Awake() {
    if (!Claim(*this)) return;
    BuildDialog();
    LanguageTools::onLanguageChanged.Add(*this, [this] { UpdateTexts(); });
    chosen.onChange.Add(*this, [this](Scope) { FollowChoice(); });
}

void PrivacyManager::Start() {
    if (Consent::IsMissing()) OpenPrivacyDialog();
}

void PrivacyManager::BuildDialog() {
    dialog = DialogPanel::Create("Privacy", DialogManager::The().CanvasPlace(), "Privacy/Title", "Privacy/Text");
    Rectangle& panel = *dialog->Get<Rectangle>();
    page = Rectangle::Create("Page", panel);
    page->GetObject().Add<LayoutElement>().preferred.y = pageSize.y;
    // Whether this object is active is the only record of the policy being open: the button,
    // ShowPolicy and UpdateTexts all read it.
    page->GetObject().SetActive(false);
    Rectangle& links = *Look::AddRow("Policy", panel).Get<Rectangle>();
    auto open = Look::AddButton("Open", links, "Privacy/Open", Look::Icon::document);
    openText = open.label;
    open.button->onToggle.Add(*this, [this] { ShowPolicy(!page->GetObject().Active()); });
    BuildChoice(panel);
    ClickAdvice::AddTo(panel);
    rejectText = dialog->AddButton("Reject", "Privacy/Reject").label;
    auto confirm = dialog->AddButton("Accept", "Privacy/Accept", true);
    acceptText = confirm.label;
    accept = confirm.button;
    // Accept confirms what the switch shows, so with the switch off it records a refusal. That can
    // happen only where consent is not required, as FollowChoice disables the button otherwise.
    dialog->onButton.Add(*this, [this](auto& name) { name == "Accept" ? Confirm(chosen.Get()) : Reject(); });
    // Closing the dialog also closes the policy, so the next opening starts with the message and
    // the usual width.
    dialog->onClosed.Add(*this, [this] { ShowPolicy(false); });
    // The back control changes nothing, and is no answer.
    dialog->backButton = {};
    DialogManager::The().Register(*dialog);
    AddToTourMenu();
    UpdateTexts();
}

void PrivacyManager::AddToTourMenu() {
    // The button is added only where the settings cannot be reached but tours have a popup menu.
    // The string_view makes this compare the characters, not two pointers.
    if (WhereToChange() != std::string_view("Privacy/ConsentInTours")) return;
    Object* header = DialogManager::GetDialog("TourDialog")->GetObject().Child("Header");
    if (!header) return; // the edition has a panel of its own
    auto open = Look::AddIconButton("YourData", *header->Get<Rectangle>(), "Settings/Consent", Look::Icon::settings);
    open.button->onClick.Add(*this, [this] { OpenPrivacyDialog(); });
    open.place->GetObject().SetSiblingIndex(header->Child("Close")->SiblingIndex());
}

void PrivacyManager::BuildChoice(Rectangle& panel) {
    consentText = Look::AddText("Consent", panel, {}, Look::text);
    Rectangle& row = *Look::AddRow("Choice", panel).Get<Rectangle>();
    VRToggle& toggle = Look::AddSwitch("Switch", row);
    toggle.sendToRemote = false;
    toggle.GetObject().Add<VRSettingsToggle>(chosen);
    toggleText = Look::AddText("Text", row, "Privacy/Toggle", Look::text);
    Look::TakeRest(toggleText->Place());
}

void PrivacyManager::OpenPrivacyDialog() {
    // Drops a choice that was made earlier but not confirmed.
    chosen.Set(given.Get());
    // As long as consent is missing, the dialog cannot be dismissed without an answer.
    dialog->dismissible = !Consent::IsMissing();
    UpdateTexts();
    // Called directly as well, so that the button is right even when the line above left `chosen`
    // at the same value.
    FollowChoice();
    DialogManager::The().ShowDialog("Privacy");
}

/// An edition that requires consent can do nothing without it.
void PrivacyManager::FollowChoice() { accept->SetInteractable(chosen.Get() || !Policy().requireDataStorageConsent); }

void PrivacyManager::Confirm(bool granted) {
    // Reject can come here with the switch still on, so the switch is brought into line with the
    // answer.
    chosen.Set(granted);
    given.Set(granted);
    // An edition may send nothing until users agree. What they have switched off themselves stays off.
    for (auto* each : preferences.Reports())
        if (granted && !each->IsChosen()) each->Set(true);
    ConsentFileStore::Save(granted, Policy().policyVersion);
    PrivacyConsentClient::The().SubmitConsent(
        Policy().PolicyConsent("privacy_policy", Policy().policyVersion, granted));
}

/// The record is sent while the program ends, or at the next start.
void PrivacyManager::Reject() {
    // Must come before QuitApp, or the program could end without the refusal being saved.
    Confirm(false);
    if (Policy().requireDataStorageConsent) Navigator::Get().QuitApp({}, 0);
}

// The policy in the panel.

std::string PrivacyManager::GetPolicyUrl() {
    // An address given for the current language is used as it stands; only the common one gets the
    // language added. In German, "policy" becomes "policy?lang=de" and "policy?v=2" becomes
    // "policy?v=2&lang=de".
    if (std::string own = OwnTexts().url; !own.empty()) return own;
    std::string address = Policy().policyUrl;
    if (address.empty() || !Policy().addLanguageCodeToUrl) return address;
    return address + (address.find('?') == address.npos ? "?" : "&") + "lang=" + LanguageTools::CurrentLanguageCode();
}

void PrivacyManager::ShowPolicy(bool on) {
    // Without this, a second call with true would put another frame into the page.
    if (on == page->GetObject().Active()) return;
    constexpr float inset = 50, margin = 24;
    page->GetObject().SetActive(on);
    Rectangle& panel = *dialog->Get<Rectangle>();
    float widest = DialogManager::The().CanvasPlace().Size().x - 2 * margin;
    // The page wants 718 + 50 = 768, but the panel keeps a margin of 24 on both sides: on a canvas
    // 800 wide it gets 752, on one 1000 wide the full 768.
    panel.SetSizeOffset({on ? std::min(pageSize.x + inset, widest) : usualWidth, panel.SizeOffset().y});
    dialog->message->GetObject().SetActive(!on);
    UpdateTexts();
    // The frame goes with the page, so each opening makes a new one and takes the address for the
    // language of that moment.
    if (!on) return page->GetObject().DestroyChildren();
    PageFrame& frame = PageFrame::AddTo(Rectangle::Create("Frame", *page).Fill());
    // The edition's stored copy is read only without internet. If there is none, or it cannot be
    // read, the frame is given the web address after all.
    auto kept = InternetManager::internetAccessible || Policy().offlineWebPolicy.empty()
                    ? std::nullopt
                    : ReadFile(Customization::Get().File(Policy().offlineWebPolicy));
    frame.Show(Address::OfProgram(kept ? ownPagesAddress : GetPolicyUrl()), kept.value_or(""));
}

void PrivacyManager::UpdateTexts() {
    PrivacySettings::PolicySetting texts = OwnTexts();
    bool isOpen = page->GetObject().Active();
    // A text that the edition leaves empty falls back to the usual one, each label on its own.
    auto set = [](Ref<Label>& label, const std::string& own, const char* usual) {
        Look::SetWords(*label, own.empty() ? usual : own);
    };
    set(dialog->title, texts.titleLabel, "Privacy/Title");
    dialog->message->SetText(texts.policyText.empty() ? "Privacy/Text" : texts.policyText);
    // One button both opens and closes the policy, so its words depend on the state of the page.
    isOpen ? set(openText, texts.closePolicyLabel, "Privacy/Close")
           : set(openText, texts.openPolicyLabel, "Privacy/Open");
    set(consentText, texts.consentLabel, WhereToChange());
    set(toggleText, texts.toggleLabel, "Privacy/Toggle");
    set(rejectText, texts.rejectLabel,
        Policy().requireDataStorageConsent ? "Privacy/RejectAndLeave" : "Privacy/Reject");
    set(acceptText, texts.acceptLabel, "Privacy/Accept");
    // Hidden when there is no page to open.
    openText->GetObject().GetAbove<VRButton>(true)->GetObject().Parent()->SetActive(!GetPolicyUrl().empty());
}

} // namespace lumora
