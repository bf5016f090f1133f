#pragma once

#include "engine/xr/openxr/OpenXr.h"

#include <set>
#include <string>

namespace lumora {

/// The machine's runtime, and the headset that is connected to it.
class OpenXrRuntime {
public:
    /// Whether there is a runtime. Quick, since nothing is started for it.
    static bool Installed();
    /// Connects to the runtime and the headset. May take seconds, on any thread. Throws std::runtime_error with what is
    /// missing.
    explicit OpenXrRuntime(const std::string& programName);

    bool Has(std::string_view extension) const { return extensions.contains(extension); }
    /// Finds a function of an extension that the runtime has.
    template <class Function> Function Find(const char* name) const {
        PFN_xrVoidFunction function = nullptr;
        OpenXr::Check(xrGetInstanceProcAddr(Instance(), name, &function), std::string("find ") + name);
        return reinterpret_cast<Function>(function);
    }
    XrPath PathOf(const std::string& text) const;
    std::string TextOf(XrPath path) const;

    XrInstance Instance() const { return instance.get(); }
    XrSystemId system = XR_NULL_SYSTEM_ID;
    std::string headsetName;
    bool tracksHands = false;

private:
    void ChooseExtensions();
    void FindHeadset();

    std::set<std::string, std::less<>> extensions;
    OpenXr::Owned<XrInstance> instance{nullptr, xrDestroyInstance};
};

} // namespace lumora
