#pragma once

namespace lumora {

/// A question or an order to a feature in a higher folder. The port's own functions answer as if the feature were off,
/// so callers need not test whether it is there. Main thread only.
template <class T> class Port {
public:
    /// The feature that is plugged in; without one, a plain T.
    static T& Get() {
        static T absent;
        return plugged ? static_cast<T&>(*plugged) : absent;
    }
    /// Called in the feature's Awake; its end unplugs it.
    void PlugIn() { plugged = this; }

protected:
    virtual ~Port() {
        if (plugged == this) plugged = nullptr;
    }

private:
    static inline Port* plugged = nullptr;
};

} // namespace lumora
