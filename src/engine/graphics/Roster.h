#pragma once

#include <algorithm>
#include <vector>

namespace lumora {

/// The components of one kind that take part now, in the order in which they joined. Components may join and leave
/// while the list is walked. Those that were destroyed in this frame stay in the list until its end, but are passed
/// over.
template <class T> class Roster {
public:
    void Join(T& member) { members.push_back(&member); }
    void Leave(T& member) {
        auto place = std::find(members.rbegin(), members.rend(), &member);
        if (place != members.rend()) *place = nullptr;
        gaps = true;
    }
    template <class F> void ForEach(F call) {
        if (!walking && std::exchange(gaps, false)) std::erase(members, nullptr);
        struct Walk {
            int& depth;
            explicit Walk(int& depth) : depth(depth) { depth++; }
            ~Walk() { depth--; }
        } walk(walking);
        for (size_t i = 0, count = members.size(); i < count; i++)
            if (T* member = members[i]; member && !member->IsDestroyed()) call(*member);
    }

private:
    std::vector<T*> members;
    bool gaps = false;
    int walking = 0;
};

} // namespace lumora
