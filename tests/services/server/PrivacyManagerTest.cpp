/*
 * Plays the question for consent from the dialog to the record that reaches the server. The
 * fixture is a world with an interface and also the navigator, so a refusal that quits the program
 * is only counted. Start builds the manager and gives the dialog time to open; the tests then work
 * its parts and read consent, stored file and submitted records. Decisions wait in a client that
 * sends them later, which is why many tests change the server's answer in between.
 */
#include "services/server/PrivacyManager.h"

#include "content/InternetManager.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/ConsentFileStore.h"
#include "services/server/PrivacyConsentClient.h"
#include "state/tour/Navigator.h"
#include "support/EditionServer.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

struct Privacy : InterfaceWorld, Navigator {
    Privacy() {
        // Registers the fixture as navigator, so that QuitApp below is called instead of ending
        // anything.
        PlugIn();
        edition.appName = "Our App";
        edition.useApiV2 = true;
        edition.serverUrlV2 = server.Address();
        edition.apiKey = EditionServer::key;
        policy.usePrivacyConsent = policy.requireDataStorageConsent = true;
        AppInfo::userDeviceSerial = "SERIAL-7";
        AppInfo::userName = "Ann";
        server.Answer("/privacy/consent-submit.php", {});
        DialogManager::Build();
    }
    void QuitApp(std::string_view, int) override { quits++; }
    void Start() {
        PrivacyManager::Build();
        world.Run(0.5);
    }
    std::vector<Json> Records(size_t count) {
        // The long limit leaves room for the pauses between repeated attempts. What comes back are
        // all records taken so far, which may be more than asked for.
        EXPECT_TRUE(world.StepUntil([&] { return server.Taken("/privacy/consent-submit.php").size() >= count; }, 600));
        return server.Taken("/privacy/consent-submit.php");
    }

    AppSettings& edition = Customization::Get().appSettings;
    PrivacySettings& policy = Customization::Get().privacySettings;
    // The server reads the world's clock, so both sides agree on the time even when the test runs
    // it ahead.
    EditionServer server{[clock = world.clock] { return clock->Wall(); }};
    int quits = 0;
};
using PrivacyInEveryWay = InEveryWay<Privacy>;
INSTANTIATE_TEST_SUITE_P(, PrivacyInEveryWay, everyWay, testing::PrintToStringParamName());

// Both pointers are used unchecked: the dialog must exist and contain a part of that name.
Object& Part(std::string_view name) { return *DialogManager::GetDialog("Privacy")->GetObject().FindBelow(name); }

TEST_P(PrivacyInEveryWay, ConsentIsGivenWithTheSwitchAndKept) {
    // The edition has both kinds of logging off, and the user has an earlier choice for usage
    // logging alone. The checks below show that consent turns on error logging but respects that
    // choice.
    policy.allowErrorLogging = policy.allowRegularLogging = false;
    preferences.consentUsageLogging.Set(false);
    Start();
    ASSERT_TRUE(DialogManager::IsDialogOpen("Privacy"));
    EXPECT_EQ(Part("HowToClick").Active(), XRManager::vrActive) << "nothing else has explained it yet";
    DialogManager::GoBack();
    EXPECT_TRUE(DialogManager::IsDialogOpen("Privacy")) << "nothing would start";
    // Accept stays locked until the switch is turned, so a single press cannot give consent.
    EXPECT_FALSE(Part("Accept").Get<VRButton>()->Interactable());
    Work(Part("Switch"));
    Work(Part("Accept"));
    EXPECT_FALSE(DialogManager::IsDialogOpen("Privacy"));
    EXPECT_TRUE(Consent::ToData() && !Consent::IsMissing());
    EXPECT_TRUE(Consent::ToErrorLogging()) << "the edition has left it to the user";
    EXPECT_FALSE(Consent::ToUsageLogging()) << "the user has switched it off before";
    EXPECT_TRUE(ConsentFileStore::TryLoad()->granted);
    Json record = Records(1).front();
    // With consent the record names the device and the user; joined they read "SERIAL-7" and
    // "Ann".
    EXPECT_EQ(record["serial_number"].get<std::string>() + record["custom_id"].get<std::string>(), "SERIAL-7Ann");
    EXPECT_TRUE(record["consent_value"].get<bool>());
}

TEST_F(Privacy, WhoRefusesLeavesAndNothingTellsWhoThatWas) {
    InternetManager::internetAccessible = false;
    // Status 503 keeps the records waiting, so the accepted one is still unsent when the refusal
    // follows.
    server.Answer("/privacy/consent-submit.php", {.status = 503});
    Start();
    Work(Part("Switch"));
    Work(Part("Accept"));
    PrivacyManager::The().OpenPrivacyDialog();
    world.Run(0.5);
    Work(Part("Reject"));
    EXPECT_EQ(quits, 1);
    EXPECT_FALSE(Consent::ToData() || ConsentFileStore::TryLoad()->granted);

    // Requests that are already on their way were sent with consent.
    auto taken = [&] { return server.Taken("/privacy/consent-submit.php").size(); };
    // Waits until a whole second passes without a new request. Only then is it certain that later
    // records were built after the refusal.
    size_t before = taken();
    while (world.StepUntil([&] { return taken() > before; }, 1)) before = taken();
    server.Answer("/privacy/consent-submit.php", {});
    auto records = Records(before + 2);
    // Exactly two decisions are waiting, first the consent and then the refusal. Even the first
    // now goes out without serial number and name; only the unique id of 64 characters remains.
    for (size_t at : {before, before + 1}) {
        EXPECT_EQ(records[at]["consent_value"], at == before) << "in the order of the decisions";
        EXPECT_EQ(records[at]["serial_number"].get<std::string>() + records[at]["custom_id"].get<std::string>(), "");
        EXPECT_EQ(records[at]["unique_id"].get<std::string>().size(), 64u);
    }
    // The flag is static and must be set back for the tests that follow.
    InternetManager::internetAccessible = true;
    EXPECT_FALSE(world.Logged("SERIAL-7"));
}

TEST_F(Privacy, ANewerPolicyIsAskedForAnew) {
    preferences.consentDataStorage.Set(true);
    // The user agreed to version 2 while the edition now has version 3, so the stored consent no
    // longer counts and the dialog opens.
    ConsentFileStore::Save(true, 2);
    policy.policyVersion = 3;
    Preferences::Init();
    Start();
    EXPECT_TRUE(DialogManager::IsDialogOpen("Privacy") && Consent::IsMissing());
}

TEST_F(Privacy, ARecordThatIsRefusedForGoodHoldsUpNoOther) {
    policy.requireDataStorageConsent = false;
    Start();
    EXPECT_FALSE(DialogManager::IsDialogOpen("Privacy")) << "nobody has to decide";
    // Status 400 is final: the record is dropped and the queue becomes empty. A 503 would have
    // kept it waiting.
    server.Answer("/privacy/consent-submit.php", {.status = 400});
    auto decide = [&](const char* how) {
        PrivacyManager::The().OpenPrivacyDialog();
        world.Run(0.5);
        Work(Part(how));
    };
    decide("Accept");
    ASSERT_TRUE(world.StepUntil([] { return PrivacyConsentClient::The().Waiting() == 0; }));
    server.Answer("/privacy/consent-submit.php", {});
    decide("Reject");
    // One record was refused and one accepted, which makes two requests.
    EXPECT_EQ(Records(2).size(), 2u);
    // Refusing does not quit here, because the edition does not require the consent.
    EXPECT_EQ(quits, 0);
}

struct PrivacyWithoutSettings : Privacy, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, PrivacyWithoutSettings, testing::Bool());

TEST_P(PrivacyWithoutSettings, TheMenuInATourLeadsToTheQuestion) {
    policy.requireDataStorageConsent = false;
    // Both values take away the usual way through the settings: true by a custom menu, false by
    // hiding them. The menu of the tour must offer the question in either case.
    edition.useCustomMenu = GetParam();
    preferences.hideSettings.SetForThisRun(!GetParam());
    Start();
    DialogManager::The().ShowDialog("TourDialog");
    world.Run(0.5);
    Work("Dialogs/Panels/TourDialog/Header/YourData");
    EXPECT_TRUE(DialogManager::IsDialogOpen("Privacy"));
    EXPECT_NE(Part("Consent").Get<Label>()->Text().find("menu of a tour"), std::string::npos);
}

TEST_F(Privacy, AnotherEditionsServerNeverHearsOfADecision) {
    server.Answer("/privacy/consent-submit.php", {.status = 503});
    policy.requireDataStorageConsent = false;
    Start();
    PrivacyManager::The().OpenPrivacyDialog();
    world.Run(0.5);
    Work(Part("Reject"));
    EXPECT_EQ(Records(1).size(), 1u);
    // Plays a start as another edition: the old client goes, the named edition is loaded, and a
    // new client gets 20 seconds to send. App name and key are the same for both, so they cannot
    // tell the editions apart.
    auto startAs = [&](const char* name, const EditionServer& other) {
        PrivacyConsentClient::The().GetObject().Destroy();
        world.Step();
        Customization::Get().Load(name);
        AppInfo::appName = "Renamed";
        edition.appName = "Our App";
        edition.useApiV2 = true;
        edition.apiKey = EditionServer::key;
        edition.serverUrlV2 = other.Address();
        Object::Create("Next").Add<PrivacyConsentClient>();
        world.Run(20);
    };
    EditionServer other{[clock = world.clock] { return clock->Wall(); }};
    other.Answer("/privacy/consent-submit.php", {});
    startAs("guide", other);
    // The record still waits and the other server has received nothing, although it would have
    // accepted it.
    EXPECT_EQ(PrivacyConsentClient::The().Waiting(), 1u);
    EXPECT_TRUE(other.Taken("/privacy/consent-submit.php").empty());
    server.Answer("/privacy/consent-submit.php", {});
    startAs("lumora", server);
    EXPECT_TRUE(world.StepUntil([] { return PrivacyConsentClient::The().Waiting() == 0; }));
    // The client has to remember which edition a record belongs to, but that note is not part of
    // what is sent.
    EXPECT_FALSE(server.Taken("/privacy/consent-submit.php").back().contains("edition"));
}

TEST_F(Privacy, TheEditionsWordsAndPolicyFollowTheLanguage) {
    PrivacySettings::PolicySetting german;
    german.languageCode = "de";
    german.titleLabel = "Einverstanden?";
    german.url = "https://x/de";
    // Only German has its own entry. English therefore uses the built-in title and the general
    // address.
    policy.policySettings = {german};
    policy.policyUrl = "https://x/policy?v=2";
    Start();
    EXPECT_EQ(DialogManager::GetDialog("Privacy")->title->Text(), "Your data");
    // The address already has a query, so the language is joined with "&" and not with "?".
    EXPECT_EQ(LanguageParameters::FormatText("{[PRIVACYPOLICY]}"), "https://x/policy?v=2&lang=en");
    LanguageTools::SetLanguage("Deutsch");
    // The dialog is already open and changes its title on the spot. The German address is used as
    // it is, without a language added.
    EXPECT_EQ(DialogManager::GetDialog("Privacy")->title->Text(), "Einverstanden?");
    EXPECT_EQ(PrivacyManager::GetPolicyUrl(), "https://x/de");
}

} // namespace
} // namespace lumora
