#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/Drawable.h"
#include "streaming/codecs/VelaYUVCore.h"
#include "streaming/streams/ViewReceiver.h"
#include "streaming/streams/ViewSender.h"
#include "streaming/transport/ChunkReader.h"

namespace lumora {

/// How a camera saw the points of one picture.
struct PointCloudCamera {
    static constexpr size_t size = 24;

    float nearPlane = 0, farPlane = 0, fieldOfView = 60, aspect = 1, orthographic = 0, orthographicSize = 1;
    std::string Write() const;
    static PointCloudCamera Read(std::string_view bytes);
};

/// Streams a camera's view as a cloud of points. It draws the view a second time, in a small size.
class VelaPCStreamEncoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, targetWidth, 256, "pixels, of which half are points beside each other");
    SETTING(int, targetHeight, 256, "pixels; of more than a million points nothing is shown");
    SETTING(ViewSettings, stream, Fine(), "how the picture is encoded");

    /// The camera to stream; none: the world's main camera.
    Ref<Camera> targetCamera;
    /// Multiples of 32, up to 8192.
    glm::ivec2 StreamSize() const;

    /// Gets the chunks. Without a listener, they are sent over the stream link.
    Event<const std::string&> onDataByteReadyEvent;

    void Start() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    static ViewSettings Fine();
    void Capture(const Camera& seer);
    void Send(const ViewSender::Frame& frame);

    bool overLink = false;
    /// A camera with the same place and settings as the streamed one.
    Ref<Camera> eye;
    struct Target;
    std::shared_ptr<Target> target;
    ViewSender sender{ChunkLayout::PointCloud(), [this](const ViewSender::Frame& frame) { Send(frame); }};
};

/// Shows such a cloud in front of its object.
class VelaPCStreamDecoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(Colour, mainColor, Colour(1), "tints the points");
    SETTING(float, pointSize, 0.04f, "metres");
    SETTING(bool, applyDistance, true, "far points are larger: so large at five metres");

    /// Takes every datagram that arrives, and keeps those of its own stream.
    void ProcessPointCloudData(std::string_view datagram);
    /// The camera of the present picture.
    const PointCloudCamera& SeenBy() const { return seenBy; }

    void Start() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void Show(const VelaFrameData& picture, const std::string& camera);
    void BuildPoints(glm::ivec2 count);

    ChunkReader chunks{ChunkLayout::PointCloud()};
    ViewReceiver receiver{[this](auto& picture, auto& camera) { Show(picture, camera); }};
    VelaYUVDecoder colours;
    PointCloudCamera seenBy;
    /// Whether the pictures come over the link, and end with it.
    bool overLink = false;
    glm::ivec2 points{0};
    Ref<MeshRenderer> cloud;
};

} // namespace lumora
