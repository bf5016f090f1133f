#include "hotspots/opened/ExternalTour.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/storage/Addresses.h"
#include "hotspots/HotspotVR.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"

namespace lumora {

namespace {

constexpr double timeout = 30;

/// The reason why the text is no Pano2VR tour, as a term; empty when it is one. Any thread.
std::string FaultOf(std::string_view text) {
    XmlResult xml = ParseXml(RemoveBOM(text));
    if (!xml) return "Hotspot/TourXmlError";
    std::string_view root = xml.Root().name();
    return root == "tour" || root == "panorama" ? "" : "Hotspot/InvalidTourXml";
}

/// Whether the same request may succeed later: the network or the server was down.
bool MayPass(const HttpResponse& response) {
    using enum HttpResponse::Failure;
    return response.failure == Connection || response.failure == Timeout || response.status >= 500;
}

} // namespace

void ExternalTour::Follow(std::string address, std::string node) {
    targetNode = std::move(node);
    if (checkedUrl) return error.empty() ? RunTour() : Show(error);
    if (checking.Running()) return;
    if (address.empty()) return Show(LanguageTools::GetTranslation("Hotspot/TourOutside"));
    error.clear();
    // After a failure, the title tells of that.
    if (!ownTitle) ownTitle = Get<HotspotVR>()->targetTitle;
    Show(LanguageTools::GetTranslation("Hotspot/Loading"));
    checking = StartRoutine(FindTourXML(std::move(address)));
}

Routine ExternalTour::FindTourXML(std::string address) {
    finalUrl = address;
    if (GetFileType(address) != "xml") co_await FindXmlInHTML(address);
    if (!error.empty()) co_return;

    HttpResponse file = co_await Http::Get(finalUrl, timeout);
    if (!file.Ok()) {
        Log::Info("[ExternalTour] {} for: {}", file.error, WithoutSecrets(finalUrl));
        co_return NotATour(ReasonForUser(file.error), !MayPass(file));
    }
    auto fault = co_await Workers::Run([text = std::move(file.body)](std::stop_token) { return FaultOf(text); });
    if (!fault || !fault->empty()) co_return NotATour(fault ? LanguageTools::GetTranslation(*fault) : fault.error);
    checkedUrl = true;
    Get<HotspotVR>()->SetTitle(*ownTitle);
    RunTour();
}

Routine ExternalTour::FindXmlInHTML(std::string address) {
    if (std::string kind = GetFileType(address); kind != "html" && kind != "htm")
        address += address.ends_with('/') ? "index.html" : "/index.html";
    HttpResponse page = co_await Http::Get(address, timeout);
    if (!page.Ok()) co_return NotATour(LanguageTools::GetTranslation("Hotspot/FileNotFound"), !MayPass(page));
    std::string named = XmlFileNamedIn(page.body);
    finalUrl = named.empty() ? named : FullUrl(named, RemoveFilenameFromUrl(address));
    if (finalUrl.empty()) NotATour(LanguageTools::GetTranslation("Hotspot/XmlNotFound"));
}

void ExternalTour::NotATour(const std::string& message, bool isFinal) {
    Log::Info("[ExternalTour NotATour] {}: {}", message, WithoutSecrets(Get<HotspotVR>()->x_url));
    TellAuthor("tour behind", Get<HotspotVR>()->hotspotId, Get<HotspotVR>()->x_url, message);
    checkedUrl = isFinal;
    Show(error = message);
}

void ExternalTour::RunTour() {
    Log::Info("[ExternalTour RunTour] {}", WithoutSecrets(finalUrl));
    Navigator::Get().StartTour(finalUrl, TourType::Storage, false, targetNode);
}

void ExternalTour::Show(const std::string& message) { Get<HotspotVR>()->ShowTitle(message); }

} // namespace lumora
