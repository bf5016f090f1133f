#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "library/TourPackage.h"

#include <functional>
#include <optional>
#include <set>

namespace lumora {

struct ZipInfo;

/// Installs the zip archives in the folder for packages as tours, once each, and those beside that folder which hold a
/// tour. The packages stay where they are. A tour is there as a whole or not at all, whenever the program ends. Whoever
/// opens a tour meanwhile sees in ComingTours whether it must wait.
class TourPackageManager : public Component, public Singleton<TourPackageManager> {
public:
    void Awake() override;
    void Start() override;
    void OnDestroy() override;

    /// Call this at the start, when the folder for tours has changed, when the user looks into it, and when nobody is
    /// there: `stillAlone` tells whether nobody has come since. Packages for which there was no room are tried again.
    void LookForPackages(std::function<bool()> stillAlone = nullptr);

    /// The folders, with their last "/"; empty before the first look.
    static inline std::string packagePath, toursPath;
    /// All packages have been handled, with success or not, but for those that are still being copied.
    bool unpackingFinished = false;
    /// A tour has come, or a newer version of one.
    Event<> onInstalled;

private:
    enum class Outcome { Done, Waits, OtherPlayer };
    struct Complaint {
        std::string marker, text;
        /// The package itself is no good, and not this device.
        bool ofPackage;
    };

    void Look();
    Routine InstallAll();
    Routine InstallEach(std::vector<TourPackage> packages, bool& someWait);
    Routine Install(const TourPackage& package, Outcome& outcome);
    Outcome Judge(const TourPackage& package, const ZipInfo& job);
    Routine AwaitRoom(int64_t megabytes);
    /// Shows what is being done, but not over a tour, and not again when the user has put it away.
    void Notify(const std::string& words);
    /// Each complaint is told once, and not over a tour.
    void TellComplaints();

    RoutineHandle installing, nextLook, awaitingRoom;
    bool lookAgain = false;
    /// Another player that runs at the same time is installing a package: it must not be touched until then.
    bool awaitsOtherPlayer = false;
    /// A package waits until the visitor has left the tour that it replaces for the menu. Without a menu, the visitor
    /// goes on in the new version.
    bool awaitsMenu = false;
    /// Where nobody is there, no package waits for that.
    std::function<bool()> isAlone;
    /// Markers of packages that could not be installed. Broken ones are kept over runs: they are tried again, and told
    /// again, when they have changed. Where the device is at fault, such as by a full disk, the next look tries again.
    std::set<std::string> failed, told;
    std::vector<Complaint> complaints;
    /// The tour for which somebody waited when the notice was opened.
    std::optional<Path> notified;
};

} // namespace lumora
