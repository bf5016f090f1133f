#pragma once

#include "engine/graphics/Texture.h"

#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace lumora {

/// A program for the graphics card, from `assets/shaders/<name>.glsl`. Each is loaded once.
class Shader;

/// How a surface looks: a shader and its values. Shared by everything that holds it; Copy gives one of its own.
class Material {
public:
    enum class Blend { Opaque, Transparent, Additive };

    /// Shaders that come with the engine: "unlit" (`_Texture`, `_Colour`, `_Grayscale`), "colour" (`_Colour`),
    /// "line" (ribbons) and "interface".
    explicit Material(std::string_view shader);
    std::shared_ptr<Material> Copy() const { return std::make_shared<Material>(*this); }

    void Set(std::string_view name, float value);
    void Set(std::string_view name, glm::vec4 value);
    void Set(std::string_view name, std::vector<glm::vec4> values);
    void Set(std::string_view name, TexturePtr texture, glm::vec2 scale = {1, 1}, glm::vec2 offset = {0, 0});
    float GetFloat(std::string_view name) const;
    glm::vec4 GetVector(std::string_view name) const;
    TexturePtr GetTexture(std::string_view name) const;

    Blend blend = Blend::Opaque;
    bool testDepth = true, writeDepth = true;
    /// Lower ones are drawn first among things of the same sorting layer and order.
    int queue = 2000;

private:
    friend class Renderer;
    struct TextureValue {
        TexturePtr texture;
        glm::vec2 scale, offset;
    };
    using Value = std::variant<float, glm::vec4, std::vector<glm::vec4>, TextureValue>;
    struct Entry {
        std::string name;
        Value value;
    };
    Entry& Slot(std::string_view name);
    const Entry* Find(std::string_view name) const;
    std::shared_ptr<Shader> shader;
    std::vector<Entry> values;
};
using MaterialPtr = std::shared_ptr<Material>;

} // namespace lumora
