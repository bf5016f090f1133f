#include "services/diagnostics/DebugPanel.h"

#include "engine/scene/Tween.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "scripts/VRScript.h"
#include "services/diagnostics/ItemController.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/PanelCanvas.h"

namespace lumora {

namespace {

constexpr float panelWidth = 480, mostHeight = 400;
constexpr size_t mostErrors = 100;

bool TourIsReady() { return !TourState::currentTourXml.empty() && !NodeState::currentNodeId.empty(); }

} // namespace

void DebugPanel::Build() {
    const LumoraConfig& config = LumoraConfig::Get();
    if (config.viewerMode == ViewerMode::Player && config.BuildForType() == XRDeviceType::VrHeadset) return;
    Rectangle& canvas = PanelCanvas::Create("DebugPanel", Look::ScreenOrder::Remote);
    // The panel is at the side: in a headset it must not move away when the user looks at it.
    constexpr float degrees = 60;
    canvas.Get<PanelCanvas>()->rotationFollow.deadzone = degrees;
    canvas.GetObject().Add<DebugPanel>();
}

void DebugPanel::Awake() {
    if (!Claim(*this)) return;
    constexpr glm::vec2 belowMenuButton{-24, -88};
    Rectangle& panel = Look::AddPanelColumn("Panel", *Get<Rectangle>(), panelWidth);
    panel.Pin({1, 1}, belowMenuButton, {panelWidth, 0});
    BuildTools(panel);
    BuildList(panel);
    EventManager::onAuthorError.Add(*this, [this](auto& text) { AddError(text); });
    EventManager::onResetTour.Add(*this, [this] { ResetErrors(true); });
    EventManager::onResetPanorama.Add(*this, [this] {
        ResetErrors(false);
        elementsChanged = true;
    });
    VRScript::onElementAdded.Add(*this, [this](ElementControl&) { elementsChanged = true; });
    preferences.showDebugTools.Follow(*this, [this](bool) { UpdateDebugTools(); });
}

void DebugPanel::BuildTools(Rectangle& parent) {
    auto add = [this](const char* name, Rectangle& row, const char* icon, std::function<void()> action) {
        auto parts = Look::AddButton(name, row, std::string("DebugPanel/") + name, icon);
        Look::TakeRest(*parts.place);
        row.MarkDirty();
        parts.button->onToggle.Add(*this, std::move(action));
        return parts.button;
    };
    Rectangle& lists = *Look::AddRow("Lists", parent).Get<Rectangle>();
    itemListButton = add("Elements", lists, Look::Icon::grip, [this] { ToggleItemList(); });
    showErrorsButton = add("Mistakes", lists, Look::Icon::failed, [this] { ToggleErrorPanel(); });
    constexpr glm::vec2 size{14, 14}, inside{-6, -6};
    Rectangle& sign = Rectangle::Create("Indicator", *showErrorsButton->Get<Rectangle>());
    sign.GetObject().Add<LayoutElement>().ignore = true;
    Look::AddPlate(sign.Pin({1, 1}, inside, size), size.x / 2, Look::clay).pointerTarget = false;
    errorIndicator = sign.GetObject();

    Rectangle& node = *Look::AddRow("Node", parent).Get<Rectangle>();
    showAllItemsButton = add("ShowAll", node, Look::Icon::watched, ShowAllItems);
    reloadCurrentNodeButton = add("Reload", node, Look::Icon::startAgain,
                                  [] { Navigator::Get().OpenPanorama(NodeState::currentNodeId, {}, true); });
}

void DebugPanel::BuildList(Rectangle& parent) {
    room = Rectangle::Create("List", parent);
    room->GetObject().Add<LayoutElement>();
    Rectangle& window = Rectangle::Create("View", *room).Fill();
    Look::AddPlate(window, 0, Look::none); // so that wheel and fingers reach it
    window.GetObject().Add<Clip>();
    view = window.GetObject().Add<ScrollView>();
    LineLayout& column = Look::AddColumn("Rows", window, 0);
    column.fillAcross = true;
    column.GetObject().Add<FitContent>().height = true;
    rows = column.Get<Rectangle>();
    rows->SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetPosition({0, 0}).SetSizeOffset({0, 0});
    view->SetContent(*rows);
    view->AddBar(Look::AddScrollBar(*room));
    room->GetObject().SetActive(false);
}

void DebugPanel::UpdateDebugTools() {
    bool on = preferences.showDebugTools.Get();
    if (!on) Open(List::None);
    GetObject().SetActive(on);
}

void DebugPanel::Update() {
    for (auto& button : {itemListButton, showAllItemsButton, reloadCurrentNodeButton})
        button->SetInteractable(TourIsReady());
    showErrorsButton->SetInteractable(!errors.empty());
    errorIndicator->SetActive(!errors.empty());
    if (errors.empty() && open == List::Errors) Open(List::None);
    if (std::exchange(elementsChanged, false) && open == List::Items) Fill();
    FitRoom();
}

void DebugPanel::FitRoom() {
    float needed = rows->Size().y;
    if (std::exchange(rowsHeight, needed) == needed) return;
    room->GetObject().Get<LayoutElement>()->preferred.y = std::min(needed, mostHeight);
    room->LayOutNow();
}

void DebugPanel::Open(List list) {
    open = list;
    itemListButton->SetChosen(open == List::Items);
    showErrorsButton->SetChosen(open == List::Errors);
    room->GetObject().SetActive(open != List::None);
    Fill();
}

void DebugPanel::Fill() {
    rows->GetObject().DestroyChildren();
    if (open == List::Errors) {
        for (const Error& error : errors) AddErrorRow(error);
        ShowNewest();
    }
    if (open != List::Items) return;
    std::vector<Ref<ElementControl>> elements = VRScript::elementControls;
    std::erase_if(elements, [](auto& element) { return !element; });
    std::ranges::stable_sort(elements, {}, [](auto& element) { return ItemController::NameOfElement(*element); });
    for (auto& element : elements) ItemController::Create(*rows, *element);
}

void DebugPanel::ShowAllItems() {
    for (auto& element : std::vector(VRScript::elementControls))
        if (element && element != VRScript::globalControl && element->elementType != "Audio") element->Show();
}

// Mistakes.

void DebugPanel::AddError(const std::string& text) {
    auto isSame = [&](const Error& error) { return error.node == NodeState::currentNodeId && error.text == text; };
    if (std::ranges::any_of(errors, isSame)) return;
    errors.push_back({NodeState::currentNodeId, text});
    if (errors.size() > mostErrors) errors.erase(errors.begin());
    if (open == List::Errors) {
        if (rows->GetObject().Children().size() >= mostErrors) rows->GetObject().Children().front()->Destroy();
        AddErrorRow(errors.back());
        ShowNewest();
    }
    constexpr float larger = 1.1f;
    errorIndicator->SetLocalScale(1);
    Tween::Scale(*errorIndicator, glm::vec3(larger),
                 {.seconds = 0.5f, .ease = Ease::SineInOut, .cycles = 2, .backAndForth = true});
}

void DebugPanel::AddErrorRow(const Error& error) {
    constexpr float between = 12;
    std::string node = error.node.empty() ? LanguageTools::GetTranslation("DebugPanel/NoNode") : error.node;
    LineLayout& row = Look::AddColumn("Error", *rows, 0);
    row.fillAcross = true;
    row.padding = {0, between, 0, 0};
    Look::AddText("Node", *row.Get<Rectangle>(), node, Look::OneLine(Look::Plain(Look::small)), Look::mist);
    Look::AddText("Text", *row.Get<Rectangle>(), error.text, Look::Plain(Look::text));
}

void DebugPanel::ShowNewest() {
    constexpr float nearEnd = 0.1f;
    room->LayOutNow();
    FitRoom();
    if (view->Normalised().y > nearEnd) view->SetNormalised({0, 0});
}

void DebugPanel::ResetErrors(bool alsoOfTour) {
    std::erase_if(errors, [&](const Error& error) { return alsoOfTour || !error.node.empty(); });
    if (open == List::Errors) Fill();
}

} // namespace lumora
