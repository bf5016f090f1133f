#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/World.h"

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

constexpr int width = 1920, height = 1080;

/// A picture with detail everywhere.
Image Pattern(int width, int height) {
    Image image(width, height);
    for (size_t i = 0; i < image.pixels.size(); i++)
        image.pixels[i] = i % 4 == 3 ? 255 : uint8_t(i * 2654435761u >> 24);
    return image;
}

/// The least work with which a graphics card can show a picture: writes each pixel once, from a texture of the same
/// size.
class PlainFill {
public:
    PlainFill() : texture(Texture::Create(Pattern(width, height))), program(GlHandle::Kind::Program) {
        Add(GL_VERTEX_SHADER, "#version 300 es\nout vec2 place; void main() {"
                              "place = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;"
                              "gl_Position = vec4(place * 2.0 - 1.0, 0.0, 1.0); }");
        Add(GL_FRAGMENT_SHADER, "#version 300 es\nprecision highp float; in vec2 place; out vec4 colour;"
                                "uniform sampler2D picture; void main() { colour = texture(picture, place); }");
        glLinkProgram(program.Name());
    }
    void Draw() {
        glBindFramebuffer(GL_FRAMEBUFFER, Display::Framebuffer());
        glViewport(0, 0, width, height);
        for (unsigned off : {GL_BLEND, GL_DEPTH_TEST, GL_SCISSOR_TEST}) glDisable(off);
        glUseProgram(program.Name());
        texture->Bind(0);
        glBindVertexArray(0);
        glDrawArrays(GL_TRIANGLES, 0, 3);
    }

private:
    void Add(unsigned stage, const char* source) {
        unsigned shader = glCreateShader(stage);
        glShaderSource(shader, 1, &source, nullptr);
        glCompileShader(shader);
        glAttachShader(program.Name(), shader);
        glDeleteShader(shader);
    }
    TexturePtr texture;
    GlHandle program;
};

/// Six faces of tiles around the viewer. Each tile has its own picture.
void BuildPanorama(int tilesAcross, int tileSize) {
    const glm::vec3 faces[] = {{0, 0, 0}, {0, 90, 0}, {0, 180, 0}, {0, 270, 0}, {-90, 0, 0}, {90, 0, 0}};
    Image pattern = Pattern(tileSize, tileSize);
    float size = 400.0f / tilesAcross;
    for (glm::vec3 angles : faces) {
        Object& face = Object::Create("Face");
        face.SetLocalRotation(Euler(angles));
        for (int i = 0; i < tilesAcross * tilesAcross; i++) {
            Object& tile = Object::Create("Tile", face);
            glm::vec2 place(i % tilesAcross, i / tilesAcross);
            tile.SetLocalPosition({(place - (tilesAcross - 1) / 2.0f) * size, 200});
            tile.SetLocalScale(size);
            auto& renderer = tile.Add<MeshRenderer>();
            renderer.mesh = Mesh::Quad();
            renderer.material = std::make_shared<Material>("unlit");
            renderer.material->testDepth = renderer.material->writeDepth = false;
            renderer.material->Set("_Texture", Texture::Create(pattern));
        }
    }
}

/// A whole frame of a panorama that fills the view, compared with writing the same pixels once.
void PanoramaFrame(benchmark::State& state) {
    Display::Open({.offscreen = true, .width = width, .height = height});
    {
        World world;
        Renderer renderer;
        auto& camera = Object::Create("Camera").Add<Camera>();
        camera.fieldOfView = 70;
        BuildPanorama(4, 380);
        PlainFill fill;
        auto time = [](auto&& draw) {
            auto start = std::chrono::steady_clock::now();
            draw();
            glFinish();
            return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        };
        // The best of many rounds, in turns: other work on the machine slows both down alike.
        double bestFill = 1e9, bestFrame = 1e9;
        for (auto _ : state) {
            bestFill = std::min(bestFill, time([&] { fill.Draw(); }));
            camera.GetObject().SetLocalRotation(Euler(10, float(state.iterations() % 360), 0));
            Renderer::Forget(); // it is drawn, though the view stands still
            double frame = time([&] { world.Step(); });
            bestFrame = std::min(bestFrame, frame);
            state.SetIterationTime(frame);
        }
        state.counters["ratio"] = bestFrame / bestFill;
        state.counters["limit"] = 1.5;
    }
    Display::Close();
}
BENCHMARK(PanoramaFrame)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(100);

} // namespace
