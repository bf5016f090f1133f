/*
 * Builds the common look of a menu card, then adds tools, a question or a late picture to it.
 * Build creates the parts and returns references to them; AddTool, ShowTool and LeaveRoomFor work
 * through these, so they need a face that Build has made. LoadPicture passes a picture through the
 * cache, a worker and the texture gate before it shows it. All cards share one reference to the
 * latest question, which lets CloseQuestion work without knowing the card.
 */
#include "library/CardFace.h"

#include "content/CacheManager.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/ports/TextureLoadGate.h"
#include "ui/look/ButtonTip.h"

namespace lumora {

namespace {

constexpr float cardRadius = 16, wordsHeight = 72, cardSide = 16, litBorder = 3, toolSize = 48;
/// In pixels: sharp on a screen with twice the usual density.
constexpr int largestCardPicture = 640;

Ref<VRButton> lastNo;

/// A button on a card. Keys reach it only from its own card, and not on their way along a row of cards.
class CardToolButton : public VRButton {
public:
    // With the card itself selected, its tools take keys unless Left, Right or the stick points
    // sideways, since those move along the row. Once the selection is on something inside the
    // card, sideways keys count too, so that they can lead from one tool to the next.
    bool TakesKeys() const override {
        const Object *face = GetObject().Parent(), *selected = Pointers::Get().Selected();
        bool sideways = std::abs(Input::State().gamepadLeftStick.x) > 0.5f;
        for (Key key : {Key::Left, Key::Right}) sideways |= Input::Held(key);
        return selected == face ? !sideways : selected && selected->IsBelow(*face);
    }
};

} // namespace

TextStyle Untagged(TextStyle style, int lines) {
    style.maxLines = lines;
    return Look::Plain(style);
}

CardFace CardFace::Build(Rectangle& card) {
    using namespace Look;
    CardFace face;
    Rectangle& place = Rectangle::Create("Face", card).Fill();
    // The border is the ground made larger by 3 on each side. Its radius grows by the same 3, from
    // 16 to 19, so the visible rim is equally wide at the corners.
    Rectangle& around = Rectangle::Create("Border", place).Fill(-litBorder, -litBorder, -litBorder, -litBorder);
    Plate& border = AddPlate(around, cardRadius + litBorder, none);
    Plate& ground = AddPlate(Rectangle::Create("Ground", place).Fill(), cardRadius, rise);

    constexpr glm::vec4 upperCorners{0, cardRadius, cardRadius, 0};
    Rectangle& frame = Rectangle::Create("Frame", place).Fill(0, wordsHeight);
    AddPlate(frame, 0, glm::mix(rise, edge, 0.25f)).SetRadii(upperCorners);
    face.noPicture = AddIcon("NoPicture", frame, Icon::picture, 48, edge);
    face.reason = AddText("Reason", frame, {}, Untagged(small, 5), mist, AlignX::Centre);
    face.reason->Place().Fill(cardSide, 0, cardSide, 0);
    face.picture = Rectangle::Create("Picture", frame).Fill().GetObject().Add<Picture>().SetCover(true);
    // The picture stays disabled until LoadPicture has a texture for it; until then the icon or
    // the reason can be seen.
    face.picture->SetRadii(upperCorners).SetEnabled(false);
    face.title = AddText("Title", place, {}, Untagged(name));
    face.line = AddText("Line", place, {}, Untagged(small));

    face.button = place.GetObject().Add<VRButton>();
    StateColours colours = VRButton::ColoursFor(VRButton::VRButtonTypes::Preview);
    const Colour& words = Customization::Get().colorSettings.uiPreviewTextColor;
    face.button->ringRadius = cardRadius;
    face.button->AddColours(ground, colours);
    // The rim has no colour at rest, so it appears only while the card is highlighted or pressed.
    face.button->AddColours(border, {none, colours.highlighted, colours.pressed, none, none});
    face.button->AddColours(*face.title, {words, ink, ink, words, words});
    face.button->AddColours(*face.line, {mist, ink, ink, mist, mist});
    // This reads the button's size and moves both texts, so it has to come after all three are
    // made.
    face.LeaveRoomFor(0);
    return face;
}

CardFace::Tool CardFace::AddTool(std::string name, std::string_view words, const char* icon, int slot) const {
    constexpr float inset = 4;
    Rectangle& place = Rectangle::Create(std::move(name), *button->Get<Rectangle>());
    // The plate is 48 - 2 * 4 = 40 wide; the target padding of 4 on each side fills the slot
    // again, which leaves no dead strip between two tools.
    PutInSlot(place, slot, toolSize - 2 * inset);
    Plate& plate = Look::AddPlate(place, 12, Look::none);
    plate.targetPadding = inset;
    Tool tool{place.GetObject().Add<CardToolButton>(), Look::AddIcon("Icon", place, icon, toolIconSize, Look::none)};
    tool.button->AddColours(plate, {Look::none, Look::ink, Look::deep, Look::none, Look::none});
    place.GetObject().Add<ButtonTip>().SetWords(words);
    return tool;
}

// At rest the icon copies the title's present tint, so it changes along with the title when the
// card is highlighted. The tint is set only when it differs, which makes repeated calls cheap.
void CardFace::ShowTool(const Tool& tool, bool shown) const {
    WidgetState state = tool.button->CurrentState();
    bool lit = state == WidgetState::Highlighted || state == WidgetState::Pressed;
    Colour colour = !shown ? Look::none : lit ? Look::sun : title->Tint();
    if (tool.icon->Tint() != colour) tool.icon->SetTint(colour);
}

void CardFace::PutInSlot(Rectangle& place, int slot, float side) {
    // Slot 0 has its middle 16 + 22 / 2 = 27 from the right edge, so the icon, not its larger
    // plate, lines up with the card's margin. Slot 1 follows at 27 + 48 = 75.
    constexpr float firstMiddle = cardSide + toolIconSize / 2;
    glm::vec2 middle{-firstMiddle - float(slot) * toolSize, wordsHeight / 2};
    place.Pin({1, 0}, middle + glm::vec2(side, -side) / 2.f, glm::vec2(side));
}

void CardFace::LeaveRoomFor(int tools, bool withLine) const {
    constexpr float belowLine = 13, belowName = belowLine + 20, nameAlone = (wordsHeight - 26) / 2;
    // The last tool's icon ends at the margin, so tools take 16 less than their slots. On a card
    // 270 wide, the texts get 238 without tools, 206 beside one and 158 beside two.
    float width = button->Get<Rectangle>()->Size().x - 2 * cardSide - std::max(float(tools) * toolSize - cardSide, 0.f);
    glm::vec2 place{cardSide, withLine ? belowName : nameAlone};
    // The title alone is compared, because the line has the same width and a fixed position. The
    // width comes from the button's present size, so a resized card needs another call.
    if (title->Place().Size().x == width && title->Place().Position() == place) return;
    title->Place().Pin({0, 0}, place, {width, Look::name.lineHeight});
    line->Place().Pin({0, 0}, {cardSide, belowLine}, {width, Look::small.lineHeight});
}

CardFace::Question CardFace::Ask(Rectangle& card, std::string_view heading, std::string_view no, std::string_view yes) {
    LineLayout& column = Look::AddColumn("Question", card, 4);
    column.padding = glm::vec4(cardSide);
    column.fillAcross = true;
    Rectangle& place = column.Get<Rectangle>()->Fill();
    Look::AddPlate(place, cardRadius, Look::ink, 2, Look::edge);
    Look::AddText("Heading", place, heading, Look::name);

    LineLayout& row = Look::AddRow("Buttons", place, 8);
    row.alignment.x = 1;
    row.GetObject().Add<LayoutElement>().flexible.y = 1;
    Rectangle& buttons = *row.Get<Rectangle>();
    lastNo = Look::AddButton("Keep", buttons, no).button;
    return {&place, &*lastNo, Look::AddButton("Delete", buttons, yes, nullptr, Look::ButtonKind::Main).button};
}

bool CardFace::CloseQuestion() {
    if (!lastNo || !lastNo->ActiveAndEnabled()) return false;
    // This runs the handlers of the "no" button, just as a click would. Whoever asks must
    // therefore put the closing of the question into that handler.
    lastNo->onClick();
    return true;
}

Routine CardFace::LoadPicture(Picture& picture, Address address, bool fetchAnew) {
    if (address.OnWeb()) {
        // A web picture is first brought into the cache, and the address then points to the kept
        // file. Other addresses are read directly.
        CacheOptions options{.preferDownload = fetchAnew, .kind = CacheOptions::Kind::PlainFile};
        FileRequest kept = co_await CacheManager::LoadAsset(address, options);
        if (!kept.loaded) co_return;
        address = address.ServedAt("file://" + kept.cachedFilePath);
    }
    HttpResponse file = co_await Http::Get(address);
    if (!file.Ok()) co_return;
    // Decoding runs on a worker to keep the menu smooth, and limits the picture to 640 pixels. The
    // data is moved into the task, as the response is not needed again.
    auto decode = [data = std::move(file.body)](std::stop_token) {
        return LevelsOf(DecodeImage(data, largestCardPicture));
    };
    auto levels = co_await Workers::Run(std::move(decode));
    if (!levels) co_return;
    // The turn at the gate is requested only after decoding, so a slow or broken picture does not
    // use one up.
    co_await Until([] { return TextureLoadGate::TryAcquire(); });
    picture.SetTexture(Texture::Create(*levels)).SetEnabled(true);
}

void CardFace::FadeIn(Picture& picture) {
    Tween::Float(picture, "alpha", 0, 1, {.seconds = 0.5f, .ease = Ease::QuadInOut}, [&picture](float alpha) {
        picture.SetTint({1, 1, 1, alpha});
    });
}

} // namespace lumora
