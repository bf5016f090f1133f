/*
 * Streams a camera's view as colour and depth packed into one picture, and rebuilds it elsewhere
 * as a cloud of points. The encoder copies the watched camera to an eye of its own, renders that
 * into a Target, packs the result and sends it with the camera's values in front. The decoder
 * splits those values from the picture data and lets them travel with the frame through the
 * receiver, so that Show gets the matching pair. Show then sets up a mesh with one small quad for
 * each point, which the material's shader places.
 */
#include "streaming/streams/PointCloudStream.h"

#include "engine/base/ByteReader.h"
#include "engine/graphics/Shader.h"
#include "streaming/transport/OverLink.h"

#include <GLES3/gl3.h>

namespace lumora {

// Six floats of four bytes each, 24 in all. Read takes them in the same order, so a change to one
// list needs the same change in the other.
std::string PointCloudCamera::Write() const {
    ByteWriter bytes;
    for (float value : {nearPlane, farPlane, fieldOfView, aspect, orthographic, orthographicSize}) bytes.F32(value);
    return bytes.Take();
}

PointCloudCamera PointCloudCamera::Read(std::string_view bytes) {
    ByteReader reader(bytes);
    PointCloudCamera camera;
    for (float* value : {&camera.nearPlane, &camera.farPlane, &camera.fieldOfView, &camera.aspect, &camera.orthographic,
                         &camera.orthographicSize})
        *value = reader.F32();
    return camera;
}

/// A picture with a depth that shaders can read, and another one for both packed together.
struct VelaPCStreamEncoder::Target {
    // The packed picture has the full width and the view only half: a size of 1024 by 512 gives a
    // view of 512 by 512, and thus one point for each of its pixels.
    explicit Target(glm::ivec2 size)
        : seen(std::make_shared<RenderTarget>(size.x / 2, size.y, false)), depth(GlHandle::Kind::Texture),
          packed(size.x, size.y, false) {
        // Without a framebuffer there is nothing to attach a depth to. Capture tests the same
        // handle and makes a new Target next time.
        if (!seen->Handle()) return;
        glActiveTexture(GL_TEXTURE15);
        glBindTexture(GL_TEXTURE_2D, depth.Name());
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, size.x / 2, size.y);
        // OpenGL ES cannot sample a depth texture of this format with linear filtering unless
        // comparison is on, and the default minifying filter would need mipmaps.
        for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
            glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
        glBindFramebuffer(GL_FRAMEBUFFER, seen->Handle());
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth.Name(), 0);
    }

    /// When nothing solid is drawn, the renderer does not clear the depth.
    void ClearDepth() const {
        glBindFramebuffer(GL_FRAMEBUFFER, seen->Handle());
        // glClear obeys both the scissor rectangle and the depth mask, so a state left by earlier
        // drawing could keep old depths.
        glDisable(GL_SCISSOR_TEST);
        glDepthMask(true);
        glClear(GL_DEPTH_BUFFER_BIT);
    }

    // Draws a quad into the packed picture, with the view and its depth as textures. The planes go
    // along as a uniform for the shader.
    void Pack(const Camera& eye) {
        if (!shader->Use()) return;
        glBindFramebuffer(GL_FRAMEBUFFER, packed.Handle());
        glViewport(0, 0, packed.Size().x, packed.Size().y);
        // States left on by the eye's rendering could discard or mix the packed pixels.
        for (GLenum off : {GL_SCISSOR_TEST, GL_DEPTH_TEST, GL_BLEND}) glDisable(off);
        for (const Shader::Input& input : shader->Inputs()) {
            if (input.name == "_Planes") glUniform4f(input.location, eye.nearPlane, eye.farPlane, 0, 0);
            // Inputs with a negative unit are not textures and have nothing to bind.
            if (input.unit < 0) continue;
            glActiveTexture(GL_TEXTURE0 + GLenum(input.unit));
            glBindTexture(GL_TEXTURE_2D, input.name == "_Depth" ? depth.Name() : seen->Picture()->Handle());
        }
        shader->SetModel(glm::scale(glm::mat4(1), glm::vec3(2)), glm::mat4(1));
        Mesh::Quad()->Draw(0, 6);
    }

    std::shared_ptr<RenderTarget> seen;
    GlHandle depth;
    RenderTarget packed;
    std::shared_ptr<Shader> shader = Shader::Get("point-cloud-pack");
};

ViewSettings VelaPCStreamEncoder::Fine() {
    ViewSettings settings;
    settings.quality = 80;
    return settings;
}

glm::ivec2 VelaPCStreamEncoder::StreamSize() const {
    // The division drops the remainder, so sides are multiples of 32: 1000 becomes 992, and 10 is
    // first raised to 32. The width is therefore even and can be halved exactly.
    return glm::clamp(glm::ivec2(targetWidth, targetHeight), 32, 8192) / 32 * 32;
}

void VelaPCStreamEncoder::Start() { overLink = SendOverLink(onDataByteReadyEvent, *this); }

void VelaPCStreamEncoder::LateUpdate() {
    if (!IsWanted(overLink)) return sender.Stop();
    sender.Update();
    const Camera* seer = targetCamera ? targetCamera.Get() : Camera::Main();
    if (seer && sender.IsDue(stream.streamFPS)) Capture(*seer);
}

void VelaPCStreamEncoder::Capture(const Camera& seer) {
    if (!eye) {
        eye = Object::Create("Eye", GetObject()).Add<Camera>();
        // Disabled, so that it is drawn only by the explicit Render call below.
        eye->SetEnabled(false);
    }
    // A new size needs new textures, because their storage is fixed once allocated.
    if (!target || !target->seen->Handle() || target->packed.Size() != StreamSize())
        target = std::make_shared<Target>(StreamSize());
    eye->GetObject().SetPosition(seer.GetObject().Position());
    eye->GetObject().SetRotation(seer.GetObject().Rotation());
    eye->nearPlane = seer.nearPlane;
    eye->farPlane = seer.farPlane;
    eye->mask = seer.mask;
    eye->clearColour = seer.clearColour;
    eye->fieldOfView = seer.fieldOfView;
    eye->aspect = seer.Aspect();
    eye->target = target->seen;

    // The order matters: old depths must go before the eye draws, and Pack reads what the eye has
    // drawn.
    target->ClearDepth();
    eye->Render();
    target->Pack(*eye);
    sender.Send({.texture = target->packed.Picture(),
                 .size = StreamSize(),
                 .crop = {},
                 .head = PointCloudCamera{eye->nearPlane, eye->farPlane, eye->fieldOfView, eye->aspect}.Write()},
                stream);
}

void VelaPCStreamEncoder::Send(const ViewSender::Frame& frame) {
    for (const std::string& chunk : frame.chunks) onDataByteReadyEvent(chunk);
}

void VelaPCStreamEncoder::OnDisable() { sender.Stop(); }

void VelaPCStreamDecoder::Start() {
    // The picture contains distances, too: dithering, which hides steps in colours, would scatter the points.
    colours.dither = 0;
    HearOverLink(*this, [this](const std::string& datagram) {
        // Set only for datagrams from the link. A cloud fed directly through ProcessPointCloudData
        // is therefore not hidden in LateUpdate when there is no link.
        overLink = true;
        ProcessPointCloudData(datagram);
    });
}

void VelaPCStreamDecoder::ProcessPointCloudData(std::string_view datagram) {
    if (!ActiveAndEnabled()) return;
    std::optional<ChunkReader::Frame> frame = chunks.Read(datagram);
    // A frame no longer than the camera's values holds no picture, and cutting it below needs at
    // least that many bytes.
    if (!frame || frame->data.size() <= PointCloudCamera::size) return;
    std::string camera = frame->data.substr(0, PointCloudCamera::size);
    receiver.Take({frame->data.substr(PointCloudCamera::size), VelaMediaFrameFormat(frame->fields[1]),
                   frame->fields[0] == 1, std::move(camera), frame->id});
}

void VelaPCStreamDecoder::Show(const VelaFrameData& picture, const std::string& camera) {
    PointCloudCamera seer = PointCloudCamera::Read(camera);
    TexturePtr texture = colours.Decode(picture);
    constexpr int mostPoints = 1 << 20;
    // The planes come from the stream. A NaN fails these comparisons too, so such a frame is
    // dropped and the cloud stays as it was.
    bool sound = seer.nearPlane > 0 && seer.farPlane > seer.nearPlane;
    // Half the width counts, as the other half is not points of its own: 2048 by 1024 gives
    // 1048576 points, just within the limit.
    if (!texture || !sound || texture->Width() / 2 * texture->Height() > mostPoints) return;
    seenBy = seer;
    BuildPoints({texture->Width() / 2, texture->Height()});
    cloud->SetEnabled(true);
    Material& material = *cloud->material;
    material.Set("_Texture", texture);
    material.Set("_NearClipPlane", seer.nearPlane);
    material.Set("_FarClipPlane", seer.farPlane);
    material.Set("_VerticalFOV", seer.fieldOfView);
    material.Set("_Aspect", seer.aspect);
    material.Set("_OrthographicProjection", seer.orthographic);
    material.Set("_OrthographicSize", seer.orthographicSize);
}

/// Four corners for each point, which the shader moves to its place.
void VelaPCStreamDecoder::BuildPoints(glm::ivec2 count) {
    if (!cloud) {
        cloud = GetObject().GetOrAdd<MeshRenderer>();
        cloud->material = std::make_shared<Material>("point-cloud");
    }
    // The mesh depends only on the count, so pictures of the same size merely exchange the
    // texture.
    if (std::exchange(points, count) == count) return;
    Mesh::Data data;
    // Four corners of five floats each: three for the place and two for the corner's offset.
    data.vertices.reserve(size_t(count.x) * count.y * 20);
    for (int y = 0; y < count.y; y++)
        for (int x = 0; x < count.x; x++) {
            // The middle of the pixel, from 0 to 1: with four columns, the first is at 0.125.
            glm::vec2 place = (glm::vec2(x, y) + 0.5f) / glm::vec2(count);
            // Five floats make a vertex, so after one point's 20 floats the next point starts at
            // vertex 4.
            auto first = uint32_t(data.vertices.size() / 5);
            for (glm::vec2 corner : {glm::vec2(-0.5f, -0.5f), {-0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, -0.5f}})
                data.vertices.insert(data.vertices.end(), {place.x, place.y, 0, corner.x, corner.y});
            for (uint32_t corner : {0, 1, 2, 0, 2, 3}) data.indices.push_back(first + corner);
        }
    // Two empty corners at the greatest distance of points keep the mesh from being treated as out of view.
    float far = 10000;
    // No index refers to these two, so they widen the bounds without being drawn.
    data.vertices.insert(data.vertices.end(), {-far, -far, -far, 0, 0, far, far, far, 0, 0});
    cloud->mesh = std::make_shared<Mesh>(std::move(data));
}

void VelaPCStreamDecoder::LateUpdate() {
    receiver.Update();
    // There is no cloud until Show has accepted a first picture.
    if (!cloud) return;
    if (overLink && !IsLinked()) cloud->SetEnabled(false); // the last picture goes with the link
    // Set each frame, so changes to these settings show without a new picture.
    cloud->material->Set("_Colour", mainColor);
    cloud->material->Set("_PointSize", pointSize);
    cloud->material->Set("_ApplyDistance", applyDistance ? 1 : 0);
}

void VelaPCStreamDecoder::OnDisable() {
    receiver.Stop();
    chunks.Reset();
}

} // namespace lumora
