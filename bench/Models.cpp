#include "BenchPlayer.h"
#include "media/models/ModelLoader.h"
#include "state/tour/TourState.h"

#include <set>

using namespace lumora;

namespace {

/// The whole program imports a wavy sheet of 500,000 triangles with a picture, for ten hotspots.
class ModelShow {
public:
    double longestFrame = 0, meshes = 0;

    static const ModelShow& Get() {
        static ModelShow show;
        return show;
    }

private:
    ModelShow() {
        WriteSheet();
        WritePaint();
        {
            BenchPlayer player;
            TourState::SetTour(Address::OfTour("file://" + (folder / "pano.xml").string()));
            // The median counts, because other work on the machine can disturb single rounds.
            std::vector<double> longest;
            for (int round = 0; round < 3; round++) {
                std::filesystem::remove_all(Folders::Data() / "GPUTextureCache");
                auto frames = Import();
                longest.push_back(std::ranges::max(frames) / Median(frames));
            }
            longestFrame = Median(longest);
            CountMeshes();
        }
        std::filesystem::remove_all(folder);
    }

    void WriteSheet() const {
        constexpr int side = 500;
        std::string text = "mtllib paint.mtl\nusemtl paint\n";
        for (int i = 0; i < (side + 1) * (side + 1); i++) {
            glm::vec2 at = glm::vec2(i % (side + 1), i / (side + 1)) / float(side);
            text +=
                fmt::format("v {0} {1} {2}\nvt {0} {1}\n", at.x, at.y, std::sin(at.x * 40) * std::sin(at.y * 40) / 50);
        }
        for (int i = 0; i < side * side; i++) {
            int corner = 1 + i + i / side, above = corner + side + 1;
            text += fmt::format("f {0}/{0} {1}/{1} {2}/{2}\nf {1}/{1} {3}/{3} {2}/{2}\n", corner, corner + 1, above,
                                above + 1);
        }
        WriteFile(folder / "sheet.obj", text);
    }
    void WritePaint() const {
        Image paint(1024, 1024);
        for (size_t i = 0; i < paint.pixels.size(); i++) paint.pixels[i] = i % 4 == 3 ? 255 : uint8_t(i * i >> 9);
        WriteFile(folder / "paint.png", EncodePng(paint));
        WriteFile(folder / "paint.mtl", "newmtl paint\nmap_Kd paint.png\n");
    }

    /// The models are behind the viewer, so that only the import is measured and not the drawing.
    std::vector<double> Import() const {
        ModelLoader& loader = ModelLoader::The();
        loader.ResetModels();
        World::Get().Step();
        for (int i = 0; i < 10; i++) {
            Record hotspot;
            hotspot.Set("pan", std::to_string(135 + 10 * i));
            hotspot.Set("description", R"({"modeloptions":{"distance":12}})");
            loader.LoadModel("sheet.obj", hotspot);
        }
        auto frames = FramesUntil([after = 0]() mutable { return !ModelLoader::IsLoading() && ++after > 3; }, 300);
        if (!ModelLoader::Controllers().back()->modelParent) throw std::runtime_error("the model is not shown");
        return frames;
    }
    void CountMeshes() {
        std::set<Mesh*> all;
        for (auto* part : ModelLoader::The().GetObject().GetAllBelow<MeshRenderer>()) all.insert(part->mesh.get());
        meshes = double(all.size()) /
                 double(ModelLoader::Controllers().front()->GetObject().GetAllBelow<MeshRenderer>().size());
    }

    Path folder = std::filesystem::temp_directory_path() / fmt::format("lumora-models-{}", getpid());
};

/// The longest frame from the first request until all ten models are shown, compared with the median frame.
void ModelLongestFrame(benchmark::State& state) { Judge<ModelShow>(state, 5, &ModelShow::longestFrame); }
BENCHMARK(ModelLongestFrame)->Iterations(1);

/// The number of meshes of ten copies, compared with one.
void ModelCopies(benchmark::State& state) { Judge<ModelShow>(state, 1, &ModelShow::meshes); }
BENCHMARK(ModelCopies)->Iterations(1);

} // namespace
