#pragma once

#include "engine/graphics/Image.h"
#include "support/Archives.h"
#include "support/WebServer.h"

#include <fmt/format.h>

#include <ostream>
#include <string>
#include <string_view>

namespace lumora {

/// How a visitor comes to one and the same tour, "hall". Beside it lies another one, "yard", and each leads to the
/// other, as authors write it: with backslashes, escapes and accents.
struct TourWay {
    const char* name;
    enum Place { Disk, Package, Server } place;
    /// Behind the folder in which the tours lie.
    const char* address = "hall/pano.xml";
    friend std::ostream& operator<<(std::ostream& out, const TourWay& way) { return out << way.name; }

    /// Puts a tour, or its new version, where the visitor gets it: into the user's folder, or the one that is served.
    void Put(const Path& content, const Path& served, const std::string& tour, std::string_view title) const {
        auto files = FilesOf(tour == "hall", title);
        for (auto& file : files) {
            file.name.insert(0, tour + "/");
            if (place != Package) WriteFile((place == Disk ? content / "Tours" : served) / file.name, file.content);
        }
        if (place == Package) WriteFile(content / "Packages" / (tour + ".zip"), ZipOf(files));
    }
    std::string Address(const Path& content, const WebServer& server) const {
        return (place == Server ? server.Address() : "file://" + (content / "Tours/").string()) + address;
    }

private:
    /// Two places. The first has a picture and the way to the other tour. In the hall, each has a question.
    static std::vector<ArchivedFile> FilesOf(bool isHall, std::string_view title) {
        std::string faces, xml = fmt::format("<tour title='{}'>", title), picture = EncodePng(GreyFace());
        std::string marks = fmt::format(R"(<hotspot id='link' skinid='ht_url' pan='60' url='..\{}/pano.xml'/>)"
                                        R"(<hotspot id='photo' skinid='ht_image' pan='20' url='media\größe%201.png'/>)",
                                        isHall ? "yard" : "hall");
        for (int face = 0; face < 6; face++) faces += fmt::format(" tile{}url='tiles/face.png'", face);
        for (auto* node : {"a", "b"}) {
            if (isHall)
                marks += R"(<hotspot id='question' pan='-20'><custompropertyvalue variablename='lumo_question' value=')"
                         R"({"MultipleChoice": {"question": "?", "points": 1, "answers": {"a": "Four", "b": "Six"}, )"
                         R"("answer": "a", "replies": {"true": "Yes"}, "actions": {"true": "showResult();"}}}'/>)"
                         "</hotspot>";
            xml += fmt::format("<panorama id='{}'><input tilesize='8'{}/><hotspots>{}</hotspots></panorama>", node,
                               faces, std::exchange(marks, ""));
        }
        return {{"pano.xml", xml + "</tour>"}, {"tiles/face.png", picture}, {"media/größe 1.png", picture}};
    }
    static Image GreyFace() {
        Image face(8, 8);
        std::ranges::fill(face.pixels, 255);
        return face;
    }
};

inline const TourWay everyTourWay[]{{"Disk", TourWay::Disk},
                                    {"Folder", TourWay::Disk, "hall/"},
                                    {"Package", TourWay::Package},
                                    {"Server", TourWay::Server},
                                    {"ServersFolder", TourWay::Server, "hall/"}};

} // namespace lumora
