#include "tour/NextTour.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/InputField.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/StorageManager.h"
#include "panorama/Sights.h"
#include "state/tour/ComingTours.h"
#include "state/tour/NodeState.h"
#include "tour/WayOut.h"
#include "tour/readers/TourReader.h"
#include "ui/dialogs/ViewMessage.h"

#include <algorithm>
#include <optional>

namespace lumora {

namespace {

/// The nodes at which a tour may begin, the likely ones first.
std::vector<std::string> BeginningsOf(const TourReading& reading, const std::string& asked) {
    std::vector<std::string> nodes{asked, reading.tour.tourDict["start"]};
    for (auto& id : reading.nodeOrder)
        if (!std::ranges::count(nodes, id)) nodes.push_back(id);
    std::erase_if(nodes, [&](auto& id) { return !reading.tour.panoDict.contains(id); });
    return nodes;
}

/// Why a tour can't be opened, for the log and in the user's language.
struct Refusal {
    Failure reason;
    std::string words;
};

/// Fetches what is missing of a tour's files, and looks for something to see in it. `mayBeDark`: it may open without
/// its pictures, if they are missing for good.
Routine Read(Address asked, std::string node, bool mayBeDark, TourFiles& files, Refusal& refusal) {
    auto refuse = [&refusal](const Failure& reason) { refusal = {reason, ReasonForUser(reason)}; };
    refusal = {};
    if (Address coming = NextTour::Resolve(asked); coming.OnDisk()) co_await ComingTours::Await(coming.File());
    Address tour = NextTour::Resolve(asked); // the newer version may have another folder
    // Where a mark may not lead to its tour, there is no address.
    if (!tour) co_return refuse({Failure::Kind::OutsideFolder});
    co_await TourFileLoader::Fetch(tour, files);
    if (!files.tour.Ok()) co_return refuse(files.tour.error);
    if (files.refusal) co_return refuse(files.refusal);
    auto reading = co_await TourReader::Look(files.tour.body);
    if (reading->error) co_return refuse(reading->error);
    std::string found;
    Failure dark;
    co_await FindSights(reading->tour, files.file, BeginningsOf(*reading, node), found, dark);
    if (found.empty() && (dark.MayPass() || !mayBeDark)) refusal = {dark, WhyDark(dark)};
}

/// Whether a guide leads this device, or its user watches a visitor. `byThem`: what is on its way is their own click,
/// which opens here, too.
bool IsLed(bool byThem) {
    SessionStatus session = GuidedSession::Get().Status();
    return session.following || ((GuideHoldsControls() || session.viewing) && !byThem);
}

/// Whether somebody types into a field of the tour's interface, whose words would be lost.
bool IsTyping() {
    Object* chosen = Pointers::Get().Selected();
    auto* field = chosen ? chosen->Get<InputField>() : nullptr;
    return field && field->Active();
}

/// Tells that a tour is loading, as a slow server must not look like a dead mark.
class Notice {
public:
    explicit Notice(Component& owner) {
        coming = owner.After(1, [this] {
            constexpr float untilHidden = 3600;
            ViewMessage::ShowMessageAfterLoad(words, untilHidden);
        });
    }
    Notice(const Notice&) = delete;
    ~Notice() {
        coming.Stop();
        ViewMessage::Hide(words);
    }

private:
    const std::string words = LanguageTools::GetTranslation("Arrival/Loading");
    RoutineHandle coming;
};

} // namespace

Address NextTour::Resolve(const Address& asked, TourType type) {
    if (asked.OnWeb()) return asked;
    if (asked.Text().starts_with("bundle://") || (type != TourType::Online && type != TourType::Storage)) return {};
    if (!asked.OnDisk())
        return Address::OfTour(
            Address::OfTour(AppInfo::filePrefix + StorageManager::internalStoragePath).Named(asked.Text()).Text());
    // A link may name a local tour with escapes or in another letter case. Its pages are only found by its real path.
    std::error_code problem;
    Path found = asked.ServedAt(ComingTours::LatestPlace(asked.Text())).File();
    return std::filesystem::exists(found, problem) ? asked.ServedAt(AppInfo::filePrefix + found.string()) : asked;
}

void NextTour::Want(Wish wanted) {
    Way& way = wanted.by == AskedBy::Visitor ? visitors : others;
    const Wish& last = way.wish;
    if (way.going.Running() && wanted.by == last.by && wanted.node == last.node && wanted.tour() == last.tour()) return;
    way.going.Stop();
    way.wish = wanted;
    way.since = Time::UnscaledNow();
    way.going = StartRoutine(Go(std::move(wanted)));
}

void NextTour::Forget() {
    visitors.going.Stop();
    others.going.Stop();
}

void NextTour::Update() {
    if (devices.Now()) lastUse = Time::UnscaledNow();
    if (IsAwaited() && IsLed(visitors.wish.reach == GuidedSession::Reach::Repeated)) visitors.going.Stop();
}

bool NextTour::IsFree() const {
    constexpr double late = 5, untilNobodyIsThere = 60;
    if (IsAwaited() || IsLed(false)) return false;
    // Whoever wants a tour for nobody looks for visitors himself.
    if (others.wish.by == AskedBy::Nobody) return true;
    double now = Time::UnscaledNow();
    // What a tour opens in time comes as its author wants it.
    bool isLate = now - others.since > late;
    bool isBusy = StateManager::IsMenu() || (isLate && (WayOut::IsAnythingOpen() || IsTyping()));
    return !isBusy || now - lastUse > untilNobodyIsThere;
}

Routine NextTour::Go(Wish asked) {
    constexpr double soon = 5, later = 30;
    // A screen's own tour may show films alone, and has to begin anew all the same.
    bool isVisitors = asked.by == AskedBy::Visitor, mayBeDark = asked.by == AskedBy::Nobody;
    std::optional<Notice> notice;
    if (isVisitors) notice.emplace(*this);
    // Where no tour is open, this one has just failed.
    if (asked.by == AskedBy::Nobody && !NodeState::tourLoaded) co_await Seconds(soon);
    for (double pause = soon;; pause = later) {
        if (!isVisitors) co_await Until([this] { return IsFree(); });
        Address tour = asked.tour();
        TourFiles files;
        Refusal refusal;
        if (asked.find) co_await asked.find(tour, files.tour);
        if (asked.find && !tour) co_return;
        if (const Failure& reason = files.tour.error)
            refusal = {reason, ReasonForUser(reason)};
        else
            co_await Read(tour, asked.node, mayBeDark, files, refusal);
        // The visitor has come first: once he is done, the tour is read anew.
        if (!isVisitors && !IsFree()) continue;
        {
            GuidedSession::Unsent again(asked.reach);
            if (!refusal.reason) co_return asked.open(tour, files);
            if (!asked.fails(refusal.reason, refusal.words)) co_return;
        }
        co_await Seconds(pause);
    }
}

} // namespace lumora
