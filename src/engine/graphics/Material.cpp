/*
 * Keeps a material's values in a list by name and hands them to the shader when something is
 * drawn. Use goes through the inputs that the shader names and has Give look up each one, so
 * values the shader doesn't know are passed over and missing ones get a default. Join and AddTo
 * read the same list, to draw several things in one call and to notice changes. The list holds
 * each name once, which Put and Join see to.
 */
#include "engine/graphics/Material.h"

#include <GLES3/gl3.h>
#include <glm/gtc/type_ptr.hpp>

namespace lumora {

/// The texture that is used where a material has none.
static const Texture& White() {
    static TexturePtr white;
    // Made again when the kept texture no longer has a handle, as its object on the graphics card
    // can go before this variable does.
    if (!white || !white->Handle()) {
        Image pixel(1, 1);
        pixel.pixels.assign(4, 255);
        white = Texture::Create(pixel);
    }
    return *white;
}

Material::Material(std::string_view shader) : shader(Shader::Get(shader)) {}

// Replaces a value of the same name even if it had another type: after a vector is set over a
// float, GetFloat finds nothing and returns 0.
void Material::Put(std::string_view name, Value value) {
    for (Entry& entry : values)
        if (entry.name == name) {
            entry.value = std::move(value);
            return;
        }
    values.push_back({std::string(name), std::move(value)});
}

// Null when the name is missing or its value has another type. The pointer leads into `values`, so
// it must not be kept across a Set or Join.
template <class T> const T* Material::Find(std::string_view name) const {
    for (const Entry& entry : values)
        if (entry.name == name) return std::get_if<T>(&entry.value);
    return nullptr;
}

void Material::Set(std::string_view name, float value) { Put(name, value); }
void Material::Set(std::string_view name, glm::vec4 value) { Put(name, value); }
void Material::Set(std::string_view name, std::vector<glm::vec4> newValues) { Put(name, std::move(newValues)); }
void Material::Set(std::string_view name, TexturePtr texture, glm::vec2 scale, glm::vec2 offset) {
    Put(name, TextureValue{std::move(texture), scale, offset});
}

float Material::GetFloat(std::string_view name) const {
    const float* value = Find<float>(name);
    return value ? *value : 0;
}
glm::vec4 Material::GetVector(std::string_view name) const {
    const glm::vec4* value = Find<glm::vec4>(name);
    return value ? *value : glm::vec4(1);
}
TexturePtr Material::GetTexture(std::string_view name) const {
    const TextureValue* value = Find<TextureValue>(name);
    return value ? value->texture : nullptr;
}

bool Material::Join(const Material& other) {
    bool alike = shader == other.shader && blend == other.blend && testDepth == other.testDepth &&
                 writeDepth == other.writeDepth && queue == other.queue;
    auto fits = [this](const Entry& entry) {
        auto own = std::ranges::find(values, entry.name, &Entry::name);
        return own == values.end() || own->value == entry.value;
    };
    // Everything is checked before anything is added, so a refusal leaves this material as it was.
    // One with a red `_Colour` can join another with the same red and a `_Texture`, and then has
    // both; a blue `_Colour` is refused.
    if (!alike || !std::ranges::all_of(other.values, fits)) return false;
    for (const Entry& entry : other.values)
        if (std::ranges::find(values, entry.name, &Entry::name) == values.end()) values.push_back(entry);
    return true;
}

// Each value is added after its name, a texture by its version rather than its address. The last
// branch takes what is left for a vector, so a new type in Value needs a branch of its own before
// it.
void Material::AddTo(Fingerprint& fingerprint) const {
    fingerprint.Add(shader->Name()).Add(blend).Add(testDepth).Add(writeDepth);
    for (const Entry& entry : values) {
        fingerprint.Add(entry.name);
        if (auto* list = std::get_if<std::vector<glm::vec4>>(&entry.value))
            for (const glm::vec4& value : *list) fingerprint.Add(value);
        else if (auto* picture = std::get_if<TextureValue>(&entry.value))
            fingerprint.Add(picture->texture ? picture->texture->Version() : 0)
                .Add(picture->scale)
                .Add(picture->offset);
        else if (auto* number = std::get_if<float>(&entry.value))
            fingerprint.Add(*number);
        else
            fingerprint.Add(std::get<glm::vec4>(entry.value));
    }
}

bool Material::Use() const {
    if (!shader->Use()) return false;
    // OpenGL sets uniforms on the program in use, so this must follow the shader's Use.
    for (const Shader::Input& input : shader->Inputs()) Give(input);
    return true;
}

void Material::Give(const Shader::Input& input) const {
    switch (input.type) {
    case GL_FLOAT: glUniform1f(input.location, GetFloat(input.name)); break;
    case GL_FLOAT_VEC4:
        // One vector and a list have the same input type, so the list is tried first. At most
        // `count` vectors are sent: of ten for an input of four, the first four.
        if (auto* list = Find<std::vector<glm::vec4>>(input.name); list && !list->empty())
            glUniform4fv(input.location, std::min(input.count, int(list->size())), glm::value_ptr(list->front()));
        else
            glUniform4fv(input.location, 1, glm::value_ptr(GetVector(input.name)));
        break;
    case GL_SAMPLER_2D: {
        auto* value = Find<TextureValue>(input.name);
        bool there = value && value->texture && value->texture->Handle();
        (there ? *value->texture : White()).Bind(input.unit);
        // Scale goes into x and y, offset into z and w. They are given even when the white texture
        // stands in; without a value they are 1 and 0.
        glm::vec4 place = value ? glm::vec4(value->scale, value->offset) : glm::vec4(1, 1, 0, 0);
        if (input.placeLocation >= 0) glUniform4fv(input.placeLocation, 1, glm::value_ptr(place));
        break;
    }
    }
}

} // namespace lumora
