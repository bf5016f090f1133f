/*
 * Tests the way from an area of a tour to a moving train. An area is offered to the claims in
 * NodeObjects, the claim that takes it lays a closed track, and locomotive and car then follow
 * that track as the device steps. Two tests leave the tour out and drive the circuit and the
 * follower directly on a square of known size. App state, placed objects and claims are shared by
 * the whole program, so the fixture puts them back after each test.
 */
#include "editions/extras/TrafficManager.h"
#include "engine/scene/World.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/NodeObjects.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

struct TrainTest : testing::Test {
    TrainTest() { StateManager::appState = AppState::Tour; }
    // The body runs before the device member is destroyed, so the world still exists while placed
    // objects are removed.
    ~TrainTest() override {
        StateManager::Reset();
        NodeObjects::DestroyPlaced();
        NodeObjects::claims.clear();
    }
    // With the kind "vertex" the corners are pairs with the height angle first, as in
    // -10|0|-10|90. With "polystring" the order is turned round, as in 0|-10|90|-10.
    static Record Area(const char* id, const char* corners, const char* kind = "vertex") {
        Record area;
        area.Set("type", "Poly");
        area.Set("id", id);
        area.Set("polytype", kind);
        area.Set("vertices", corners);
        return area;
    }
    // ASSERT_TRUE leaves only this helper, not the test that called it. If no claim takes the
    // area, the test goes on without a track.
    void Open(const Record& area) {
        auto* claim = NodeObjects::ClaimOn(area);
        ASSERT_TRUE(claim);
        (*claim)(area);
    }
    FreshDevice device;
    static Object* Part(const char* path) { return World::Get().FindByPath(path); }
};

TEST_F(TrainTest, ATrackGoesRoundAndRound) {
    Object& square = Object::Create("Square");
    for (glm::vec3 corner : {glm::vec3(0), {10, 0, 0}, {10, 0, 10}, {0, 0, 10}})
        Object::Create("Corner", square).SetLocalPosition(corner);
    auto& track = square.Add<WaypointCircuit>();
    track.ResetCircuit();
    EXPECT_EQ(track.Length(), 40);
    // The way round is 40 long and distances wrap in both directions: 45 - 40 and -35 + 40 both
    // give 5, the middle of the first side.
    for (float distance : {5.f, 45.f, -35.f}) EXPECT_EQ(track.GetRoutePosition(distance), glm::vec3(5, 0, 0));
    for (float distance : {0.f, 40.f}) EXPECT_EQ(track.GetRoutePosition(distance), glm::vec3(0));
    // At 10 the second corner is reached, and the direction is already that of the next side, from
    // (10, 0, 0) to (10, 0, 10).
    EXPECT_LT(glm::distance(track.GetRoutePoint(10).direction, glm::vec3(0, 0, 1)), 1e-3f);
}

TEST_F(TrainTest, TheTrainDrivesAlongAnAreaOfTheTourAndGoesWithTheNode) {
    auto& manager = Object::Create("Railway").Add<TrafficManager>();
    device.Step();
    // The manager claims areas by their id, so a pond with a usable outline is left to others.
    EXPECT_FALSE(NodeObjects::ClaimOn(Area("Pond", "-10|0|-10|90|-10|180|")));
    Open(Area("TrainTrack", "-10|0|-10|90|-10|180|-10|270|"));
    Object *locomotive = Part("Railway/Train/Locomotive"), *car = Part("Railway/Train/Car");
    ASSERT_TRUE(locomotive && car);
    EXPECT_TRUE(locomotive->ActiveInScene());
    // The track is a square: its corners are 9.5 metres away and the middles of its sides 6.7.
    float nearest = 100, farthest = 0;
    // Once a second the distance from the centre is taken, long enough to pass both a side's
    // middle and a corner. The farthest value may stay below 9.5, since the train cuts its corners
    // a little.
    for (int second = 0; second < 50; second++) {
        device.Run(1);
        float away = glm::length(glm::vec2(locomotive->Position().x, locomotive->Position().z));
        nearest = std::min(nearest, away);
        farthest = std::max(farthest, away);
        EXPECT_NEAR(glm::distance(locomotive->Position(), car->Position()), 1.15f, 0.15f);
        // The offset points from the car to the locomotive, so a positive product means that the
        // car is behind and not pushed ahead.
        EXPECT_GT(glm::dot(locomotive->Forward(), locomotive->Position() - car->Position()), 0.5f);
    }
    EXPECT_NEAR(nearest, 6.7f, 0.2f);
    EXPECT_GT(farthest, 8.5f);
    EXPECT_FLOAT_EQ(locomotive->Position().y, manager.baseHeight);

    NodeObjects::DestroyPlaced();
    device.Step();
    // The train is switched off rather than destroyed, which is why the old pointer can still be
    // asked.
    EXPECT_FALSE(locomotive->ActiveInScene());
}

TEST_F(TrainTest, HoweverFastItIsItStaysOnItsTrack) {
    Object& square = Object::Create("Square");
    for (glm::vec3 corner : {glm::vec3(-5, 0, -5), {5, 0, -5}, {5, 0, 5}, {-5, 0, 5}})
        Object::Create("Corner", square).SetLocalPosition(corner);
    auto& track = square.Add<WaypointCircuit>();
    for (float speed : {0.5f, 60.f, 1e30f})
        for (bool varying : {false, true}) {
            TrainDriving driving;
            driving.routeSpeed = driving.initialSpeed = speed;
            driving.varyingSpeed = varying;
            auto& train = Object::Create("Train").Add<BetterWaypointFollower>(driving);
            ASSERT_TRUE(train.StartFollowing(track, 5));
            for (int frame = 0; frame < 300; frame++) {
                device.Step();
                // On a square from -5 to 5 around the origin, the larger of |x| and |z| is 5 at
                // every point of the outline. One comparison therefore covers all four sides, and
                // the huge speed must not throw the train off or make its position invalid.
                glm::vec3 place = glm::abs(train.GetObject().Position());
                ASSERT_NEAR(std::max(place.x, place.z), 5, 0.6f) << speed;
            }
            // Along the first side x grows from -5 to 5, so a train that stood still at the start
            // would fail here.
            if (speed < 1) EXPECT_GT(train.GetObject().Position().x, 2) << "it moves";
            train.GetObject().Destroy();
        }
}

TEST_F(TrainTest, AnAreaWithoutAWayMakesNoTrack) {
    Object::Create("Railway").Add<TrafficManager>();
    // In turn: no corner, one corner, the same corner twice, and an unknown kind. Open still
    // expects a claim for each, so the id counts in lower case too, and it is the track that is
    // refused.
    for (auto [corners, kind] :
         {std::pair("", "vertex"), {"-10|20|", "vertex"}, {"-10|20|-10|20|", "vertex"}, {"1|2|3|4|", "star"}}) {
        Open(Area("traintrack", corners, kind));
        device.Run(0.1);
        EXPECT_FALSE(Part("Railway/Train")) << "it is shown";
    }
    EXPECT_TRUE(device.Logged("[TrafficManager]"));
}

TEST_F(TrainTest, ReversedItGoesTheOtherWayRound) {
    Object::Create("Railway").Add<TrafficManager>();
    float turns[2];
    for (bool reverse : {false, true}) {
        Open(Area(reverse ? "TrainTrack_Reverse" : "TrainTrack", "0|-10|90|-10|180|-10|270|-10", "polystring"));
        device.Run(1);
        Object& locomotive = *Part("Railway/Train/Locomotive");
        // The sign of the vertical part tells which way the train circles the origin. Its size is
        // the distance of the line of travel, about 6.7 on a side, so opposite ways give a product
        // near -45 and the limit of -1 leaves ample room.
        turns[reverse] = glm::cross(locomotive.Position(), locomotive.Forward()).y;
    }
    EXPECT_LT(turns[0] * turns[1], -1);
}

} // namespace
} // namespace lumora
