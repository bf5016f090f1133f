#include "engine/graphics/Shader.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"

#include <GLES3/gl3.h>
#include <glm/gtc/type_ptr.hpp>

namespace lumora {

std::shared_ptr<Shader> Shader::Get(std::string_view name) {
    static std::map<std::string, std::shared_ptr<Shader>, std::less<>> shaders;
    auto found = shaders.find(name);
    if (found != shaders.end()) return found->second;
    auto shader = std::make_shared<Shader>();
    shader->name = name;
    return shaders[shader->name] = shader;
}

bool Shader::Use() {
    if (session != Display::Session()) {
        session = Display::Session();
        Guarded("[Shader.Use]", [this] { Build(); });
    }
    if (!program.Name()) return false;
    glUseProgram(program.Name());
    return true;
}

/// The text of a file in the folder of shaders.
static std::string Source(const std::string& name) {
    Failure error;
    auto source = ReadFile(Folders::Assets() / "shaders" / (name + ".glsl"), &error);
    if (!source) throw Failed(error);
    return *source;
}

static void Compile(unsigned program, unsigned stage, const std::string& name, const std::string& source) {
    std::string head = "#version 300 es\nprecision highp float;\nprecision highp int;\n";
    auto words = Split(name, "+");
    for (size_t i = 1; i < words.size(); i++) head += fmt::format("#define {}\n", words[i]);
    head += stage == GL_VERTEX_SHADER ? "#define VERTEX\n" : Source("shared");
    head += "#line 1\n";
    const char* texts[] = {head.c_str(), source.c_str()};
    unsigned shader = glCreateShader(stage);
    glShaderSource(shader, 2, texts, nullptr);
    glCompileShader(shader);
    int fine = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
    char reason[2000] = "";
    if (!fine) glGetShaderInfoLog(shader, sizeof reason, nullptr, reason);
    glAttachShader(program, shader);
    glDeleteShader(shader); // the program keeps its compiled shader
    if (!fine) throw std::runtime_error(fmt::format("{}.glsl can't be compiled: {}", name, reason));
}

/// What the compiler keeps for its next shader takes 7 MB in some drivers. It goes once this frame's shaders are built.
static void ReleaseCompilerSoon() {
    static bool posted = false;
    if (std::exchange(posted, true)) return;
    PostToMain([] {
        posted = false;
        if (Display::IsOpen()) glReleaseShaderCompiler();
    });
}

void Shader::Build() {
    ReleaseCompilerSoon();
    std::string source = Source(name.substr(0, name.find('+')));
    GlHandle built(GlHandle::Kind::Program);
    Compile(built.Name(), GL_VERTEX_SHADER, name, source);
    Compile(built.Name(), GL_FRAGMENT_SHADER, name, source);
    glLinkProgram(built.Name());
    int fine = 0;
    glGetProgramiv(built.Name(), GL_LINK_STATUS, &fine);
    if (!fine) {
        char reason[2000] = "";
        glGetProgramInfoLog(built.Name(), sizeof reason, nullptr, reason);
        throw std::runtime_error(fmt::format("{}.glsl can't be linked: {}", name, reason));
    }
    program = std::move(built);
    FindInputs();
}

void Shader::FindInputs() {
    auto place = [this](const char* uniform) { return glGetUniformLocation(program.Name(), uniform); };
    model = place("Model");
    viewProjection = place("ViewProjection");
    modelViewProjection = place("ModelViewProjection");
    targetSize = place("TargetSize");

    inputs.clear();
    int count = 0, units = 0;
    glGetProgramiv(program.Name(), GL_ACTIVE_UNIFORMS, &count);
    glUseProgram(program.Name());
    for (int i = 0; i < count; i++) {
        char text[128];
        Input input;
        glGetActiveUniform(program.Name(), i, sizeof text, nullptr, &input.count, &input.type, text);
        input.name = text;
        input.location = place(text);
        if (input.name[0] != '_') continue;
        if (input.name.ends_with("[0]")) input.name.resize(input.name.size() - 3);
        if (input.type == GL_SAMPLER_2D) {
            input.unit = units++;
            input.placeLocation = place((input.name + "Place").c_str());
            glUniform1i(input.location, input.unit);
        }
        inputs.push_back(input);
    }
    // The places of textures are set together with the textures, not as values of their own.
    std::erase_if(inputs, [this](const Input& input) {
        return std::any_of(inputs.begin(), inputs.end(),
                           [&](const Input& other) { return other.placeLocation == input.location; });
    });
}

void Shader::SetModel(const glm::mat4& modelMatrix, const glm::mat4& viewProjectionMatrix) const {
    auto set = [](int location, const glm::mat4& matrix) {
        if (location >= 0) glUniformMatrix4fv(location, 1, false, glm::value_ptr(matrix));
    };
    set(model, modelMatrix);
    set(viewProjection, viewProjectionMatrix);
    set(modelViewProjection, viewProjectionMatrix * modelMatrix);
}

void Shader::SetTargetSize(glm::vec2 size) const {
    if (targetSize >= 0) glUniform2f(targetSize, size.x, size.y);
}

} // namespace lumora
