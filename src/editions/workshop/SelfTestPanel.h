#pragma once

#include "editions/workshop/BenchPanel.h"
#include "editions/workshop/SelfTest.h"

namespace lumora {

/// How the self-tests stand: in a few words in the lower left corner, and as a list with what has failed. The list
/// comes by itself when all are over for the first time. The terminal gets a line for each test that ends.
class SelfTestPanel : public Component {
public:
    void Start() override;
    void LateUpdate() override;

private:
    void AddRow(const SelfTest::Findings& findings);

    Ref<BenchPanel> panel;
    /// Since the last frame.
    bool changed = true;
    bool wereOver = false;
};

} // namespace lumora
