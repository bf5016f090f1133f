/*
 * Plays sounds from files, feeds and local web servers in a test world and measures what reaches
 * the left and right ear. The fixture puts a camera at the head and opens generated tones, and the
 * tests then start, move, mute or destroy the sources while the world's clock runs. Ears gives the
 * strength of a pitch for both sides, where 1 stands for a wave of height 0.5. Loading goes on
 * beside the frames, so tests step the world until a source is ready or has failed before they
 * judge it.
 */
#include "engine/sound/SoundSource.h"

#include "engine/graphics/Camera.h"
#include "engine/sound/MediaThread.h"
#include "engine/sound/SoundClip.h"
#include "support/Await.h"
#include "support/Ears.h"
#include "support/NetworkWithProxy.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace lumora {
namespace {

struct Sounds : testing::Test {
    Sounds() {
        head.tag = "MainCamera";
        head.Add<Camera>();
    }
    // Writes the bytes to a new file and steps the world until the source made for it is ready.
    // The number in the name keeps several sounds of one test apart. It uses EXPECT since ASSERT
    // can't leave a function that returns a value.
    SoundSource& Open(const std::string& bytes) {
        Path file = world.folder / fmt::format("{}.wav", files++);
        WriteFile(file, bytes);
        auto& source = Object::Create("Sound").Add<SoundSource>();
        source.Open(Address::OfProgram("file://" + file.string()));
        EXPECT_TRUE(world.StepUntil([&] { return source.IsReady(); }));
        return source;
    }
    // The order of these members matters: the ears take the world, and the head is created in it,
    // so the world must be built first and go last.
    TestWorld world;
    Ears ears{world};
    Object& head = Object::Create("Head");
    int files = 0;
};

TEST_F(Sounds, AreAsLoudAsTheyAreSetAndSilentWhileAnyReasonHolds) {
    SoundSource& sound = Open(Tones({440}, 1));
    EXPECT_FALSE(SoundMixer::Instance()) << "nothing has played yet";
    sound.SetLoop(true);
    sound.Play();
    EXPECT_NEAR(ears.Hear(440).x, 1, 0.01);
    sound.SetVolume(0.25f);
    EXPECT_NEAR(ears.Hear(440).y, 0.25, 0.01);
    sound.SetMuted(MuteReason::User, true);
    sound.SetMuted(MuteReason::Menu, true);
    // One reason is lifted while the other still holds, so the sound has to stay silent until the
    // User reason goes too.
    sound.SetMuted(MuteReason::Menu, false);
    EXPECT_EQ(ears.Loudness(440), 0);
    sound.SetMuted(MuteReason::User, false);
    EXPECT_NEAR(ears.Loudness(440), 0.25, 0.01);
    sound.GetObject().Destroy();
    EXPECT_EQ(ears.Loudness(440), 0);
}

TEST_F(Sounds, BeginPauseAndEndInMidWaveWithoutATick) {
    // This pitch ends at its highest point.
    SoundSource& sound = Open(Tones({401}, 0.25));
    // Returns the largest jump between neighbouring samples of one ear while the action and the
    // 0.4 seconds after it are played. Left and right alternate in what was heard, so the
    // neighbour lies two places back.
    auto largestStep = [&](auto act) {
        ears.heard.clear();
        act();
        world.Run(0.4);
        float largest = 0;
        for (size_t i = 2; i < ears.heard.size(); i++)
            largest = std::max(largest, std::abs(ears.heard[i] - ears.heard[i - 2]));
        return largest;
    };
    // The steepest step of the tone itself, which is its height times the angle it advances in a
    // sample. Breaking off at the crest would give a jump of about 0.5 instead, many times the
    // limit.
    constexpr float ofTheTone = 0.5f * 2 * std::numbers::pi_v<float> * 401 / SoundFeed::sampleRate;
    // Sounds with and without a place are both tried, as neither may click.
    for (bool placed : {false, true}) {
        sound.SetPlace(placed ? &sound.GetObject() : nullptr);
        EXPECT_LT(largestStep([&] { sound.Play(); }), 1.5f * ofTheTone) << "to its end" << placed;
        // The three stretches add up to 0.18 seconds, so even a sound that goes on from where it
        // was paused doesn't reach its end at 0.25.
        for (double second : {0.05, 0.06, 0.07}) {
            auto playAndPause = [&] {
                sound.Play();
                world.Run(second);
                sound.Pause();
            };
            EXPECT_LT(largestStep(playAndPause), 1.5f * ofTheTone) << second << placed;
        }
        // Stop takes the sound back to its beginning, so that the next round starts like the
        // first.
        sound.Stop();
    }
    sound.Play();
    world.Run(0.05);
    EXPECT_LT(largestStep([&] { sound.GetObject().Destroy(); }), 1.5f * ofTheTone);
}

TEST_F(Sounds, ComeFromTheirSideAsTheHeadTurns) {
    SoundSource& sound = Open(Tones({440}, 1));
    sound.GetObject().SetPosition({-1, 0, 0});
    // Without a place the sound would be the same in both ears, wherever its object stands.
    sound.SetPlace(&sound.GetObject());
    sound.SetLoop(true);
    sound.Play();
    glm::vec2 beside = ears.Hear(440);
    EXPECT_GT(beside.x, 0.5f + 2 * beside.y);
    // A quarter turn brings the sound into the middle, and the half turn below brings it to the
    // other ear.
    head.SetRotation(Euler(0, -90, 0));
    glm::vec2 ahead = ears.Hear(440);
    EXPECT_GT(ahead.x, 0.4);
    EXPECT_NEAR(ahead.x, ahead.y, 0.02);
    head.SetRotation(Euler(0, 180, 0));
    glm::vec2 turned = ears.Hear(440);
    EXPECT_GT(turned.y, 0.5f + 2 * turned.x);
}

TEST_F(Sounds, AllAroundStayInPlaceAsTheHeadTurns) {
    // Gives a field of four channels in the order of AmbiX, where the first has no direction and
    // the second points to the left. The same wave in both makes a sound from straight left.
    struct FromTheLeft : SoundFeed {
        Layout GetLayout() const override { return Layout::AmbiX; }
        size_t Read(std::span<float> samples) override {
            for (size_t i = 0; i < samples.size(); i += 4)
                samples[i] = samples[i + 1] = 0.5f * float(std::sin(2 * std::numbers::pi * 440 * frame++ / sampleRate));
            // The result counts frames and not samples, so a span of 400 gives 100.
            return samples.size() / 4;
        }
        long frame = 0;
    };
    auto& sound = Object::Create("Field").Add<SoundSource>();
    sound.SetFeed(std::make_shared<FromTheLeft>());
    sound.Play();
    glm::vec2 before = ears.Hear(440);
    head.SetRotation(Euler(0, 180, 0));
    glm::vec2 after = ears.Hear(440);
    // A field of four channels sets the sides less far apart than a sound with a place, hence the
    // milder limits than in the test before.
    EXPECT_GT(before.x, 0.2f + 1.3f * before.y);
    EXPECT_GT(after.y, 0.2f + 1.3f * after.x);
}

TEST_F(Sounds, PlaySoOftenAndTellTheirEndOnce) {
    SoundSource& sound = Open(Tones({440}, 0.5));
    int ends = 0;
    sound.onFinished.Add(sound, [&] { ends++; });
    sound.SetPlays(3);
    sound.Play();
    // Three plays of 0.5 seconds last 1.5, so this is within the third, and 0.3 seconds later all
    // must be over.
    world.Run(1.2);
    EXPECT_NEAR(ears.Loudness(440), 1, 0.01);
    world.Run(0.3);
    EXPECT_EQ(ears.Loudness(440), 0);
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(sound.IsPlaying());
}

TEST_F(Sounds, ThatAddUpAreTurnedDownInsteadOfCut) {
    std::vector<SoundSource*> sounds;
    for (int i = 0; i < 4; i++) sounds.push_back(&Open(Tones({440}, 1)));
    for (auto* sound : sounds) sound->Play();
    // Four waves of height 0.5 add up to 2, twice what can be put out. Turned down to 1 they have
    // the strength 2, while cutting off the crests would leave about 2.4.
    EXPECT_NEAR(ears.Loudness(440), 2, 0.05);
    EXPECT_LE(std::ranges::max(ears.heard), 1.0001f);
}

TEST_F(Sounds, ThatAreLongGoToWhereTheyAreSought) {
    SoundSource& sound = Open(Tones({300, 500, 700}, 4));
    EXPECT_NEAR(sound.Duration(), 12, 0.01);
    // Each pitch lasts 4 seconds, so 8.5 lies in the third one, which spans 8 to 12.
    sound.Seek(8.5);
    sound.Play();
    ASSERT_TRUE(ears.ComesToHear(700));
    EXPECT_NEAR(sound.CurrentTime(), 8.7, 0.3);
    sound.Stop();
    // Played again after Stop, the sound begins at its start and not at the place sought.
    sound.Play();
    EXPECT_NEAR(ears.Loudness(300), 1, 0.01);
}

TEST_F(Sounds, ThatAreLongRepeatWithoutLosingASample) {
    // The samples of one round: two channels for two pitches of 2.5 seconds each.
    constexpr size_t round = 2 * 5 * SoundFeed::sampleRate;
    Path file = world.folder / "long.wav";
    WriteFile(file, Tones({301, 503}, 2.5));
    auto [opened, giver] = Pending<Failure>::Create();
    SoundClip clip({Address::OfProgram("file://" + file.string())}, giver);
    ASSERT_FALSE(Await(opened));
    clip.SetPlays(2);
    std::vector<float> all, block(20000);
    ASSERT_TRUE(RunUntil([&] {
        // Read counts frames of two samples and may give fewer than the block holds, so only that
        // part is kept.
        size_t frames = clip.Read(block);
        all.insert(all.end(), block.begin(), block.begin() + 2 * frames);
        return clip.Finished();
    }));
    // Has to hold before the comparison, which would otherwise read past the end. One sample lost
    // or doubled at the seam would already change the size.
    ASSERT_EQ(all.size(), 2 * round);
    EXPECT_TRUE(std::equal(all.begin(), all.begin() + round, all.begin() + round));
}

TEST_F(Sounds, ThatCannotBePlayedSayWhyAndAStalledOneHoldsNobodyUp) {
    WebServer server;
    server.Serve("/words.mp3", {.body = "no sound at all"});
    server.Serve("/empty.wav", {.body = Tones({}, 1)});
    server.Hang("/stalls.mp3");
    auto& sound = Object::Create("Sound").Add<SoundSource>();
    Failure reason;
    sound.onError.Add(sound, [&](auto& why) { reason = why; });
    for (auto& address : {server.Address("/words.mp3"), server.Address("/empty.wav"), server.Address("/none.mp3"),
                          std::string("file:///none.mp3"), std::string()}) {
        // Cleared for each address, or the failure of the one before would end the wait at once.
        reason = {};
        sound.Open(Address::OfProgram(address));
        sound.Play();
        EXPECT_TRUE(world.StepUntil([&] { return bool(reason); })) << address;
        EXPECT_FALSE(sound.IsPlaying());
    }
    sound.Open(Address::OfProgram(server.Address("/stalls.mp3")));
    // The request must have reached the server, so that the source is destroyed in the middle of
    // its wait. Requests from the addresses above make sure that the list isn't empty.
    ASSERT_TRUE(world.StepUntil([&] { return server.Requests().back().target == "/stalls.mp3"; }));
    sound.GetObject().Destroy();
    world.Step();
    EXPECT_TRUE(MediaThread::WaitForAll(15));
}

TEST_F(Sounds, ThatRepeatWithoutEndOutlastTheirServersAbsence) {
    WebServer server;
    // Atomic, as the server may answer on another thread than the one that runs the test.
    std::atomic<bool> away = false;
    server.Handle(
        [&](auto&) { return away ? WebServer::Answer{.status = 503} : WebServer::Answer{.body = Tones({440}, 3)}; });
    auto& sound = Object::Create("Sound").Add<SoundSource>();
    Failure reason;
    sound.onError.Add(sound, [&](auto& why) { reason = why; });
    sound.Open(Address::OfProgram(server.Address("/sea.wav")));
    sound.SetLoop(true);
    sound.Play();
    ASSERT_TRUE(world.StepUntil([&] { return sound.IsReady(); }));
    away = true;
    // The sound falls silent once it needs the server for another round and gets a 503.
    EXPECT_TRUE(world.StepUntil([&] { return ears.Loudness(440) == 0; }));
    // One more request than now proves that it keeps trying, and the check at the end that it
    // reports no failure meanwhile.
    size_t asked = server.Requests().size();
    EXPECT_TRUE(world.StepUntil([&] { return server.Requests().size() > asked; }, 5000)); // it waits in real time
    away = false;
    EXPECT_TRUE(ears.ComesToHear(440));
    EXPECT_FALSE(reason) << reason.ForLog();
}

TEST_F(Sounds, ThatAreWebPagesAreOfAnUnknownKindAndNotDamaged) {
    auto& sound = Object::Create("Sound").Add<SoundSource>();
    Failure reason;
    sound.onError.Add(sound, [&](auto& why) { reason = why; });
    // One page is a few bytes long and the other far longer, so neither too little data nor plenty
    // of it may be taken for a damaged sound. The ending of the name must not decide either.
    for (size_t length : {20, 300000})
        for (auto* ending : {"mp3", "ogg", "wav", "m4a", "flac", "aac"}) {
            Path file = world.folder / fmt::format("{}.{}", length, ending);
            WriteFile(file, "<html>" + std::string(length, 'x'));
            reason = {};
            sound.Open(Address::OfProgram("file://" + file.string()));
            EXPECT_TRUE(world.StepUntil([&] { return bool(reason); }));
            EXPECT_EQ(reason.kind, Failure::Kind::UnknownKind) << file << reason.ForLog();
        }
}

TEST_F(Sounds, OfATourFromTheInternetComeThroughTheNetworksProxyAndNoneFromItsViewersHome) {
    WebServer proxy, home;
    for (auto* server : {&proxy, &home})
        server->Handle([](auto&) { return WebServer::Answer{.body = Tones({440}, 1)}; });
    // A request to a proxy names the whole address, hence the host in this path. The redirect
    // tries to reach the home server by way of an address that is itself allowed.
    proxy.Redirect("http://tours.invalid:80/home.wav", home.Address("/redirected.wav"));
    NetworkWithProxy network(proxy.Address(""), "127.0.0.1");
    // Names ending in "invalid" are reserved and never resolve, so the sound can be had through
    // the proxy alone.
    Address tour = Address::OfTour("http://tours.invalid/").AnsweredBy("tours.invalid");
    auto& sound = Object::Create("Sound").Add<SoundSource>();
    Failure reason;
    sound.onError.Add(sound, [&](auto& why) { reason = why; });
    sound.Open(tour.Named("sea.wav"));
    EXPECT_TRUE(world.StepUntil([&] { return sound.IsReady() || reason; }));
    EXPECT_FALSE(reason) << reason.ForLog();
    for (auto& address : {home.Address("/sea.wav"), std::string("home.wav")}) {
        reason = {};
        sound.Open(tour.Named(address));
        EXPECT_TRUE(world.StepUntil([&] { return sound.IsReady() || reason; }));
        EXPECT_TRUE(reason) << address;
    }
    // A failed sound isn't enough: the home server must not even have been asked.
    EXPECT_TRUE(home.Requests().empty());
}

TEST_F(Sounds, AreHeardAgainAfterTheSoundServerWasGone) {
    // In the place of a server, this driver has a file.
    Path server = world.folder / "server/sound";
    const std::map<std::string, std::string> variables{{"SDL_AUDIODRIVER", "disk"}, {"SDL_DISKAUDIOFILE", server}};
    for (auto& [name, value] : variables) setenv(name.c_str(), value.c_str(), true);
    SoundMixer::useSoundCard = true;
    SoundSource& sound = Open(Tones({440}, 1));
    sound.SetLoop(true);
    sound.Play();
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("Nothing can be heard"); }));
    EXPECT_NEAR(ears.Hear(440).x, 1, 0.01) << "the sound goes on unheard";

    std::filesystem::create_directory(server.parent_path());
    // Writing to a pipe without a reader raises this signal, which would end the whole test
    // program.
    auto before = std::signal(SIGPIPE, SIG_IGN);
    ASSERT_EQ(mkfifo(server.c_str(), 0600), 0);
    // Opening a pipe for writing waits for a reader, so there must be one. Without O_NONBLOCK this
    // call would itself wait for a writer.
    int listener = open(server.c_str(), O_RDONLY | O_NONBLOCK);
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("Playing through disk"); }));
    // The name goes before the reader does. If the pipe were still there, the next attempt to open
    // it would wait for a reader for ever, while now an ordinary file is made.
    std::filesystem::remove(server);
    close(listener);
    EXPECT_TRUE(world.StepUntil([&] { return std::filesystem::exists(server) && file_size(server) > 0; }));

    // Signal, flag and variables belong to the whole process and would reach the tests that
    // follow.
    std::signal(SIGPIPE, before);
    SoundMixer::useSoundCard = false;
    for (auto& [name, value] : variables) unsetenv(name.c_str());
}

} // namespace
} // namespace lumora
