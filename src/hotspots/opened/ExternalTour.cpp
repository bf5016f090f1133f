#include "hotspots/opened/ExternalTour.h"

#include "content/TellAuthor.h"
#include "content/XmlEncryption.h"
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

/// The reason why the text is no tour; none when it is one. Any thread.
Failure FaultOf(std::string_view text) {
    std::string clean = RemoveBOM(text);
    if (IsWebPage(clean)) return {Failure::Kind::WebPage};
    XmlResult xml = ParseXml(clean);
    if (!xml) return {Failure::Kind::TourDamaged, xml.error};
    std::string_view root = xml.Root().name();
    // Whether an enciphered tour can be read is found out by opening it.
    bool isTour = root == "tour" || root == "panorama" || root == "krpano" || XmlEncryption::MayBeWrapper(clean);
    return {isTour ? Failure::Kind::None : Failure::Kind::NoTourData};
}

/// There is little room for words at a mark.
std::string WordsFor(const Failure& why) {
    using enum Failure::Kind;
    const char* term = why.IsMissing()          ? "Hotspot/FileNotFound"
                       : why == OutsideFolder   ? "Hotspot/TourOutside"
                       : why == PageWithoutTour ? "Hotspot/XmlNotFound"
                       : why == TourDamaged     ? "Hotspot/TourXmlError"
                       : why == NoTourData      ? "Hotspot/InvalidTourXml"
                                                : nullptr;
    return term ? LanguageTools::GetTranslation(term) : ReasonForUser(why);
}

} // namespace

void ExternalTour::Follow(Address address, std::string node) {
    targetNode = std::move(node);
    reach = GuidedSession::Everywhere::Now();
    if (checkedUrl) return error.empty() ? RunTour() : Show(error);
    if (checking.Running()) return;
    error.clear();
    // After a failure, the title tells of that.
    if (!ownTitle) ownTitle = Get<HotspotVR>()->targetTitle;
    if (!address) return NotATour({Failure::Kind::OutsideFolder});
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

    HttpResponse file = co_await Http::Get(finalUrl);
    if (!file.Ok()) co_return NotATour(file.error);
    auto fault = co_await Workers::Run([text = std::move(file.body)](std::stop_token) { return FaultOf(text); });
    if (Failure why = fault ? *fault : fault.error) co_return NotATour(why);
    checkedUrl = true;
    Get<HotspotVR>()->SetTitle(*ownTitle);
    RunTour();
}

Routine ExternalTour::FindXmlInHTML(Address address) {
    if (std::string kind = address.Ending(); kind != "html" && kind != "htm")
        address = address.ServedAt(address.Text() + (address.Text().ends_with('/') ? "index.html" : "/index.html"));
    HttpResponse page = co_await Http::Get(address);
    finalUrl = address.Named(page.Ok() ? XmlFileNamedIn(page.body) : "");
    // A folder may hold a tour without a page for it.
    for (auto* usual : {"pano.xml", "tour.xml"})
        if (!finalUrl && !page.error.MayPass() && (co_await Http::Get(address.Named(usual))).Ok())
            finalUrl = address.Named(usual);
    if (finalUrl) co_return;
    NotATour(page.Ok() ? Failure{Failure::Kind::PageWithoutTour} : page.error);
}

void ExternalTour::NotATour(const Failure& why) {
    const auto& mark = *Get<HotspotVR>();
    Log::Info("[ExternalTour NotATour] {}: {}", WithoutSecrets(mark.x_url), why);
    TellAuthor("tour behind", mark.hotspotId, mark.hotspotDict["url"], why);
    checkedUrl = !why.MayPass();
    Show(error = WordsFor(why));
}

void ExternalTour::RunTour() {
    Log::Info("[ExternalTour RunTour] {}", finalUrl.ForLog());
    GuidedSession::Everywhere everywhere(reach);
    Get<HotspotVR>()->OpenTour(finalUrl, targetNode);
}

void ExternalTour::Show(const std::string& message) { Get<HotspotVR>()->ShowTitle(message); }

} // namespace lumora
