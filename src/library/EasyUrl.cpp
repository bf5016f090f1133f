/*
 * Runs the panel where a user types, pastes or looks up the address of a tour. Create builds it
 * hidden, EnableTourInput shows it, and SwitchType changes between three tabs that share one
 * field, keeping a text for each. ExecuteInput cleans the text and gives it to the main menu, or
 * on the keyword tab first asks a web service through LookUp, GetEasyUrl and onGetData. Main steps
 * are also sent to a guided session by Mirror, and the method table lets such calls run here by
 * name.
 */
#include "library/EasyUrl.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/storage/Addresses.h"
#include "library/MainMenu.h"

namespace lumora {

namespace {

constexpr size_t longestAddress = 512;
constexpr std::string_view addressStart = "https://";

bool NamesLocalFile(std::string_view text) {
    return StartsWithIgnoringCase(text, "file:") || text.starts_with('/') || text.starts_with('~');
}

bool IsWholeAddress(std::string_view text) {
    return IsWebAddress(text) || StartsWithIgnoringCase(text, "file://") || text.starts_with("storage://") ||
           text.starts_with("storageext://");
}

/// Users often type or paste behind the beginning that the field offers: this removes it from the text.
std::string WhatIsMeant(std::string_view text) {
    text = Trim(text);
    if (!text.starts_with(addressStart)) return std::string(text);
    std::string_view rest = Trim(text.substr(addressStart.size()));
    return std::string(IsWholeAddress(rest) || NamesLocalFile(rest) ? rest : text);
}

/// A guide can open no files of a visitor except those in the folder for tours.
void ExecuteForSession(EasyUrl& panel, std::string_view text) {
    if (NamesLocalFile(WhatIsMeant(text)))
        return Log::Warning("[EasyUrl] A file that another device names is not opened");
    panel.ExecuteInput(std::string(text));
}

// The array exists for its initialisers, which register the methods at program start. The names
// must equal those that Mirror is given, or a mirrored step finds no method.
[[maybe_unused]] const bool easyUrlRepeatable[] = {
    MethodTable::AddRepeatable<EasyUrl>("SwitchType",
                                        [](EasyUrl& panel, auto type) { panel.SwitchType(std::string(type)); }),
    MethodTable::AddRepeatable<EasyUrl>("EnableTourInput", [](EasyUrl& panel, auto) { panel.EnableTourInput(); }),
    MethodTable::AddRepeatable<EasyUrl>("DisableTourInput", [](EasyUrl& panel, auto) { panel.DisableTourInput(); }),
    MethodTable::AddRepeatable<EasyUrl>("ExecuteInput", ExecuteForSession),
};

} // namespace

// Look.

EasyUrl& EasyUrl::Create(Object& menu, Rectangle& place) {
    static constexpr float width = 720;
    // The component sits on an object of its own, not on the panel, so hiding the panel does not
    // switch it off.
    auto& self = Object::Create("EasyUrl", menu).Add<EasyUrl>();
    Rectangle& panel = Look::AddPanelColumn("AddTour", place, width).Pin({0.5f, 1}, {0, 0}, {width, 0});
    self.panel = panel.GetObject();
    self.panel->SetActive(false);
    // In an upright window the panel may use a part of the margins.
    place.onResized.Add(panel, [&place, &panel] {
        // The width follows the place up to 720: a place of 600 gives 616, one of 1000 gives 720.
        panel.SetSizeOffset({std::min(width, place.Size().x + 16), panel.SizeOffset().y});
    });
    self.BuildTabs(*Look::AddRow("Top", panel, 8).Get<Rectangle>());
    self.BuildField(*Look::AddRow("Input", panel, 8).Get<Rectangle>());
    TextStyle lines = Look::small;
    lines.maxLines = 2;
    lines.tags = false;
    self.info = Look::AddText("Info", panel, {}, lines, Look::mist);
    self.statusText = Look::AddText("Status", panel, {}, lines, Look::mist);
    // One line stays reserved, so the panel keeps its height when the status is empty.
    self.statusText->GetObject().Add<LayoutElement>().smallest.y = lines.lineHeight;
    FontReplacer::ChangeFont(*self.panel);
    return self;
}

void EasyUrl::BuildTabs(Rectangle& parent) {
    Look::TakeRest(Look::AddText("Heading", parent, "MainMenu/AddTour", Look::OneLine(Look::heading)).Place());
    // The first word of each pair is the tab's key in tourInputs and the parameter of SwitchType,
    // also in mirrored calls; the second names the button and its texts.
    for (auto [type, name] : {std::pair("easy", "Keyword"), {"type", "Type"}, {"paste", "Paste"}}) {
        std::string term = fmt::format("MainMenu/{}", name);
        VRButton& button = *Look::AddButton(name, parent, term, nullptr, Look::ButtonKind::Quiet).button;
        button.onClick.Add(*this, [this, type = type] { SwitchType(type); });
        tourInputs[type] = {.statusText = term + "Status", .placeHolder = term + "Placeholder", .button = button};
    }
    typeButton = tourInputs["type"].button;
    VRButton& close = *Look::AddIconButton("Close", parent, "Dialog/Close", Look::Icon::close).button;
    close.sendToRemote = true;
    close.onClick.Add(*this, [] { MainMenu::The().LeavePanel(); });
}

void EasyUrl::BuildField(Rectangle& parent) {
    tourInputField = Look::AddField("Field", parent, 0);
    Look::TakeRest(*tourInputField->Get<Rectangle>());
    tourInputField->onSubmit.Add(*this, [this](auto&) { ExecuteInput(); });
    Look::AddIconButton("Clear", parent, "MainMenu/Clear", Look::Icon::erase).button->onClick.Add(*this, [this] {
        CancelOrClear();
    });
    auto find = Look::AddButton("Find", parent, "MainMenu/Find", nullptr, Look::ButtonKind::Main);
    find.button->onClick.Add(*this, [this] { ExecuteInput(); });
}

void EasyUrl::Busy::Count(int more) {
    EasyUrl* self = Instance();
    if (!self) return;
    // A counter, not a flag: when two tasks overlap, the end of the first leaves 1, and the tabs
    // stay locked until the second ends too.
    self->busy += more;
    for (auto& [type, input] : self->tourInputs)
        if (input.button) input.button->SetInteractable(self->busy == 0);
}

// Tabs.

void EasyUrl::EnableTourInput() {
    // The service's texts are read before SwitchType, which copies the status and placeholder of
    // the chosen tab to the screen.
    ReadServiceTexts();
    MainMenu::The().RemoveCards();
    panel->SetActive(true);
    SwitchType("type");
    Mirror("EnableTourInput");
}

void EasyUrl::ReadServiceTexts() {
    // A key that is not stored leaves the present text as it is.
    for (auto [key, text] : {std::pair("EasyUrlPath", &easyUrlPath),
                             {"EasyUrlInfo", &easyUrlInfo},
                             {"EasyUrlStatus", &easyUrlStatus},
                             {"EasyUrlPlaceholder", &easyUrlPlaceholder}})
        *text = KeyValueStore::Get().GetText(key).value_or(*text);
    TourInput& easy = tourInputs["easy"];
    // Without an address for the lookup, the keyword tab is hidden.
    easy.button->GetObject().SetActive(!easyUrlPath.empty());
    if (!easyUrlStatus.empty()) easy.statusText = easyUrlStatus;
    if (!easyUrlPlaceholder.empty()) easy.placeHolder = easyUrlPlaceholder;
    info->SetText(easyUrlInfo);
}

void EasyUrl::DisableTourInput() {
    // A hidden panel returns here, so closing it twice sends only one step to the session.
    if (!panel->Active()) return;
    executeRoutine.Stop();
    panel->SetActive(false);
    Mirror("DisableTourInput");
}

void EasyUrl::SwitchType(const std::string& type) {
    // Unknown names must stop here: the lookup below would add an entry without a button, and the
    // loop over the tabs uses every button.
    if (!tourInputs.contains(type)) return;
    // The text is saved under the old tab before the type changes, so each tab gets its own text
    // back.
    tourInputs[currentInputType].lastText = tourInputField->Text();
    currentInputType = type;
    for (auto& [name, input] : tourInputs) input.button->SetChosen(name == type);
    const TourInput& input = tourInputs[type];
    Look::SetWords(*tourInputField->GetObject().FindBelow("Placeholder")->Get<Label>(), input.placeHolder);
    SetStatus(input.statusText);
    info->GetObject().SetActive(type == "easy" && !easyUrlInfo.empty());

    std::string text = input.lastText;
    if (type == "type" && text.empty()) text = addressStart;
    if (type == "paste") {
        std::string clipboard(Trim(Input::Source().Clipboard()));
        // Only the first line of the clipboard is used. Without a line break the search gives
        // npos, and the whole text remains.
        text = clipboard.substr(0, clipboard.find_first_of("\r\n"));
    }
    FillField(text);
    Mirror("SwitchType", type);
}

void EasyUrl::FillField(std::string_view text) {
    tourInputField->SetText(text, false);
    tourInputField->Activate();
    size_t end = tourInputField->Text().size();
    tourInputField->SetSelection(end, end);
}

void EasyUrl::SetStatus(std::string_view words, const Colour& colour) {
    Look::SetWords(*statusText, words);
    statusText->SetTint(colour);
}

void EasyUrl::Complain(std::string_view words) {
    SetStatus(words, Look::clay);
    // The field is activated again only if the user was typing when the search began; the exchange
    // makes this happen once for each search.
    if (std::exchange(wasTyping, false)) StartRoutine(GoOnTyping());
}

Routine EasyUrl::GoOnTyping() {
    co_await NextFrame(); // the field is left once it has told of the Enter key
    // If something else was selected during that frame, the field does not take the selection
    // back.
    if (panel->Active() && !Pointers::Get().Selected()) FillField(tourInputField->Text());
}

void EasyUrl::CancelOrClear() {
    bool searching = busy > 0;
    executeRoutine.Stop();
    if (searching)
        MainMenu::The().RemoveCards();
    else
        FillField(currentInputType == "type" ? addressStart : "");
    SetStatus(tourInputs[currentInputType].statusText);
}

// Finding a tour.

void EasyUrl::ExecuteInput(std::string text) {
    // The limit applies to the text before cleaning, in UTF-16 units.
    if (LengthUtf16(text) > longestAddress) return Complain("MainMenu/TooLong");
    text = WhatIsMeant(text);
    // The session receives the universal form of the address. Paths to local files are not sent,
    // because they mean nothing on another device.
    if (std::string portable = GetUniversalUrl(text); !NamesLocalFile(portable)) Mirror("ExecuteInput", portable);
    // An earlier lookup ends here, so its late reply cannot replace the new search.
    executeRoutine.Stop();
    // The status is kept from the moment of the request, and a lookup hands this same one on when
    // its reply arrives later.
    session = GuidedSession::Get().Status();
    MainMenu::The().RemoveCards();
    // The on-screen keys close to make room for the card.
    wasTyping = Pointers::Get().Selected() == &tourInputField->GetObject();
    if (wasTyping) Pointers::Get().Select(nullptr);
    // A whole address on the keyword tab is opened directly; a plain word goes to the lookup.
    if (currentInputType != "easy" || IsWholeAddress(text))
        MainMenu::The().HandleInput(text, session);
    else
        LookUp(std::move(text));
}

void EasyUrl::LookUp(std::string wanted) {
    if (easyUrlPath.empty()) {
        Log::Info("[EasyUrl GetEasyUrl] No PANOKEY endpoint available yet; keyword lookup unavailable.");
        return Complain("MainMenu/NoLookup");
    }
    if (wanted.empty()) return Complain("MainMenu/NoKeyword");
    // The keyword is kept in a member, since the routine still needs it after this method has
    // returned.
    keyword = std::move(wanted);
    executeRoutine = StartRoutine(GetEasyUrl());
}

Routine EasyUrl::GetEasyUrl() {
    // This lives as long as the routine, so the tabs are locked until the reply has been handled
    // or the routine is stopped.
    Busy meanwhile;
    SetStatus(LanguageTools::GetTranslation("MainMenu/Retrieving", {}, {keyword}));
    // The keyword is escaped so that it stays one form value: the "&" in "a&b" would otherwise
    // begin a second field. The reply may have 1 << 20 bytes at most, which is 1 MiB.
    HttpRequest request{.address = Address::OfProgram(easyUrlPath),
                        .method = "POST",
                        .body = "keyword=" + EscapeUrl(keyword),
                        .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                        .timeout = 10,
                        .largestBody = 1 << 20};
    HttpResponse reply = co_await Http::Send(std::move(request));
    reply.Ok() ? onGetData(reply.body) : ShowLookupError(reply.error);
}

void EasyUrl::onGetData(std::string_view xmlResult) {
    XmlResult reply = ParseXml(RemoveBOM(xmlResult));
    if (!reply) return ShowLookupError({Failure::Kind::WrongAnswer, reply.error});
    // The [1] counts within each easyurl element: with addresses a and b in one element and c in
    // another, this finds a and c, and c is used.
    auto addresses = reply.document->select_nodes("//easyurl/url[@address != ''][1]");
    if (addresses.empty()) return Complain("MainMenu/NoTourForKeyword");
    // There is only one field and one card: of several addresses, the last one is used.
    std::string address = addresses[addresses.size() - 1].node().attribute("address").value();
    // The field is filled without FillField, which would activate it and bring back the on-screen
    // keys over the card.
    tourInputField->SetText(address, false);
    tourInputField->SetSelection(tourInputField->Text().size(), tourInputField->Text().size());
    info->GetObject().SetActive(false);
    MainMenu::The().HandleInput(address, session);
}

void EasyUrl::ShowLookupError(const Failure& error) {
    // The log gets the failure itself, while the user sees a reason in plain words.
    Log::Info("[EasyUrl] The keyword was not looked up: {}", error);
    Complain(LanguageTools::GetTranslation("MainMenu/LookupFailed", {}, {ReasonForUser(error)}));
}

void EasyUrl::Mirror(std::string_view method, std::string_view parameter) const {
    GuidedSession::Get().SendClick("Keyboard", GetObject(), "EasyUrl", method, parameter);
}

} // namespace lumora
