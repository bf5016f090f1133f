#pragma once

#include "engine/base/Maths.h"
#include "engine/graphics/GlHandle.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// A program for the graphics card, from `assets/shaders/<name>.glsl`. The file holds both stages, without `#version`:
/// `VERTEX` is defined while the first one is compiled. The renderer sets, where a shader declares them,
///   mat4 Model                 from the mesh to the world's axes, with the camera at the origin
///   mat4 ViewProjection        from there to the screen
///   mat4 ModelViewProjection   both together
///   vec2 TargetSize            in pixels
/// and the material everything else: names that begin with "_". Beside a texture `_Texture` it sets `vec4
/// _TexturePlace`, scale and offset of the part that shows. Colours leave a shader multiplied by their opacity.
class Shader {
public:
    /// Shares one shader among all who ask for this name. It is compiled when it is first drawn with. "name+WORD" is
    /// the same file with `WORD` defined.
    static std::shared_ptr<Shader> Get(std::string_view name);

    const std::string& Name() const { return name; }
    /// Makes the shader the program in use; false when it can't be built, which the log then says.
    bool Use();
    void SetModel(const glm::mat4& model, const glm::mat4& viewProjection) const;
    void SetTargetSize(glm::vec2 size) const;

    /// A value that the material gives.
    struct Input {
        std::string name;
        int location = -1, count = 1;
        unsigned type = 0;
        /// Textures only: their sampler, and where scale and offset go.
        int unit = -1, placeLocation = -1;
    };
    const std::vector<Input>& Inputs() const { return inputs; }

private:
    void Build();
    void FindInputs();
    std::string name;
    GlHandle program;
    /// The display for which the shader was built or failed to build: a broken shader is reported once.
    int session = 0;
    std::vector<Input> inputs;
    int model = -1, viewProjection = -1, modelViewProjection = -1, targetSize = -1;
};

} // namespace lumora
