#include "hotspots/opened/ExternalTour.h"

#include "content/TellAuthor.h"
#include "content/TourFile.h"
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
    // Whether an enciphered tour can be read is found out by opening it.
    bool isTour =
        std::ranges::count(tourRoots, std::string_view(xml.Root().name())) > 0 || XmlEncryption::MayBeWrapper(clean);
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
    FoundTourFile found{address, {}};
    if (address.Ending() == "xml")
        found.answer = co_await Http::Get(address);
    else
        co_await FindTourFile(
            address, [](Address file) { return Http::Get(std::move(file)); }, found);
    if (!found.answer.Ok()) co_return NotATour(found.answer.error);
    auto fault =
        co_await Workers::Run([text = std::move(found.answer.body)](std::stop_token) { return FaultOf(text); });
    if (Failure why = fault ? *fault : fault.error) co_return NotATour(why);
    finalUrl = found.address;
    checkedUrl = true;
    Get<HotspotVR>()->SetTitle(*ownTitle);
    RunTour();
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
