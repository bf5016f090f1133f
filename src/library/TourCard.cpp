#include "library/TourCard.h"

#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/ui/Canvas.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "ui/look/Look.h"

namespace lumora {

namespace {

constexpr float radius = 16, wordsHeight = 72, side = 16, litBorder = 3;
/// Pixels: sharp on a screen twice as large.
constexpr int largestPicture = 640;

Label& AddLine(const char* name, Rectangle& card, TextStyle style, float bottom) {
    style.maxLines = 1;
    style.tags = false;
    Label& label = Look::AddText(name, card, {}, style);
    label.Place().Pin({0, 0}, {side, bottom}, {TourCard::size.x - 2 * side, style.lineHeight});
    return label;
}

std::string LineAbout(const TourXml& tour) {
    if (!tour.error.empty()) return LanguageTools::GetTranslation("Tours/Unreadable");
    if (tour.places == 1) return LanguageTools::GetTranslation("TourMenu/OnePlace");
    return LanguageTools::GetTranslation("TourMenu/Places", {}, {std::to_string(tour.places)});
}

} // namespace

TourCard& TourCard::Create(std::string name, Rectangle& parent) {
    using namespace Look;
    Rectangle& place = Rectangle::Create(std::move(name), parent, size);
    auto& card = place.GetObject().Add<TourCard>();
    Rectangle& around = Rectangle::Create("Border", place).Fill(-litBorder, -litBorder, -litBorder, -litBorder);
    Plate& border = AddPlate(around, radius + litBorder, none);
    Plate& ground = AddPlate(Rectangle::Create("Ground", place).Fill(), radius, rise);

    Rectangle& window = Rectangle::Create("Window", place).Fill();
    window.GetObject().Add<Clip>().radius = radius;
    Rectangle& frame = Rectangle::Create("Frame", window).Fill(0, wordsHeight);
    AddPlate(frame, 0, edge);
    AddIcon("NoPicture", frame, Icon::picture, 48, rise);
    card.picture = Rectangle::Create("Picture", frame).Fill().GetObject().Add<Picture>().SetCover(true);
    card.title = AddLine("Title", place, Look::name, 33);
    card.line = AddLine("Line", place, small, 13);

    auto& button = place.GetObject().Add<VRButton>();
    StateColours colours = VRButton::ColoursFor(VRButton::VRButtonTypes::Preview);
    button.ringRadius = radius;
    button.AddColours(ground, colours);
    button.AddColours(border, {none, colours.highlighted, colours.pressed, none, none});
    button.AddColours(*card.title, {white, ink, ink, white, edge});
    button.AddColours(*card.line, {mist, ink, ink, mist, edge});
    button.onClick.Add(card, [&card] { card.Open(); });
    return card;
}

void TourCard::Show(const TourXml* shown) {
    GetObject().SetActive(shown);
    if (!shown) return;
    bool hasPicture = shown->image == tour.image && picture->GetTexture();
    tour = *shown;
    title->SetText(tour.title);
    line->SetText(LineAbout(tour));
    if (hasPicture) return;
    picture->SetTexture(nullptr).SetEnabled(false);
    loading.Stop();
    loading = StartRoutine(LoadPicture());
}

Routine TourCard::LoadPicture() {
    HttpResponse response = co_await Http::Get(tour.image);
    if (!response.Ok()) co_return;
    auto decode = [data = std::move(response.body)](std::stop_token) { return DecodeImage(data, largestPicture); };
    JobResult<Image> image = co_await Workers::Run(std::move(decode));
    if (image) picture->SetTexture(Texture::Create(*image, Texture::Filter::Mipmapped)).SetEnabled(true);
}

void TourCard::Open() {
    std::string address = tour.path + tour.xmlFile;
    // The tour that is open goes on where it was left.
    if (address == TourState::currentTourXml && NodeState::tourLoaded)
        Navigator::Get().HideMenu(true);
    else
        Navigator::Get().StartTour(address, TourType::Storage, false, &tour);
}

} // namespace lumora
