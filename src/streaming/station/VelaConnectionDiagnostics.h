#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Graphic.h"
#include "streaming/transport/ChunkReader.h"

#include <deque>
#include <string>

namespace lumora {

class LivePicture;
class VelaConnectionManager;
class VelaEncoderSettings;
class VelaNetworkManager;

/// Measures the quality of the link to the watched headset: the amount of data, their age, and where they are held up.
/// It measures all the time, and shows the results in a panel that the guide opens.
class VelaConnectionDiagnostics : public Component {
public:
    enum class NetworkQuality { Unknown, Excellent, Good, Fair, Poor, VeryPoor };
    enum class PerformanceBottleneck { Unknown, NetworkLatency, NetworkPacketLoss, Decoding, Both };
    struct Parts {
        VelaNetworkManager& manager;
        VelaConnectionManager& connection;
        VelaEncoderSettings& agreement;
        LivePicture& live;
    };
    static VelaConnectionDiagnostics& Build(Rectangle& canvas, Parts parts);
    explicit VelaConnectionDiagnostics(Parts parts) : parts(parts) {}

    void ToggleStatusMenu();
    void HideStatusMenu();
    bool IsStatusMenuVisible() const;

    /// Counts something over a window of time, and returns the amount for a second.
    class Rate {
    public:
        explicit Rate(double window = 1) : window(window) {}
        void Count(double amount, double now);
        double PerSecond(double now);
        void Reset() { *this = Rate(window); }

    private:
        double window, start = -1, amount = 0, rate = 0;
    };
    /// `age` is the time in seconds since the last datagram; negative: none has come. `lost` is the share of the
    /// headset's frames that did not come whole.
    static NetworkQuality GradeOf(double age, double packetsPerSecond, double lost);
    /// The mean over the last seconds; halves are rounded to the even grade.
    static NetworkQuality MeanOf(const std::deque<std::pair<double, NetworkQuality>>& history);

    Event<NetworkQuality> onNetworkQualityChanged;
    Event<PerformanceBottleneck> onBottleneckChanged;

    void Awake() override;
    void Update() override;

private:
    void Measure(double now);
    void CountFrames(double now);
    PerformanceBottleneck FindBottleneck(double now);
    std::string DiagnosticText(double now);
    std::string StatusText() const;
    void Reset();

    Parts parts;
    Rate bytes, packets, decodedFrames{2}, displayedFrames, sentFrames{2}, wholeFrames{2};
    ChunkReader::Tally counted;
    double lost = 0;
    double latency = -1, lastUpdateTime = 0, lastDecoderTextureTime = 0;
    std::deque<std::pair<double, NetworkQuality>> qualityHistory;
    NetworkQuality currentNetworkQuality = NetworkQuality::Unknown;
    PerformanceBottleneck currentBottleneck = PerformanceBottleneck::Unknown;
    Ref<Object> statusMenu;
    Ref<Label> diagnosticText, statusText;
};

} // namespace lumora
