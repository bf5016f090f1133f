#pragma once

#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

/// The place where a probe shows its values: the label on its object, else a plate at the left edge of the screen,
/// where several probes are listed below each other.
class ProbeText {
public:
    explicit ProbeText(Object& probe);
    ~ProbeText();
    ProbeText(const ProbeText&) = delete;
    ProbeText& operator=(const ProbeText&) = delete;

    void Show(const std::string& text, const Colour& colour = Colour(1));
    const std::string& Text() const { return label->Text(); }

private:
    Ref<Label> label;
    /// A plate that was made for this probe, and is destroyed with it.
    Ref<Object> plate;
};

/// "True" or "False".
const char* YesOrNo(bool value);
/// "(1.00, 2.00, 3.00)"
std::string VectorText(const glm::vec3& vector, int digits = 2, std::string_view between = ", ");

} // namespace lumora
