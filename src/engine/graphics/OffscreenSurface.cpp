/*
 * Opens an EGL context without a window and gives the renderer a framebuffer of its own to draw
 * into. The constructor finds a display, makes a context current on the calling thread and then
 * lets Resize build the framebuffer, since that needs the context. Present keeps one fence from
 * call to call, which limits how far the graphics card can fall behind. At the end the OpenGL
 * objects go first and the context after them.
 */
#include "engine/graphics/GlHandle.h"
#include "engine/graphics/Surface.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES3/gl3.h>

#include <cstring>

namespace lumora {

namespace {

/// An OpenGL context that needs no display, and a picture in the place of a window.
class OffscreenSurface : public Surface {
public:
    explicit OffscreenSurface(glm::ivec2 size) {
        // A constructor that throws gets no destructor call, so whatever was opened by then is
        // closed here.
        if (!FindDisplay() || !MakeContext()) {
            EndContext();
            throw std::runtime_error("Nothing can be drawn here: there is no OpenGL ES 3 driver (Debian's packages "
                                     "libegl-mesa0 and libgl1-mesa-dri bring one).");
        }
        Resize(size);
    }
    ~OffscreenSurface() override {
        if (previous) glDeleteSync(previous);
        // Members are destroyed after this body, when the context would be gone already, so the
        // handles are emptied by hand while it is still current.
        framebuffer = {}, colour = {}, depth = {};
        EndContext();
    }

    glm::ivec2 Size() const override { return size; }

    void Resize(glm::ivec2 newSize) override {
        // A side of 0 would leave the framebuffer incomplete, so each side is at least 1.
        size = glm::max(newSize, glm::ivec2(1));
        colour = GlHandle(GlHandle::Kind::Renderbuffer);
        glBindRenderbuffer(GL_RENDERBUFFER, colour.Name());
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, size.x, size.y);
        depth = GlHandle(GlHandle::Kind::Renderbuffer);
        glBindRenderbuffer(GL_RENDERBUFFER, depth.Name());
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, size.x, size.y);
        // The framebuffer is made anew too, so its name may differ after a resize: ask
        // Framebuffer() again instead of keeping the old one.
        framebuffer = GlHandle(GlHandle::Kind::Framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer.Name());
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colour.Name());
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth.Name());
        glClear(GL_COLOR_BUFFER_BIT);
    }

    unsigned Framebuffer() const override { return framebuffer.Name(); }

    /// Lets the graphics card draw this picture while the next one is prepared, but no more than one picture behind.
    void Present() override {
        // The fence stands behind all commands of this picture, and the flush sends them off. The
        // wait is for the fence of the call before: the third Present waits for the second
        // picture, for one second at most. The first call has nothing to wait for.
        GLsync fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
        glFlush();
        if (previous) {
            glClientWaitSync(previous, 0, 1'000'000'000);
            glDeleteSync(previous);
        }
        previous = fence;
    }

private:
    bool FindDisplay() {
        const char* known = eglQueryString(EGL_NO_DISPLAY, EGL_EXTENSIONS);
        // Extensions asked for without a display are those of EGL itself; the answer is null where
        // EGL can't tell. If the surfaceless platform is missing or fails to start, the default
        // display is tried.
        if (known && std::strstr(known, "EGL_MESA_platform_surfaceless") &&
            Initialise(eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr)))
            return true;
        return Initialise(eglGetDisplay(EGL_DEFAULT_DISPLAY));
    }
    bool Initialise(EGLDisplay candidate) {
        if (candidate == EGL_NO_DISPLAY || !eglInitialize(candidate, nullptr, nullptr)) return false;
        // Stored only after a successful start, so EndContext never terminates a display that
        // wasn't initialised.
        display = candidate;
        return true;
    }
    bool MakeContext() {
        eglBindAPI(EGL_OPENGL_ES_API);
        // The pbuffer bit is there for the tiny surface below, which needs a configuration that
        // allows one.
        const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE};
        EGLConfig config;
        EGLint count = 0;
        // Finding no match is not an error for EGL, hence the look at the count.
        if (!eglChooseConfig(display, wanted, &config, 1, &count) || count == 0) return false;
        const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
        context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
        if (context == EGL_NO_CONTEXT) return false;
        if (eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context)) return true;
        // Some drivers want a surface, though nothing is ever drawn into it.
        const EGLint tiny[] = {EGL_WIDTH, 1, EGL_HEIGHT, 1, EGL_NONE};
        unused = eglCreatePbufferSurface(display, config, tiny);
        // If no surface could be made, `unused` is EGL_NO_SURFACE and this fails like the attempt
        // above.
        return eglMakeCurrent(display, unused, unused, context);
    }
    // Works after a start that got only halfway, because each field holds its "none" value until
    // it is filled.
    void EndContext() {
        if (display == EGL_NO_DISPLAY) return;
        // A context that is still current would only be marked for deletion, so it is released
        // first.
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        if (unused != EGL_NO_SURFACE) eglDestroySurface(display, unused);
        if (context != EGL_NO_CONTEXT) eglDestroyContext(display, context);
        eglTerminate(display);
        eglReleaseThread();
    }

    EGLDisplay display = EGL_NO_DISPLAY;
    EGLContext context = EGL_NO_CONTEXT;
    EGLSurface unused = EGL_NO_SURFACE;
    glm::ivec2 size{0};
    GlHandle framebuffer, colour, depth;
    GLsync previous = nullptr;
};

} // namespace

std::unique_ptr<Surface> OpenOffscreen(glm::ivec2 size) { return std::make_unique<OffscreenSurface>(size); }

} // namespace lumora
