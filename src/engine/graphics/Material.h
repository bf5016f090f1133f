#pragma once

#include "engine/graphics/Shader.h"
#include "engine/graphics/Texture.h"

#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace lumora {

/// How a surface looks: a shader and its values. A material is shared by everything that holds it; Copy gives a
/// separate one.
class Material {
public:
    /// Covering: opaque, but drawn in its place among the transparent things.
    enum class Blend { Opaque, Transparent, Additive, Covering };

    /// Shaders that come with the engine: "unlit" (`_Texture`, `_Colour`), "unlit+GREY", "colour" (`_Colour`),
    /// "line" (ribbons) and "interface".
    explicit Material(std::string_view shader);
    std::shared_ptr<Material> Copy() const { return std::make_shared<Material>(*this); }

    void Set(std::string_view name, float value);
    void Set(std::string_view name, glm::vec4 value);
    void Set(std::string_view name, std::vector<glm::vec4> values);
    void Set(std::string_view name, TexturePtr texture, glm::vec2 scale = {1, 1}, glm::vec2 offset = {0, 0});
    /// Values that were never set: 0, white, no texture (which is drawn white).
    float GetFloat(std::string_view name) const;
    glm::vec4 GetVector(std::string_view name) const;
    TexturePtr GetTexture(std::string_view name) const;

    /// Opaque things are drawn first, by queue alone; the others by sorting layer, order, queue and distance.
    Blend blend = Blend::Opaque;
    /// `writeDepth` only has an effect on opaque things.
    bool testDepth = true, writeDepth = true;
    /// Materials with a lower queue are drawn first.
    int queue = 2000;

    /// Makes the shader the program in use, with this material's values; false when the shader can't be used.
    bool Use() const;
    /// Takes over the values that only the other material names; false when both can't be drawn as one.
    bool Join(const Material& other);
    /// Adds everything that affects the material's look.
    void AddTo(Fingerprint& fingerprint) const;
    const Shader& GetShader() const { return *shader; }

private:
    struct TextureValue {
        TexturePtr texture;
        glm::vec2 scale, offset;
        bool operator==(const TextureValue&) const = default;
    };
    using Value = std::variant<float, glm::vec4, std::vector<glm::vec4>, TextureValue>;
    struct Entry {
        std::string name;
        Value value;
    };
    void Put(std::string_view name, Value value);
    template <class T> const T* Find(std::string_view name) const;
    void Give(const Shader::Input& input) const;
    std::shared_ptr<Shader> shader;
    std::vector<Entry> values;
};
using MaterialPtr = std::shared_ptr<Material>;

} // namespace lumora
