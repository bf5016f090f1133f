#include "skin/types/SkinElementText.h"

#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "engine/scene/Pace.h"
#include "engine/ui/PointerPlace.h"
#include "engine/ui/ScrollBar.h"
#include "foundation/language/ProjectTranslation.h"
#include "images/TextConverter.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/ScriptNames.h"
#include "skin/pages/SkinWebContent.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/NodeState.h"
#include "ui/web/WebViewHolder.h"
#include "ui/widgets/ScrollHelpers.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// The texts with a variable that doesn't exist.
std::vector<Ref<SkinElementText>> unfilledTexts;

} // namespace

void SkinElementText::TellOfUnfilledNames() {
    if (unfilledTexts.empty() || !NodeState::extrasLoaded) return;
    for (auto& text : std::exchange(unfilledTexts, {}))
        if (text) text->TellOfNames();
}

void SkinElementText::TellOfNames() const {
    std::string filledIn = FormatSealed(ProjectTranslation::GetTranslation(text.default_text), Element());
    for (auto& name : ScriptNames::UnknownVariablesIn(filledIn))
        // The others stand in a text that the element was given.
        if (ContainsIgnoringCase(text.default_text, name))
            if (std::string mistake = ScriptNames::MistakeInText(name); !mistake.empty())
                SkinCreator::ReportMistake(fmt::format("The element \"{}\" {}", Element().skin_id, mistake));
}

void SkinElementText::InitElement() {
    SkinElement& element = Element();
    text = ElementText(element);
    room = {element.position.width, element.position.height};

    Rectangle& view = element.AddGraphic("Text").Fill();
    Rectangle& place = text.scrollbar ? Rectangle::Create("Label", Rectangle::Create("Content", view)) : view;
    textObject = place.GetObject().Add<Label>();
    textObject->pointerTarget = !element.advanced.permeable;
    // The text's padding belongs to the element too.
    textObject->targetPadding = text.scrollbar ? 0 : ElementText::ownPadding;
    text.Dress(*textObject);
    if (text.scrollbar) AddScrolling();

    if (text.textexecute)
        return SkinCreator::ReportMistake(
            fmt::format("The text of the element \"{}\" is a script, and those are not run", element.skin_id));
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { UpdateText(); });
    UpdateText();
}

void SkinElementText::AddScrolling() {
    constexpr float barWidth = 4, wheelStep = 150;
    Object &content = *textObject->GetObject().Parent(), &view = *content.Parent();
    view.Add<Clip>();
    scrollObject = view.Add<ScrollView>();
    view.Add<ScrollWatcher>();
    scrollObject->wheelStep = wheelStep;
    scrollObject->SetContent(content.Get<Rectangle>()->SetAnchors({0, 1}, {1, 1}).SetPivot({0, 1}));

    // The bar is in the padding, so that the text keeps its width.
    Rectangle& track = Rectangle::Create("Bar", view);
    track.SetAnchors({1, 0}, {1, 1}).SetPivot({1, 0.5f}).SetSizeOffset({barWidth, 0});
    Rectangle& head = Rectangle::Create("Head", track);
    for (auto [part, opacity] : {std::pair(&track, 0.15f), std::pair(&head, 0.6f)}) {
        Plate& plate = part->GetObject().Add<Plate>().SetRadius(barWidth / 2);
        plate.SetTint({glm::vec3(text.textcolor), opacity});
        plate.pointerTarget = part == &track && textObject->pointerTarget;
        plate.targetPadding = 2 * barWidth;
    }
    auto& bar = track.GetObject().Add<ScrollBar>();
    bar.SetHead(head);
    track.GetObject().SetActive(false);
    scrollObject->AddBar(bar);
    track.GetObject().Add<ScrollBarGaze>();
}

// Content.

bool SkinElementText::SetValue(const std::string& value, const std::string&) {
    SetText(value);
    return true;
}

std::string SkinElementText::GetState() const {
    bool scrolls = scrollObject && scrollObject->HiddenSize().y > 0;
    return scrolls ? WriteJson(Json{{"scrolled", scrollObject->Normalised().y}}) : "";
}

void SkinElementText::SetState(std::string_view json) {
    auto state = ParseJson(json);
    float place = 1;
    if (scrollObject && state && Fill(*state, "scrolled", place)) scrollObject->SetNormalised({0, place});
}

void SkinElementText::SetText(std::string inputText) {
    text.default_text = std::move(inputText);
    namesTold = false;
    text.textexecute = false;
    UpdateText();
}

void SkinElementText::UpdateText() {
    if (!textObject || text.textexecute) return;
    std::string source = ProjectTranslation::GetTranslation(text.default_text);
    std::string filledIn = FormatSealed(source, Element());
    // A hotspot's own words may name variables, too.
    WatchPlaceholders(source + "\n" + filledIn);
    Show(filledIn);
}

void SkinElementText::WatchPlaceholders(const std::string& source) {
    forceFrameUpdates = SkinPlaceholders::HasDynamicPlaceholders(source);
    FollowTheView();
    auto watch = [this](std::string_view type, const std::string& item) {
        if (watched.insert(item).second) SkinEvents::RegisterElementEvent(*this, type, item, [this] { UpdateText(); });
    };
    SkinPlaceholders::Names named = SkinPlaceholders::NamedIn(source);
    for (auto& variable : named.variables) watch("variable", variable);
    for (auto& token : named.tokens) watch("placeholder", token);
}

void SkinElementText::FollowTheView() {
    if (!forceFrameUpdates || following.Running() || !ActiveAndEnabled()) return;
    following = StartRoutine([this]() -> Routine {
        while (forceFrameUpdates) {
            co_await AnyFrame();
            UpdateText();
        }
    });
}

void SkinElementText::Show(const std::string& filledIn) {
    constexpr std::string_view webMark = "<web>";
    auto page = [this]() -> auto& { return GetObject().GetOrAdd<SkinWebContent>(); };
    if (filledIn.find("<iframe") != filledIn.npos) {
        if (page().ShowFrame(filledIn)) ShowInLabel({});
    } else if (StartsWithIgnoringCase(filledIn, webMark)) {
        page().ShowHtml(filledIn.substr(webMark.size()));
        ShowInLabel({});
    } else {
        if (auto* former = Get<SkinWebContent>()) former->Leave();
        ShowInLabel(TextConverter::Convert(filledIn));
    }
}

bool SkinElementText::ShowsPage() const {
    auto* page = Get<SkinWebContent>();
    return page && page->IsWebPage();
}

void SkinElementText::ShowInLabel(std::string richText) {
    // A variable may hold a million letters. Setting them would take seconds.
    constexpr size_t longestText = 50'000;
    if (!namesTold && !ScriptNames::UnknownVariablesIn(richText).empty()) {
        namesTold = true;
        unfilledTexts.emplace_back(*this);
    }
    richText = SkinPlaceholders::ForReaders(richText);
    if (richText.size() > longestText) richText = CutUtf16(richText, longestText);
    if (richText == text.text && Element().initialized) return;
    text.text = std::move(richText);
    textObject->SetText(text.text);
    if (text.autosize && !ShowsPage()) AutoSizeText();
    PlaceLabel();
    if (scrollObject && !forceFrameUpdates) scrollObject->Content()->SetPosition({0, 0});
}

void SkinElementText::SetTextColor(Colour colour, Transition transition) {
    text.textcolor = colour;
    if (!textObject) return;
    if (!Element().initialized) transition = {};
    Tween::Vector(*textObject, "colour", textObject->Style().colour, colour,
                  {transition.time / 1000, transition.delay / 1000, transition.ease},
                  [&label = *textObject](glm::vec4 now) {
                      TextStyle style = label.Style();
                      style.colour = now;
                      label.SetStyle(std::move(style));
                  });
}

bool SkinElementText::TryHandleLinkClick(const PointerEvent& event) {
    if (!textObject || text.text.find("<link=") == text.text.npos) return false;
    auto point = PlaceIn(textObject->Place(), event);
    std::string address = point ? textObject->LinkAt(*point) : "";
    if (auto* browser = WebViewHolder::Instance(); browser && !address.empty())
        browser->ShowWebView(address, Element().skin_id);
    return !address.empty();
}

// Place.

void SkinElementText::UpdateSize(float width, float height) {
    bool otherWidth = std::exchange(room, {width, height}).x != width;
    if (!textObject) return;
    if (text.autosize && text.wordwrap && otherWidth && !ShowsPage()) AutoSizeText();
    PlaceLabel();
}

void SkinElementText::AutoSizeText() {
    glm::vec2 padding(text.paddingLeft + text.paddingRight, text.paddingTop + text.paddingBottom);
    glm::vec2 size = glm::ceil(textObject->SizeFor(text.wordwrap ? LineWidth() : 0)) + padding;
    Element().SetSize(text.wordwrap ? room.x : size.x, size.y);
}

/// In a box that was made for one word, our own padding must not push that out.
float SkinElementText::LineWidth() const {
    float width = std::max(room.x - text.paddingLeft - text.paddingRight, 1.f);
    return std::clamp(textObject->SizeFor(width).x, width, width + 2 * ElementText::ownPadding);
}

void SkinElementText::PlaceLabel() {
    constexpr float most = ElementText::ownPadding;
    float width = LineWidth(), needed = textObject->SizeFor(width).y + text.paddingTop + text.paddingBottom;
    float left = text.paddingLeft + std::clamp((room.x - text.paddingLeft - text.paddingRight - width) / 2, -most, 0.f);
    // The same holds for a box that was made for one line.
    bool scrolls = scrollObject && needed - room.y > 2 * most;
    float yielded = std::clamp((needed - room.y) / 2, 0.f, scrolls ? 0 : most);
    textObject->Place().Fill(left, text.paddingBottom - yielded, room.x - left - width, text.paddingTop - yielded);
    if (!scrollObject) return;
    Rectangle& content = *scrollObject->Content();
    float height = scrolls ? needed : room.y;
    content.SetSizeOffset({0, height}).SetPosition({0, std::min(content.Position().y, height - room.y)});
}

} // namespace lumora
