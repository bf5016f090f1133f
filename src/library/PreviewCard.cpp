#include "library/PreviewCard.h"

#include "content/CacheManager.h"
#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/TextureLoadGate.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "library/TourMemory.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "ui/look/ButtonTip.h"

namespace lumora {

namespace {

constexpr float cardRadius = 16, wordsHeight = 72, cardSide = 16, litBorder = 3, toolSize = 48, toolIconSize = 22;
/// Pixels: sharp on a screen twice as large.
constexpr int largestCardPicture = 640;

[[maybe_unused]] const bool cardsRepeatable[] = {
    MethodTable::Add<PreviewCard>("ClickPlay", [](PreviewCard& card, auto) { card.ClickPlay(); }),
    MethodTable::Add<PreviewCard>("ToggleDelete", [](PreviewCard& card, auto) { card.ToggleDelete(); }),
    MethodTable::Add<PreviewCard>(
        "SetFavorite", [](PreviewCard& card, auto flag) { card.SetFavorite(EqualsIgnoringCase(flag, "True")); }),
};

/// For words that come from a tour.
TextStyle Untagged(TextStyle style, int lines = 1) {
    style.maxLines = lines;
    style.tags = false;
    return style;
}

std::string LineAbout(const TourFacts& facts) {
    if (!facts.error.empty()) return LanguageTools::GetTranslation("MainMenu/Unreadable");
    if (facts.places == 0) return {};
    std::string places = LanguageTools::GetTranslation(facts.places == 1 ? "TourMenu/OnePlace" : "TourMenu/Places", {},
                                                       {std::to_string(facts.places)});
    if (!facts.hasQuiz && !facts.isFilm) return places;
    return LanguageTools::GetTranslation(facts.hasQuiz ? "MainMenu/WithQuiz" : "MainMenu/WithFilm", {}, {places});
}

bool IsLit(const VRButton& button) {
    return button.CurrentState() == WidgetState::Highlighted || button.CurrentState() == WidgetState::Pressed;
}

/// The keys come to it from its own card only, and not on their way along a row of cards.
class CardToolButton : public VRButton {
public:
    bool TakesKeys() const override {
        const Object *face = GetObject().Parent(), *selected = Pointers::Get().Selected();
        bool sideways = std::abs(Input::State().gamepadLeftStick.x) > 0.5f;
        for (Key key : {Key::Left, Key::Right}) sideways |= Input::Held(key) || Input::Down(key);
        return selected == face ? !sideways : selected && selected->IsBelow(*face);
    }
};

/// Tools and signs count from the right.
void PutInToolSlot(Rectangle& place, int slot, float side) {
    constexpr float firstMiddle = cardSide + toolIconSize / 2;
    glm::vec2 middle{-firstMiddle - float(slot) * toolSize, wordsHeight / 2};
    place.Pin({1, 0}, middle + glm::vec2(side, -side) / 2.f, glm::vec2(side));
}

} // namespace

// What it looks like.

PreviewCard& PreviewCard::Create(TourXml tour, Rectangle& parent, bool offersDeleting) {
    std::string name = "Card-" + Sha256(TourMemory::PortableAddress(tour.xmlFile)).substr(0, 16);
    Object& object = Object::CreateInactive(std::move(name), &parent.GetObject());
    Rectangle& place = object.Add<Rectangle>().SetSizeOffset(size);
    auto& card = object.Add<PreviewCard>();
    card.tour = std::move(tour);
    card.BuildFace(Rectangle::Create("Face", place).Fill());

    bool hasTools = !Preferences::GetBool("bHideSettings");
    if (hasTools && !Customization::Get().appSettings.storageOnly) {
        card.star = card.AddTool("Star", "MainMenu/Favourite", Look::Icon::favourite);
        card.star.button->onClick.Add(card, [&card] { card.SetFavorite(!TourMemory::IsFavorite(card.tour.xmlFile)); });
    }
    if (hasTools && offersDeleting && !card.tour.storedIn.empty()) {
        card.bin = card.AddTool("Bin", "MainMenu/Delete", Look::Icon::bin);
        card.bin.button->onClick.Add(card, [&card] { card.ToggleDelete(); });
    }
    FontReplacer::ChangeFont(object);
    object.SetActive(true);
    return card;
}

void PreviewCard::BuildFace(Rectangle& place) {
    using namespace Look;
    Rectangle& around = Rectangle::Create("Border", place).Fill(-litBorder, -litBorder, -litBorder, -litBorder);
    Plate& border = AddPlate(around, cardRadius + litBorder, none);
    Plate& ground = AddPlate(Rectangle::Create("Ground", place).Fill(), cardRadius, rise);

    constexpr glm::vec4 upperCorners{0, cardRadius, cardRadius, 0};
    Rectangle& frame = Rectangle::Create("Frame", place).Fill(0, wordsHeight);
    AddPlate(frame, 0, glm::mix(rise, edge, 0.25f)).SetRadii(upperCorners);
    noPicture = AddIcon("NoPicture", frame, Icon::picture, 48, edge);
    reason = AddText("Reason", frame, {}, Untagged(small, 5), mist, AlignX::Centre);
    reason->Place().Fill(cardSide, 0, cardSide, 0);
    picture = Rectangle::Create("Picture", frame).Fill().GetObject().Add<Picture>().SetCover(true);
    picture->SetRadii(upperCorners).SetEnabled(false);

    title = AddText("Title", place, {}, Untagged(name));
    line = AddText("Line", place, {}, Untagged(small));
    sign = AddIcon("Sign", place, "", toolIconSize);

    face = place.GetObject().Add<VRButton>();
    StateColours colours = VRButton::ColoursFor(VRButton::VRButtonTypes::Preview);
    const Colour& words = Customization::Get().colorSettings.uiPreviewTextColor;
    face->ringRadius = cardRadius;
    face->AddColours(ground, colours);
    face->AddColours(border, {none, colours.highlighted, colours.pressed, none, none});
    face->AddColours(*title, {words, ink, ink, words, words});
    face->AddColours(*sign, {words, ink, ink, words, words});
    face->AddColours(*line, {mist, ink, ink, mist, mist});
    face->onClick.Add(*this, [this] { ClickPlay(); });
}

PreviewCard::Tool PreviewCard::AddTool(std::string name, std::string_view words, const char* icon) {
    constexpr float inset = 4;
    Rectangle& place = Rectangle::Create(std::move(name), *face->Get<Rectangle>());
    PutInToolSlot(place, star.button ? 1 : 0, toolSize - 2 * inset);
    Plate& plate = Look::AddPlate(place, 12, Look::none);
    plate.targetPadding = inset;
    Tool tool{place.GetObject().Add<CardToolButton>(), Look::AddIcon("Icon", place, icon, toolIconSize, Look::none)};
    tool.button->AddColours(plate, {Look::none, Look::ink, Look::deep, Look::none, Look::none});
    place.GetObject().Add<ButtonTip>().SetWords(words);
    return tool;
}

void PreviewCard::BuildQuestion() {
    LineLayout& column = Look::AddColumn("Question", *Get<Rectangle>(), 4);
    column.padding = glm::vec4(cardSide);
    column.fillAcross = true;
    question = column.GetObject();
    Rectangle& place = column.Get<Rectangle>()->Fill();
    Look::AddPlate(place, cardRadius, Look::ink, 2, Look::edge);
    Look::AddText("Heading", place, "MainMenu/DeleteQuestion", Look::name);

    // Above the words: a second click on the bin, or a look that rests there, meets nothing.
    LineLayout& row = Look::AddRow("Buttons", place, 8);
    row.alignment.x = 1;
    row.GetObject().Add<LayoutElement>().flexible.y = 1;
    Rectangle& buttons = *row.Get<Rectangle>();
    Look::AddButton("Keep", buttons, "MainMenu/Keep").button->onClick.Add(*this, [this] { ToggleDelete(); });
    auto confirm = Look::AddButton("Delete", buttons, "MainMenu/Delete", nullptr, Look::ButtonKind::Main);
    confirm.button->onClick.Add(*this, [this] { onDeleteConfirmed(); });

    Look::AddText("Tour", place, {}, Untagged(Look::text)).SetText(title->Text());
    Label& folder = Look::AddText("Folder", place, {}, Untagged(Look::small), Look::mist);
    folder.SetText(LanguageTools::GetTranslation("MainMenu/Folder", {}, {TourCardReader::NameOfFolder(tour.xmlFile)}));
    FontReplacer::ChangeFont(*question);
}

/// A finger rests on nothing before it presses.
bool PreviewCard::Attended() const {
    Object* selected = Pointers::Get().Selected();
    return IsLit(*face) || Input::State().hasTouch || (selected && selected->IsBelow(GetObject()));
}

void PreviewCard::Update() {
    bool attended = Attended(), favourite = TourMemory::IsFavorite(tour.xmlFile);
    int slots = 0;
    auto show = [&](const Tool& tool, bool shown) {
        if (!tool.button) return;
        Colour colour = !shown ? Look::none : IsLit(*tool.button) ? Look::sun : title->Tint();
        if (tool.icon->Tint() != colour) tool.icon->SetTint(colour);
        slots += shown;
    };
    show(star, attended || favourite);
    show(bin, attended);
    if (star.icon) star.icon->SetText(favourite ? Look::Icon::favourite : Look::Icon::noFavourite);
    if (!sign->Text().empty()) PutInToolSlot(sign->Place(), slots++, toolIconSize);

    float width = size.x - 2 * cardSide - std::max(float(slots) * toolSize - cardSide, 0.f);
    if (title->Place().Size().x == width) return;
    title->Place().Pin({0, 0}, {cardSide, 33}, {width, Look::name.lineHeight});
    line->Place().Pin({0, 0}, {cardSide, 13}, {width, Look::small.lineHeight});
}

// What it shows.

void PreviewCard::OnEnable() {
    // A question that was left open is not asked again.
    if (question) question->Destroy();
    face->GetObject().SetActive(true);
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
    co_await TourCardReader::Read(tour.xmlFile, facts);
    ShowFacts();
    if (picture->GetTexture()) co_return;
    for (const std::string& address : PictureAddresses()) {
        co_await LoadPicture(address, firstTime);
        if (!picture->GetTexture()) continue;
        if (IsWebAddress(tour.xmlFile)) tour.imageFile = address;
        break;
    }
    // Without a connection, the lists are all that is known of a tour on the web.
    TourMemory::Update(tour);
}

void PreviewCard::ShowFacts() {
    if (!tour.titlesOverridden && !facts.title.empty()) tour.title = facts.title;
    if (!tour.titlesOverridden && !facts.author.empty()) tour.author = facts.author;
    // A name that is about to be replaced would only flicker.
    bool named = !facts.xmlFile.empty() || IsWebAddress(tour.xmlFile);
    title->SetText(tour.title.empty() && named ? TourCardReader::NameOfFolder(tour.xmlFile) : tour.title);
    line->SetText(LineAbout(facts));
    reason->SetText(facts.error);
    noPicture->SetEnabled(facts.error.empty());
    sign->SetText(Locked() ? Look::Icon::locked : IsWebAddress(tour.xmlFile) ? Look::Icon::download : "");
    face->SetInteractable(!Locked());
}

bool PreviewCard::Locked() const {
    const AppSettings& settings = Customization::Get().appSettings;
    if (facts.enciphered) return !settings.useEncryption;
    bool allowed = IsWebAddress(tour.xmlFile) ? settings.allowUnencryptedOnline : settings.allowUnencryptedStorage;
    return facts.places > 0 && settings.useEncryption && !allowed;
}

std::vector<std::string> PreviewCard::PictureAddresses() const {
    std::vector<std::string> named = facts.pictures, addresses;
    if (facts.error.empty() && Customization::Get().appSettings.useDefaultPreviewImage) named.push_back("preview.jpg");
    named.insert(named.end(), facts.views.begin(), facts.views.end());
    std::string_view file = facts.xmlFile;
    std::string folder = RemoveFilenameFromUrl(IsWebAddress(file) ? file.substr(0, file.find('?')) : file);
    if (!tour.imageFile.empty()) addresses.push_back(tour.imageFile);
    for (const std::string& name : named)
        if (std::string address = FullUrl(name, folder); !address.empty() && !std::ranges::count(addresses, address))
            addresses.push_back(address);
    return addresses;
}

Routine PreviewCard::LoadPicture(std::string address, bool fetchAnew) {
    if (IsWebAddress(address)) {
        CacheOptions options{.preferDownload = fetchAnew, .kind = CacheOptions::Kind::PlainFile};
        FileRequest kept = co_await CacheManager::LoadAsset(address, options);
        if (!kept.loaded) co_return;
        address = "file://" + kept.cachedFilePath;
    }
    HttpResponse file = co_await Http::Get(address);
    if (!file.Ok()) co_return;
    auto decode = [data = std::move(file.body)](std::stop_token) { return DecodeImage(data, largestCardPicture); };
    JobResult<Image> image = co_await Workers::Run(std::move(decode));
    if (!image) co_return;
    co_await Until([] { return TextureLoadGate::TryAcquire(); });
    picture->SetTexture(Texture::Create(*image, Texture::Filter::Mipmapped)).SetEnabled(true);
}

// What it does.

void PreviewCard::ClickPlay() {
    if (Locked()) return;
    Mirror("ClickPlay");
    // The tour that is open goes on where it was left.
    if (tour.xmlFile == TourState::currentTourXml && NodeState::tourLoaded) return Navigator::Get().HideMenu(true);
    TourType type = IsWebAddress(tour.xmlFile) ? TourType::Online : TourType::Storage;
    Navigator::Get().StartTour(tour.xmlFile, type, true, &tour);
}

void PreviewCard::SetFavorite(bool isFavorite) {
    Mirror("SetFavorite", isFavorite ? "True" : "False");
    TourMemory::SetFavorite(tour, isFavorite);
}

void PreviewCard::ToggleDelete() {
    if (!bin.button) return;
    Mirror("ToggleDelete");
    bool withKeys = Pointers::Get().Selected();
    question ? question->Destroy() : BuildQuestion();
    face->GetObject().SetActive(!question);
    if (withKeys) Pointers::Get().Select(question ? question->FindBelow("Keep") : &face->GetObject());
}

void PreviewCard::Mirror(std::string_view method, std::string_view parameter) const {
    GuidedSession::Get().SendClick("PreviewCard", GetObject(), "PreviewCard", method, parameter);
}

} // namespace lumora
