#pragma once

#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

/// Where a probe shows its values: in the label on its object, else on a plate at the left edge of the screen, one
/// probe below the other.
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
    /// Its own, to be taken away again.
    Ref<Object> plate;
};

/// "True" or "False".
const char* YesOrNo(bool value);
/// "(1.00, 2.00, 3.00)"
std::string VectorText(const glm::vec3& vector, int digits = 2, std::string_view between = ", ");

} // namespace lumora
