#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace lumora {

/// Gives what is said at this device: 48,000 samples a second, one channel. It is open only while somebody listens.
class Microphone {
public:
    virtual ~Microphone() = default;
    /// False where there is none, or where the user does not allow it.
    virtual bool Open() = 0;
    virtual void Close() = 0;
    /// What has come since the last call. Never waits.
    virtual std::vector<float> Read() = 0;
};

/// The one that the system uses, unless a name chooses another one that is there.
class SystemMicrophone : public Microphone {
public:
    explicit SystemMicrophone(std::string name = {}) : name(std::move(name)) {}
    ~SystemMicrophone() override { Close(); }
    static int Count();
    bool Open() override;
    void Close() override;
    std::vector<float> Read() override;

private:
    std::string name;
    uint32_t device = 0;
};

} // namespace lumora
