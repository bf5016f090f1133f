#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Component.h"

#include <set>
#include <string>

namespace lumora {

/// Installs the zip archives in the folder for packages as tours, once each. The packages stay where they are. A tour
/// is there as a whole or not at all, whenever the program ends.
class TourPackageManager : public Component, public Singleton<TourPackageManager> {
public:
    void Awake() override;
    void Start() override;

    /// Call this at the start, when the folder for tours has changed, and when the user looks into it.
    void LookForPackages();

    /// The folders, with their last "/"; empty before the first look.
    static inline std::string packagePath, toursPath;
    /// All packages have been handled, with success or not.
    bool unpackingFinished = false;

    struct Package {
        Path file, target;
        /// Name, size and time of the package, as they are written into the installed tour.
        std::string marker;
    };

private:
    Routine InstallAll();
    Routine Install(Package package);

    RoutineHandle installing;
    bool lookAgain = false;
    /// Another player that runs at the same time is installing a package: it must not be touched until then.
    bool awaitsOtherPlayer = false;
    /// Markers of packages that could not be installed. Broken ones are kept over runs: they are tried again, and told
    /// again, when they have changed. Where the device is at fault, such as by a full disk, the next start tries again.
    std::set<std::string> failed;
};

} // namespace lumora
