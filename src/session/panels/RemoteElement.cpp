/*
 * Shows one known headset as a row with its status, picture, texts and buttons. The row owns no
 * data but its address: Update looks up the entry in RemoteConnections, compares it with the
 * values shown last, and renews only what differs. LoadPreview sends a picture from the web
 * through the FetchPreview routine and one from storage straight to ShowPreview, where both end.
 * Removing the entry is what removes the row.
 */
#include "session/panels/RemoteElement.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "engine/net/LocalAddress.h"
#include "foundation/storage/Addresses.h"
#include "session/panels/RemoteConnections.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "state/tour/TourState.h"

namespace lumora {

// The table must already have an entry for `ip`, since LoadPreview uses it without a check.
RemoteElement& RemoteElement::Create(Rectangle& list, std::string ip) {
    constexpr float pictureHeight = 48, dot = 14;
    LineLayout& line = Look::AddRow("Headset " + ip, list, 12);
    line.padding = {4, 0, 4, 0};
    line.GetObject().Add<LayoutElement>().preferred.y = height;
    Rectangle& row = *line.Get<Rectangle>();
    auto& element = line.GetObject().Add<RemoteElement>();
    element.deviceIp = std::move(ip);

    Rectangle& online = Rectangle::Create("Online", row, glm::vec2(dot));
    element.iconOnline = Look::AddPlate(online, dot / 2, Look::rise, 2, Look::edge);
    online.GetObject().Add<LayoutElement>().preferred = glm::vec2(dot);

    Rectangle& picture = Rectangle::Create("Preview", row);
    picture.GetObject().Add<LayoutElement>().preferred = {pictureHeight * 16 / 9, pictureHeight};
    Look::AddPlate(picture, 8, Look::deep).pointerTarget = false;
    element.imageText = Look::AddText("Text", picture, {}, Look::small, Look::mist, AlignX::Centre);
    element.image = Rectangle::Create("Picture", picture).Fill().GetObject().Add<ImageView>();
    element.image->SetCover(true).SetRadius(8).pointerTarget = false;

    Rectangle& texts = *Look::AddColumn("Texts", row, 0).Get<Rectangle>();
    texts.Get<LineLayout>()->fillAcross = true;
    Look::TakeRest(texts);
    TextStyle name = Look::OneLine(Look::name), small = Look::OneLine(Look::small);
    name.tags = small.tags = false; // the headset has chosen these texts, so tags are not applied
    element.textIp = Look::AddText("Address", texts, {}, name);
    element.textDetails = Look::AddText("Details", texts, {}, small, Look::mist);

    auto connect = Look::AddButton("Connect", row, "Session/Connect");
    connect.button->onClick.Add(element, [&element] { element.Connect(); });
    auto remove = Look::AddIconButton("Delete", row, "Session/Forget", Look::Icon::bin);
    remove.button->onClick.Add(element, [&element] { element.Delete(); });
    element.deleteButton = remove.button;
    element.textIp->SetText(element.deviceIp);
    // Comes after all widgets are made, as it writes to them, and can't be left to Update: with an
    // empty preview address Update sees no difference, and "N/A" would not appear.
    element.LoadPreview();
    element.Update();
    return element;
}

// Silence of 9.9 seconds is active, 10 to 300 inactive, and anything longer off. A headset not
// heard in this run has a silence above 100000 and is off.
RemoteElement::Status RemoteElement::StatusAfter(double silence) {
    constexpr double active = 10, off = 300;
    return silence < active ? Status::Active : silence <= off ? Status::Inactive : Status::Off;
}

RemoteElement::Status RemoteElement::GetStatus() const {
    auto* known = RemoteConnections::remoteConnections.Find(deviceIp);
    return known ? StatusAfter(Time::Real() - known->lastBroadcast) : Status::Off;
}

void RemoteElement::Update() {
    auto* known = RemoteConnections::remoteConnections.Find(deviceIp);
    // The entry can go at any time, through Delete or to make room for a new headset. Nothing
    // after this line may run then, as RefreshElement and LoadPreview use the entry without a
    // check.
    if (!known) return GetObject().Destroy();
    Status status = GetStatus();
    iconOnline->SetTint(status == Status::Active ? Look::leaf : status == Status::Inactive ? Look::ember : Look::none);
    // An active headset would be back in the table with its next request, so it can't be deleted
    // until it has been silent for 10 seconds.
    deleteButton->SetInteractable(status != Status::Active);
    if (deviceId != known->deviceId || currentTour != known->tourFile) RefreshElement();
    if (previewUrl != known->previewUrl) LoadPreview();
}

void RemoteElement::RefreshElement() {
    auto& known = *RemoteConnections::remoteConnections.Find(deviceIp);
    deviceId = known.deviceId;
    currentTour = known.tourFile;
    // The dot stands only between two texts: if one is empty, the other appears alone.
    textDetails->SetText(deviceId.empty() || currentTour.empty() ? deviceId + currentTour
                                                                 : deviceId + " · " + currentTour);
}

/// Loads the headset's picture. A headset names its own files in the form for all devices, and can't make the station
/// load other files, nor ask its own servers.
void RemoteElement::LoadPreview() {
    auto& known = *RemoteConnections::remoteConnections.Find(deviceIp);
    // Noted before the outcome is known, so a picture that fails is not asked for again in each
    // Update, only when the address changes.
    previewUrl = known.previewUrl;
    image->Clear();
    // Ends a fetch for the former address, whose late answer would otherwise replace the new
    // picture.
    fetching.Stop();
    bool isWeb = IsWebAddress(previewUrl) && !IsLoopback(previewUrl);
    Address address = isWeb || previewUrl.starts_with("storage") ? Address().Named(previewUrl) : Address();
    imageText->SetText(address ? "LOADING" : "N/A");
    if (isWeb)
        fetching = StartRoutine(FetchPreview(address));
    else if (address)
        ShowPreview({.address = address});
}

/// Any device in the network can pretend to be a headset, and choose this address. The picture of a tour from the web
/// lies beside the tour: so the station asks servers on the internet, the headset itself, and the server of its own
/// open tour, but no other machine near it.
Routine RemoteElement::FetchPreview(Address address) {
    bool isOfOwnTour = GetMainAddress(address.Text()) == GetMainAddress(TourState::currentTourXml);
    address = isOfOwnTour ? TourState::tour.ServedAt(address.Text()) : address.AnsweredBy(deviceIp);
    // The body may have at most 8 << 20 = 8388608 bytes, which bounds the memory that one preview
    // can take.
    HttpResponse answer = co_await Http::Send({.address = address, .largestBody = 8 << 20});
    if (answer.Ok()) co_return ShowPreview({address, std::make_shared<const std::string>(std::move(answer.body))});
    imageText->SetText("N/A");
    Log::Info("X [PreviewCard] Error loading image {}: {}", address.ForLog(), answer.error);
}

void RemoteElement::ShowPreview(ImageRequest request) {
    image->Load(std::move(request), [this](const ImageResult& result) {
        imageText->SetText(result ? "" : "N/A");
        if (!result) Log::Info("X [PreviewCard] Error loading image {}: {}", previewUrl, result.error);
    });
}

// Takes away only the stored entry; the row goes with its next Update.
void RemoteElement::Delete() { RemoteConnections::RemoveRemoteConnection(deviceIp); }
void RemoteElement::Connect() { WindowsRemoteSettings::The().ConnectTo(deviceIp); }

} // namespace lumora
