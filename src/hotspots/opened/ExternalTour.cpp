#include "hotspots/opened/ExternalTour.h"

#include "content/TellAuthor.h"
#include "content/TourFile.h"
#include "content/XmlEncryption.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/base/Xml.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/GuidedSession.h"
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
    if (checkedUrl) return error.empty() ? RunTour(node) : Show(error);
    // After a failure, the title tells of that.
    if (!ownTitle) ownTitle = Get<HotspotVR>()->targetTitle;
    if (!address) return NotATour({Failure::Kind::OutsideFolder});
    bool byTour = GuidedSession::Unsent::Now() == GuidedSession::Reach::ByTour;
    Get<HotspotVR>()->OpenTour(address, node, [mark = Ref(this), byTour](Address& tour, HttpResponse& file) {
        return FindTourXML(mark, byTour, tour, file);
    });
}

Routine ExternalTour::FindTourXML(Ref<ExternalTour> mark, bool byTour, Address& tour, HttpResponse& file) {
    struct Notice {
        explicit Notice(Ref<ExternalTour> from) : mark(std::move(from)) {
            if (mark) mark->Show(LanguageTools::GetTranslation("Hotspot/Loading"));
        }
        Notice(const Notice&) = delete;
        ~Notice() {
            if (mark) mark->Get<HotspotVR>()->SetTitle(*mark->ownTitle);
        }
        const Ref<ExternalTour> mark;
    };
    std::optional<Notice> notice(mark);
    Address asked = std::exchange(tour, {});
    if (asked.OnDisk()) {
        co_await ComingTours::Await(asked.File());
        if (ComingTours::Has(asked.File())) co_return; // the visitor did not want to wait
        asked = asked.ServedAt(ComingTours::LatestPlace(asked.Text()));
    }
    FoundTourFile found{asked, {}};
    if (asked.Ending() == "xml")
        found.answer = co_await Http::Get(asked);
    else
        co_await FindTourFile(
            asked, [](Address file) { return Http::Get(std::move(file)); }, found);
    file = std::move(found.answer);
    if (file.Ok()) {
        auto look = [text = std::move(file.body)](std::stop_token) mutable {
            Failure fault = FaultOf(text);
            return std::pair(std::move(fault), std::move(text));
        };
        auto looked = co_await Workers::Run(std::move(look));
        file.error = looked.error;
        if (looked) std::tie(file.error, file.body) = std::move(*looked);
    }
    const Failure& why = file.error;
    notice.reset();
    if (mark && why && !byTour) co_return mark->NotATour(why);
    tour = why ? asked : found.address;
    if (!mark || why) co_return;
    mark->error.clear();
    mark->finalUrl = tour;
    mark->checkedUrl = true;
}

void ExternalTour::NotATour(const Failure& why) {
    const auto& mark = *Get<HotspotVR>();
    Log::Info("[ExternalTour NotATour] {}: {}", WithoutSecrets(mark.x_url), why);
    TellAuthor("tour behind", mark.hotspotId, mark.hotspotDict["url"], why);
    checkedUrl = !why.MayPass();
    Show(error = WordsFor(why));
}

void ExternalTour::RunTour(const std::string& node) {
    Log::Info("[ExternalTour RunTour] {}", finalUrl.ForLog());
    Get<HotspotVR>()->OpenTour(finalUrl, node);
}

void ExternalTour::Show(const std::string& message) { Get<HotspotVR>()->ShowTitle(message); }

} // namespace lumora
