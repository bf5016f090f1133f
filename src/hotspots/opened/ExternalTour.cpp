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
#include "state/tour/ComingTours.h"
#include "state/tour/NodeState.h"

namespace lumora {

namespace {

constexpr double timeout = 30;

/// The reason why the text is no tour, as a term; empty when it is one. Any thread.
std::string FaultOf(std::string_view text) {
    XmlResult xml = ParseXml(RemoveBOM(text));
    if (!xml) return "Hotspot/TourXmlError";
    std::string_view root = xml.Root().name();
    return root == "tour" || root == "panorama" || root == "krpano" ? "" : "Hotspot/InvalidTourXml";
}

} // namespace

void ExternalTour::Follow(Address address, std::string node) {
    targetNode = std::move(node);
    if (checkedUrl) return error.empty() ? RunTour() : Show(error);
    if (checking.Running()) return;
    if (!address) return Show(LanguageTools::GetTranslation("Hotspot/TourOutside"));
    error.clear();
    // After a failure, the title tells of that.
    if (!ownTitle) ownTitle = Get<HotspotVR>()->targetTitle;
    Show(LanguageTools::GetTranslation("Hotspot/Loading"));
    checking = StartRoutine(FindTourXML(std::move(address)));
}

Routine ExternalTour::FindTourXML(Address address) {
    if (address.OnDisk()) {
        co_await ComingTours::Await(address.File());
        if (ComingTours::Has(address.File())) { // the visitor did not want to wait
            Get<HotspotVR>()->SetTitle(*ownTitle);
            co_return;
        }
    }
    finalUrl = address;
    if (address.Ending() != "xml") co_await FindXmlInHTML(address);
    if (!error.empty()) co_return;

    HttpResponse file = co_await Http::Get(finalUrl, timeout);
    if (!file.Ok()) {
        Log::Info("[ExternalTour] {} for: {}", file.error, finalUrl.ForLog());
        co_return NotATour(ReasonForUser(file.error), !file.error.MayPass());
    }
    auto fault = co_await Workers::Run([text = std::move(file.body)](std::stop_token) { return FaultOf(text); });
    if (!fault || !fault->empty())
        co_return NotATour(fault ? LanguageTools::GetTranslation(*fault) : ReasonForUser(fault.error));
    checkedUrl = true;
    Get<HotspotVR>()->SetTitle(*ownTitle);
    RunTour();
}

Routine ExternalTour::FindXmlInHTML(Address address) {
    if (std::string kind = address.Ending(); kind != "html" && kind != "htm")
        address = address.ServedAt(address.Text() + (address.Text().ends_with('/') ? "index.html" : "/index.html"));
    HttpResponse page = co_await Http::Get(address, timeout);
    finalUrl = address.Named(page.Ok() ? XmlFileNamedIn(page.body) : "");
    // A folder may hold a tour without a page for it.
    for (auto* usual : {"pano.xml", "tour.xml"})
        if (!finalUrl && !page.error.MayPass() && (co_await Http::Get(address.Named(usual), timeout)).Ok())
            finalUrl = address.Named(usual);
    if (finalUrl) co_return;
    NotATour(LanguageTools::GetTranslation(page.Ok() ? "Hotspot/XmlNotFound" : "Hotspot/FileNotFound"),
             !page.error.MayPass());
}

void ExternalTour::NotATour(const std::string& message, bool isFinal) {
    Log::Info("[ExternalTour NotATour] {}: {}", message, WithoutSecrets(Get<HotspotVR>()->x_url));
    TellAuthor("tour behind", Get<HotspotVR>()->hotspotId, Get<HotspotVR>()->x_url, message);
    checkedUrl = isFinal;
    Show(error = message);
}

void ExternalTour::RunTour() {
    Log::Info("[ExternalTour RunTour] {}", finalUrl.ForLog());
    Get<HotspotVR>()->OpenTour(finalUrl, targetNode);
}

void ExternalTour::Show(const std::string& message) { Get<HotspotVR>()->ShowTitle(message); }

} // namespace lumora
