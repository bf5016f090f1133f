#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <net/route.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <fstream>
#include <string>

namespace lumora {

/// A network for this test and the programs that it starts: they can use their usual ports, and its only device can be
/// switched off. Where `own` is false, this machine lets nobody have one.
class OwnNetwork {
public:
    OwnNetwork() : own(unshare(CLONE_NEWNET) == 0 || AsRootOfItsOwn()) { Switch(true); }
    const bool own;
    void Switch(bool on) const {
        Change("lo", SIOCGIFFLAGS, SIOCSIFFLAGS, [on](ifreq& device) {
            device.ifr_flags = short(on ? device.ifr_flags | IFF_UP : device.ifr_flags & ~IFF_UP);
        });
    }
    /// From now on this machine is also reached by this address, wherever in the world it is, and has a way there.
    void Add(const std::string& address) {
        SetAddress(fmt::format("lo:{}", ++added), address);
        char name[] = "lo";
        sockaddr anywhere{.sa_family = AF_INET};
        rtentry way{.rt_dst = anywhere, .rt_genmask = anywhere, .rt_flags = RTF_UP, .rt_dev = name};
        int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
        EXPECT_TRUE(ioctl(socket, SIOCADDRT, &way) == 0 || errno == EEXIST);
        close(socket);
    }
    /// Gives this machine an address on a device of its own, in a network of eight, as a home has it on the internet.
    void AddOwn(const std::string& address) {
        int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
        EXPECT_TRUE(ioctl(socket, SIOCBRADDBR, "home") == 0 || errno == EEXIST);
        close(socket);
        SetAddress("home", address);
        Change("home", 0, SIOCSIFNETMASK, [](ifreq& device) {
            sockaddr_in mask{.sin_family = AF_INET, .sin_addr = {htonl(0xFFFFFFF8)}};
            std::memcpy(&device.ifr_netmask, &mask, sizeof mask);
        });
        Change("home", SIOCGIFFLAGS, SIOCSIFFLAGS, [](ifreq& device) { device.ifr_flags |= IFF_UP; });
    }

private:
    void SetAddress(const std::string& device, const std::string& address) const {
        Change(device, 0, SIOCSIFADDR, [&](ifreq& request) {
            sockaddr_in place{.sin_family = AF_INET};
            inet_pton(AF_INET, address.c_str(), &place.sin_addr);
            std::memcpy(&request.ifr_addr, &place, sizeof place);
        });
    }
    template <class Edit> void Change(const std::string& name, unsigned long get, unsigned long set, Edit edit) const {
        if (!own) return;
        int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
        ifreq device{};
        name.copy(device.ifr_name, IFNAMSIZ - 1);
        if (get) ioctl(socket, get, &device);
        edit(device);
        EXPECT_EQ(ioctl(socket, set, &device), 0) << name;
        close(socket);
    }
    /// Users who may not create networks can do it in their own user namespace.
    static bool AsRootOfItsOwn() {
        auto user = getuid(), group = getgid();
        if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
        auto write = [](const char* file, const std::string& text) { std::ofstream(file) << text; };
        write("/proc/self/setgroups", "deny");
        write("/proc/self/uid_map", fmt::format("0 {} 1", user));
        write("/proc/self/gid_map", fmt::format("0 {} 1", group));
        return getuid() == 0;
    }
    int added = 0;
};

} // namespace lumora
