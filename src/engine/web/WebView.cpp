/*
 * Shows a web page's pictures on a texture and turns the engine's pointer and key events into
 * calls on the page. Update sends the current looks, and the keys too while the view is selected.
 * Pictures come back through Show, where the first one after a document has loaded raises onShown.
 * A press lives in hold from down to up, and whether it scrolls is settled at its start. While it
 * lasts, other pointers neither press nor move anything in the page.
 */
#include "engine/web/WebView.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/sound/SoundMixer.h"
#include "engine/ui/PointerPlace.h"

namespace lumora {

static constexpr float longestPageSide = 4096;

WebView& WebView::Create(std::string name, Rectangle& parent) {
    Object& object = Rectangle::Create(std::move(name), parent).Fill().GetObject();
    // Inactive while it is put together, because OnEnable calls SendLooks, which needs the page.
    object.SetActive(false);
    auto& view = object.Add<WebView>();
    view.picture = object.Add<Picture>();
    view.picture->SetEnabled(false);
    view.page = WebPage::Open();
    view.page->onPicture.Add(view, [&view](const Image& image) { view.Show(image); });
    view.page->onFieldFocus.Add(view, [&view](bool focused) { view.SetTyping(view.selected, focused); });
    view.page->onLoaded.Add(view, [&view] {
        // The present picture may still be the last document's.
        view.arrived = view.ActiveAndEnabled();
        // A hidden view gets no pictures, so waiting for one would hold onShown back.
        if (!view.arrived) view.onShown();
    });
    object.SetActive(true);
    return view;
}

void WebView::Load(const Address& address, const std::string& html) {
    arrived = false;
    SendLooks();
    page->Load(address, html);
}

void WebView::Update() {
    SendLooks();
    if (selected) SendKeys();
}

void WebView::OnDisable() {
    if (std::exchange(hold, {})) page->Point(WebPage::Touch::Up, lastPoint);
    // The point -1,-1 lies outside the page, so nothing in it stays hovered.
    if (std::exchange(hovering, 0)) page->Point(WebPage::Touch::Move, {-1, -1});
    SetTyping(false, fieldFocused);
    SendLooks();
}

// Look and place.

glm::vec2 WebView::PageSize() const {
    // A rectangle of 800.4 by 0 units gives a page of 800 by 1. The lower bound keeps the
    // divisions by this size in Density and PixelsShown valid.
    return glm::clamp(glm::round(resolution.value_or(Get<Rectangle>()->Size())), 1.0f, longestPageSide);
}

static bool StandsInWorld(const Object& object) {
    Canvas* canvas = Canvas::Of(object);
    return !canvas || canvas->Outermost().GetKind() == Canvas::Kind::World;
}

/// On the screen, a pixel of the page's picture is a pixel of the screen, so that letters are sharp. A page that is
/// shown smaller is not drawn smaller: the browser would leave out thin lines.
float WebView::Density() const {
    glm::vec2 size = PageSize();
    // The cap keeps the picture's longer side within longestPageSide. A page of 1000 by 500 with 2
    // screen pixels for each of its own gets min(2, 4.096) = 2, while one that is 4096 wide stays
    // at 1.
    return std::min(std::max(PixelsShown(), 1.0f), longestPageSide / std::max(size.x, size.y));
}

float WebView::PixelsShown() const {
    if (StandsInWorld(GetObject())) return 1;
    // A rectangle 400 units wide with a resolution 800 wide and a unit scale of 1 gives 0.5.
    return Canvas::Of(GetObject())->Outermost().UnitScale() * Get<Rectangle>()->Size().x / PageSize().x;
}

void WebView::SendLooks() {
    auto* mixer = SoundMixer::Instance();
    bool seen = ActiveAndEnabled();
    // Any one of the silences gives 0. Otherwise the factors multiply: without a mixer, a volume
    // of 0.5 and a user volume of 0.8 give 0.4.
    float level = !seen || muted || silenced || (mixer && mixer->muted)
                      ? 0
                      : volume * SoundMixer::userVolume * (mixer ? mixer->masterVolume * mixer->backgroundVolume : 1);
    page->SetLooks({PageSize(), Density(), transparent, seen, level});
}

void WebView::Show(const Image& image) {
    const TexturePtr& texture = picture->GetTexture();
    // A picture of the same size is written into the texture at hand. Another size needs a new
    // texture, and only then is the filter chosen again, with mipmaps for pages in the world or
    // shrunk below 0.6.
    if (texture && texture->Width() == image.width && texture->Height() == image.height)
        texture->Update(0, 0, image.width, image.height, image.pixels.data());
    else
        picture->SetTexture(Texture::Create(image, StandsInWorld(GetObject()) || PixelsShown() < 0.6f
                                                       ? Texture::Filter::Mipmapped
                                                       : Texture::Filter::Bilinear));
    picture->SetEnabled(true);
    if (std::exchange(arrived, false)) onShown();
}

// Pointers.

std::optional<glm::vec2> WebView::PointOf(const PointerEvent& event) const {
    const Rectangle& place = *Get<Rectangle>();
    auto point = PlaceIn(place, event);
    if (!point) return {};
    glm::vec2 fraction = (*point - place.Local().min) / glm::max(place.Size(), 1e-3f);
    // The rectangle counts upwards and the page downwards, hence the flip. A quarter across and a
    // quarter up a page of 800 by 600 is 200,450.
    return glm::vec2(fraction.x, 1 - fraction.y) * PageSize();
}

bool WebView::DragScrolls(int pointer, glm::vec2 start) const {
    constexpr float scrollBar = 16;
    // A press in the rightmost 16 pixels goes to the page for touch as well, so that its scroll
    // bar can be dragged.
    if (dragScrolls == Scrollers::Nobody || start.x > PageSize().x - scrollBar) return false;
    return dragScrolls == Scrollers::All || pointer != PointerId::Mouse;
}

void WebView::OnPointerEnter(PointerEvent& event) {
    hovering++;
    // Sent even when the pointer comes back where it left: the page was told meanwhile that no pointer is on it.
    auto point = PointOf(event);
    if (!hold && point) PointAt(*point);
}

void WebView::OnPointerMove(PointerEvent& event) {
    auto point = PointOf(event);
    if (!hold && point && *point != lastPoint) PointAt(*point);
}

void WebView::PointAt(glm::vec2 point) {
    lastPoint = point;
    if (!isOnlyRead()) page->Point(WebPage::Touch::Move, point);
}

void WebView::OnPointerExit(PointerEvent&) {
    // Several pointers can be on the view at once, so only the last to leave takes the page's
    // pointer away. The floor at 0 covers an exit that comes after OnDisable has cleared the
    // count.
    hovering = std::max(hovering - 1, 0);
    if (!hovering && !hold) page->Point(WebPage::Touch::Move, {-1, -1});
}

void WebView::OnPointerDown(PointerEvent& event) {
    auto point = PointOf(event);
    if (hold || !point || event.button != MouseButton::Left) return;
    lastPresser = event.pointer;
    Pointers::Get().Select(&GetObject());
    hold = Hold{event.pointer, *point, *point, isOnlyRead() || DragScrolls(event.pointer, *point)};
    lastPoint = *point;
    if (!hold->scrolls) PressAt(*point);
}

void WebView::PressAt(glm::vec2 point) {
    constexpr double soon = 0.4;
    constexpr float near = 6;
    // Presses less than 0.4 seconds and 6 page pixels apart count on as 1, 2, 3. A later or
    // farther one starts at 1 again.
    bool again = Time::UnscaledNow() - lastPressTime < soon && glm::distance(point, lastPressPoint) < near;
    clicks = again ? clicks + 1 : 1;
    lastPressTime = Time::UnscaledNow();
    page->Point(WebPage::Touch::Down, lastPressPoint = point, clicks);
}

void WebView::OnDrag(PointerEvent& event) {
    auto point = PointOf(event);
    if (!hold || hold->pointer != event.pointer || !point) return;
    hold->dragged = true;
    glm::vec2 before = std::exchange(hold->last, *point);
    // The content follows the pointer: a drag from y 300 to 280 scrolls down by 20. When
    // scrolling, lastPoint stays where the press began, so the whole drag scrolls at that place.
    hold->scrolls ? Scroll(before - *point) : page->Point(WebPage::Touch::Move, lastPoint = *point);
}

void WebView::OnPointerUp(PointerEvent& event) {
    if (!hold || hold->pointer != event.pointer || event.button != MouseButton::Left) return;
    Hold ended = *std::exchange(hold, {});
    // The page has not heard of a press that scrolls, so after a drag it needs no release either.
    // Without a drag it was a click, and the page now gets the press at its start and then the
    // release.
    if (ended.scrolls && (ended.dragged || isOnlyRead())) return;
    if (ended.scrolls) PressAt(ended.start);
    page->Point(WebPage::Touch::Up, ended.last, clicks);
}

void WebView::OnPointerScroll(PointerEvent& event) {
    constexpr float wheelStep = 100;
    // A scroll of 0,1 becomes 0,-100, because the page counts downwards.
    Scroll(event.scroll * glm::vec2(wheelStep, -wheelStep));
}

// Keys.

void WebView::OnSelect() {
    selectedIn = Time::Frame();
    SetTyping(true, fieldFocused);
}

void WebView::SetTyping(bool isSelected, bool isFieldFocused) {
    // Typing needs both selection and field focus, so the combined value is compared: a field that
    // gets the focus in an unselected view raises nothing.
    bool before = Typing();
    if (std::exchange(selected, isSelected) != selected) Input::Source().SetTyping(selected);
    fieldFocused = isFieldFocused;
    if (before != Typing()) onTyping(Typing());
}

/// The arrow keys are sent as keys; a gamepad's stick moves on to something else.
bool WebView::OnMove(glm::ivec2) { return glm::length(Input::State().gamepadLeftStick) < 0.5f; }

static bool ShiftHeld() { return Input::Held(Key::LeftShift) || Input::Held(Key::RightShift); }
static bool ControlHeld() { return Input::Held(Key::LeftControl) || Input::Held(Key::RightControl); }

void WebView::SendKeys() {
    static constexpr std::pair<Key, const char*> scrolling[] = {
        {Key::Left, "ArrowLeft"}, {Key::Right, "ArrowRight"}, {Key::Up, "ArrowUp"},    {Key::Down, "ArrowDown"},
        {Key::Home, "Home"},      {Key::End, "End"},          {Key::PageUp, "PageUp"}, {Key::PageDown, "PageDown"}};
    static constexpr std::pair<Key, const char*> named[] = {{Key::Backspace, "Backspace"},
                                                            {Key::Delete, "Delete"},
                                                            {Key::Enter, "Enter"},
                                                            {Key::KeypadEnter, "Enter"},
                                                            {Key::Tab, "Tab"}};
    // Escape closes the page's open list first and gives up the selection only when there is none.
    // Either way, no other key is sent in that frame.
    if (Input::Down(Key::Escape)) return page->listIsOpen ? page->Press({"Escape"}) : Pointers::Get().Select(nullptr);
    for (auto [key, name] : scrolling)
        if (keys.Acts(key)) page->Press({name, ShiftHeld(), ControlHeld()});
    // The keys above still scroll a page that is only read. Text, editing keys and shortcuts stop
    // here.
    if (isOnlyRead()) return;
    for (char32_t letter : ToUtf32(Input::State().typed)) page->Press({FromUtf32({&letter, 1})});
    for (auto [key, name] : named) {
        // An Enter that has brought the selection here has already pressed something else.
        bool spent = selectedIn == Time::Frame() && std::string_view(name) == "Enter";
        if (keys.Acts(key) && !spent) page->Press({name, ShiftHeld(), ControlHeld()});
    }
    if (ControlHeld()) SendShortcuts();
}

/// The browser has a clipboard of its own, which nobody else sees.
void WebView::SendShortcuts() {
    if (Input::Down(Key::C) || Input::Down(Key::X)) {
        // Asked for before the x is pressed below, since cutting removes the selection.
        copying = page->Run("String(getSelection())");
        copying.Then([](const std::string& text) {
            // Empty when nothing is selected or the script has failed; the clipboard then keeps
            // what it had.
            if (!text.empty()) Input::Source().SetClipboard(text);
        });
    }
    for (auto [key, name] : {std::pair(Key::A, "a"), {Key::X, "x"}, {Key::Y, "y"}, {Key::Z, "z"}})
        if (keys.Acts(key)) page->Press({name, ShiftHeld(), true});
    // Pasting types the machine's clipboard as text, since the browser's own would hold something
    // else.
    if (keys.Acts(Key::V)) page->Press({Input::Source().Clipboard()});
}

} // namespace lumora
