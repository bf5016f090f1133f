#include "library/PreviewCard.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "library/TourMemory.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourNames.h"

namespace lumora {

namespace {

[[maybe_unused]] const bool cardsRepeatable[] = {
    MethodTable::AddRepeatable<PreviewCard>("ClickPlay", [](PreviewCard& card, auto) { card.ClickPlay(); }),
    MethodTable::AddRepeatable<PreviewCard>("ToggleDelete", [](PreviewCard& card, auto) { card.ToggleDelete(); }),
    MethodTable::AddRepeatable<PreviewCard>(
        "SetFavorite", [](PreviewCard& card, auto flag) { card.SetFavorite(EqualsIgnoringCase(flag, "True")); }),
};

std::string LineAbout(const TourFacts& facts) {
    if (facts.error)
        return LanguageTools::GetTranslation(facts.unreachable ? "MainMenu/Unreachable" : "MainMenu/Unreadable");
    if (facts.places == 0) return {};
    std::string places = LanguageTools::GetTranslation(facts.places == 1 ? "TourMenu/OnePlace" : "TourMenu/Places", {},
                                                       {std::to_string(facts.places)});
    if (!facts.hasQuiz && !facts.isFilm) return places;
    return LanguageTools::GetTranslation(facts.hasQuiz ? "MainMenu/WithQuiz" : "MainMenu/WithFilm", {}, {places});
}

} // namespace

// Look.

PreviewCard& PreviewCard::Create(TourXml tour, Rectangle& parent, bool offersDeleting) {
    std::string name = "Card-" + Sha256(TourMemory::PortableAddress(tour.xmlFile)).substr(0, 16);
    Object& object = Object::CreateInactive(std::move(name), &parent.GetObject());
    Rectangle& place = object.Add<Rectangle>().SetSizeOffset(size);
    auto& card = object.Add<PreviewCard>();
    card.tour = std::move(tour);
    card.face = CardFace::Build(place);
    card.face.button->onClick.Add(card, [&card] { card.ClickPlay(); });
    Rectangle& words = *card.face.button->Get<Rectangle>();
    card.sign = Look::AddIcon("Sign", words, "", CardFace::toolIconSize);
    const Colour& colour = Customization::Get().colorSettings.uiPreviewTextColor;
    card.face.button->AddColours(*card.sign, {colour, Look::ink, Look::ink, colour, colour});

    bool hasTools = !preferences.hideSettings.Get();
    if (hasTools && !Customization::Get().appSettings.storageOnly) {
        card.star = card.face.AddTool("Star", "MainMenu/Favourite", Look::Icon::favourite, 0);
        card.star.button->onToggle.Add(card, [&card] { card.SetFavorite(!TourMemory::IsFavorite(card.tour.xmlFile)); });
    }
    if (hasTools && offersDeleting) {
        card.bin = card.face.AddTool("Bin", "MainMenu/Delete", Look::Icon::bin, card.star.button ? 1 : 0);
        card.bin.button->onToggle.Add(card, [&card] { card.ToggleDelete(); });
    }
    FontReplacer::ChangeFont(object);
    object.SetActive(true);
    return card;
}

void PreviewCard::BuildQuestion() {
    // Of a tour that lies elsewhere, only the address is forgotten.
    bool isHere = !tour.storedIn.empty();
    auto asked = CardFace::Ask(*Get<Rectangle>(), isHere ? "MainMenu/DeleteQuestion" : "MainMenu/DeleteCardQuestion",
                               "MainMenu/Keep", "MainMenu/Delete");
    question = asked.place->GetObject();
    askedByWatched = GuidedSession::Get().Status().RepeatsWatched();
    face.button->GetObject().SetActive(false);
    asked.no->onClick.Add(*this, [this] { ToggleDelete(); });
    asked.yes->onClick.Add(*this, [this] { onDeleteConfirmed(); });
    Look::AddText("Tour", *asked.place, {}, Untagged(Look::text)).SetText(face.title->Text());
    Label& what = Look::AddText("What", *asked.place, {}, Untagged(Look::small), Look::mist);
    what.SetText(isHere ? LanguageTools::GetTranslation("MainMenu/Folder", {}, {NameOfFolder(tour.xmlFile)})
                        : LanguageTools::GetTranslation("MainMenu/TourStays"));
    FontReplacer::ChangeFont(*question);
}

void PreviewCard::CloseQuestion() {
    if (question) question->Destroy();
    askedByWatched = false;
    face.button->GetObject().SetActive(true);
}

/// Whether the user's attention is on this card. With a touch screen that always holds, since a finger does not rest on
/// a card before it presses.
bool PreviewCard::Attended() const {
    Object* selected = Pointers::Get().Selected();
    WidgetState state = face.button->CurrentState();
    bool lit = state == WidgetState::Highlighted || state == WidgetState::Pressed;
    return lit || Input::State().hasTouch || (selected && selected->IsBelow(GetObject()));
}

void PreviewCard::Update() {
    // The watched user was asked about a tour there. Here it would be about this device's.
    if (askedByWatched && !GuidedSession::Get().Status().viewing) CloseQuestion();
    bool attended = Attended(), favourite = TourMemory::IsFavorite(tour.xmlFile);
    int slots = 0;
    auto show = [&](const CardFace::Tool& tool, bool shown) {
        if (!tool.button) return;
        face.ShowTool(tool, shown);
        slots += shown;
    };
    show(star, attended || favourite);
    show(bin, attended);
    if (star.icon) star.icon->SetText(favourite ? Look::Icon::favourite : Look::Icon::noFavourite);
    if (!sign->Text().empty()) CardFace::PutInSlot(sign->Place(), slots++, CardFace::toolIconSize);
    face.LeaveRoomFor(slots);
}

// Contents.

void PreviewCard::OnEnable() {
    CloseQuestion(); // it does not come back when the card is shown again
    Reload();
}

void PreviewCard::Reload() {
    loading.Stop();
    if (ActiveAndEnabled()) loading = StartRoutine(Load());
}

Routine PreviewCard::Load() {
    const TourFacts* known = TourCardReader::Known(tour.xmlFile);
    bool firstTime = !known;
    if (known) facts = *known;
    ShowFacts();
    co_await TourCardReader::Read(tour.ForCard(), facts);
    if (!facts.error) tour.CameFrom(facts.source);
    ShowFacts();
    if (std::exchange(pictureStamp, facts.stamp) != facts.stamp) face.picture->SetTexture(nullptr).SetEnabled(false);
    if (face.picture->GetTexture()) co_return;
    for (const Address& address : PictureAddresses()) {
        co_await CardFace::LoadPicture(*face.picture, address, firstTime);
        if (!face.picture->GetTexture()) continue;
        if (IsWebAddress(tour.xmlFile)) tour.imageFile = address.Text();
        break;
    }
    // When there is no connection, the lists are the only source of facts about a tour on the web.
    TourMemory::Update(tour);
}

void PreviewCard::ShowFacts() {
    if (!tour.titlesOverridden && !facts.title.empty()) tour.title = facts.title;
    if (!tour.titlesOverridden && !facts.author.empty()) tour.author = facts.author;
    // A name that is about to be replaced would only flicker.
    bool named = !facts.xmlFile.empty() || IsWebAddress(tour.xmlFile);
    face.title->SetText(tour.title.empty() && named ? NameOfFolder(tour.xmlFile)
                                                    : LanguageParameters::FormatText(tour.title));
    face.line->SetText(LineAbout(facts));
    face.reason->SetText(facts.error ? ReasonForUser(facts.error) : "");
    face.noPicture->SetEnabled(!facts.error);
    sign->SetText(Locked() ? Look::Icon::locked : "");
    face.button->SetInteractable(!Locked());
}

bool PreviewCard::Locked() const {
    const AppSettings& settings = Customization::Get().appSettings;
    if (facts.enciphered) return !settings.useEncryption;
    bool allowed = IsWebAddress(tour.xmlFile) ? settings.allowUnencryptedOnline : settings.allowUnencryptedStorage;
    return facts.places > 0 && settings.useEncryption && !allowed;
}

std::vector<Address> PreviewCard::PictureAddresses() const {
    std::vector<std::string> named = facts.pictures;
    std::vector<Address> addresses;
    if (!facts.error && Customization::Get().appSettings.useDefaultPreviewImage) named.push_back("preview.jpg");
    named.insert(named.end(), facts.views.begin(), facts.views.end());
    // The server that features a tour names its picture, too.
    if (!tour.imageFile.empty())
        addresses.push_back(!tour.isFeatured     ? facts.source.Named(tour.imageFile)
                            : tour.ofOtherDevice ? Address::OfOtherDevice(tour.imageFile)
                                                 : Address::OfProgram(tour.imageFile));
    for (const std::string& name : named)
        if (Address address = facts.source.Named(name); address && !std::ranges::count(addresses, address))
            addresses.push_back(address);
    return addresses;
}

// Actions.

void PreviewCard::ClickPlay() {
    if (Locked()) return;
    Mirror("ClickPlay");
    bool isOnWeb = IsWebAddress(tour.xmlFile);
    TourXml opened = tour;
    if (isOnWeb && !facts.error && !facts.xmlFile.empty()) opened.xmlFile = facts.xmlFile;
    // A tour that is still open continues where the user left it.
    if (opened.xmlFile == TourState::currentTourXml && NodeState::tourLoaded) return GoOn();
    Navigator::Get().StartTour(opened.Where(), isOnWeb ? TourType::Online : TourType::Storage, true);
}

void PreviewCard::GoOn() const {
    Navigator::Get().HideMenu();
    bool isRenewed = !facts.error && !facts.stamp.empty() && facts.stamp != openStamp;
    // The new version of a package is opening already.
    if (isRenewed && NodeState::tourLoaded)
        Navigator::Get().StartTour(TourState::tour, TourState::currentTourType, false, NodeState::currentNodeId);
}

void PreviewCard::SetFavorite(bool isFavorite) {
    Mirror("SetFavorite", isFavorite ? "True" : "False");
    if (GuidedSession::Get().Status().RepeatsWatched()) return;
    TourMemory::SetFavorite(tour, isFavorite);
}

void PreviewCard::ToggleDelete() {
    if (!bin.button) return;
    Mirror("ToggleDelete");
    // A guide deletes a tour on the own device alone, so nobody who is led is asked.
    if (GuidedSession::Get().Status().obeying) return;
    bool withKeys = Pointers::Get().Selected();
    question ? CloseQuestion() : BuildQuestion();
    if (withKeys) Pointers::Get().Select(question ? question->FindBelow("Keep") : &face.button->GetObject());
}

void PreviewCard::Mirror(std::string_view method, std::string_view parameter) const {
    GuidedSession::Get().SendClick("PreviewCard", GetObject(), "PreviewCard", method, parameter);
}

} // namespace lumora
