#pragma once

#include "services/diagnostics/ProbeText.h"

#include <memory>

namespace lumora {

/// Shows on a headset whether guides can find it, who watches, and what is sent to them.
class HeadsetDiagnostics : public Component {
public:
    void Start() override { text = std::make_unique<ProbeText>(GetObject()); }
    void Update() override;

    static std::string Text();

private:
    std::unique_ptr<ProbeText> text;
    double lastUpdateTime = 0;
};

/// Shows the state of the stream link, at either end.
class LinkStatus : public Component {
public:
    void Start() override { text = std::make_unique<ProbeText>(GetObject()); }
    void Update() override;

private:
    std::unique_ptr<ProbeText> text;
};

} // namespace lumora
