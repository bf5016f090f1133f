#pragma once

#include "editions/workshop/BenchPanel.h"
#include "editions/workshop/SelfTest.h"

namespace lumora {

/// Shows the state of the self-tests: a few words in the lower left corner, and a list of what has failed. The list
/// opens by itself when all tests are over for the first time. Each test that ends also writes a line to the terminal.
class SelfTestPanel : public Component {
public:
    void Start() override;
    void LateUpdate() override;

private:
    void AddRow(const SelfTest::Findings& findings);

    Ref<BenchPanel> panel;
    /// Whether there are new results since the last frame.
    bool changed = true;
    bool wereOver = false;
};

} // namespace lumora
