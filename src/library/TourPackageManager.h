#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Component.h"

#include <set>
#include <string>

namespace lumora {

/// Turns the zip archives in the folder for packages into tours, each one once. The packages stay where they are. A
/// tour is there whole or not at all, whenever the program ends.
class TourPackageManager : public Component, public Singleton<TourPackageManager> {
public:
    void Awake() override;
    void Start() override;

    /// At the start, when the folder for tours has changed, and when the user looks into it.
    void LookForPackages();

    /// With their last "/"; empty before the first look.
    static inline std::string packagePath, toursPath;
    /// Nothing is left to do, however it went.
    bool unpackingFinished = false;

    struct Package {
        Path file, target;
        /// Its name, size and time, as they stand in the installed tour.
        std::string marker;
    };

private:
    Routine InstallAll();
    Routine Install(Package package);

    RoutineHandle installing;
    bool lookAgain = false;
    /// By their markers: they are tried again when they have changed, and at the next start.
    std::set<std::string> failed;
};

} // namespace lumora
