#pragma once

#include "editions/workshop/SelfTest.h"
#include "ui/look/Look.h"

namespace lumora {

/// How the self-tests stand: a button in the lower left corner says it in a few words, and opens a list of them with
/// what has failed. The list comes by itself once all are over. The terminal gets a line for each test that ends.
class SelfTestPanel : public Component {
public:
    void Start() override;
    void LateUpdate() override;

private:
    void BuildList(Rectangle& canvas);
    void AddRow(const SelfTest::Findings& findings);

    Look::ButtonParts button;
    Ref<Object> panel;
    Ref<Label> heading;
    Ref<Rectangle> rows;
    /// Since the last frame.
    bool changed = true;
    bool wasOver = false;
};

} // namespace lumora
