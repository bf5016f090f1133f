#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/ui/Graphic.h"

namespace lumora {

/// Another user's laser: a line with a dot and the user's name at its end.
class LaserMimic : public Component {
public:
    /// Makes "LaserPointer" below the object from which the laser starts, switched off.
    static LaserMimic& Build(Object& start, Object& end);

    void SetName(std::string_view name);
    /// A user who points by looking has only the dot.
    void ShowLine(bool on) { line->SetEnabled(on); }

    /// After the poses of users have moved.
    static constexpr int updateOrder = 100;
    void LateUpdate() override;

private:
    Ref<Object> end, canvas;
    Ref<LineRenderer> line;
    Ref<Label> name;
};

} // namespace lumora
