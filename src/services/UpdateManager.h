#pragma once

#include "engine/scene/Component.h"

#include <string>
#include <string_view>

namespace lumora {

class DialogPanel;

/// Asks the edition's server whether there is a newer version of the program, and tells the user once.
class UpdateManager : public Component, public Singleton<UpdateManager> {
public:
    void Awake() override;
    void Start() override;

    /// Takes the server's answer: {"versionNumber": 151, "versionName": "2.4", "versionMessage": "...", "error": "..."}
    static void ProcessResponse(std::string_view json);
    /// For the switch in the dialog "Update": this version, and older ones, are not announced again.
    static void DontShowAgainToggle(bool on);

    /// Whether the server has named a newer version.
    static inline bool updateAvailable = false;
    static inline int updateVersion = 0;
    static inline std::string updateVersionName, updateMessage;

private:
    /// Connects the dialog's switch and buttons.
    void Serve(DialogPanel& dialog);
    Routine CheckForUpdates();
};

} // namespace lumora
