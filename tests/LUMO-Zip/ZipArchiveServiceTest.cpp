/*
 * Unpacks small archives into a real folder and compares everything that lies there afterwards.
 * Each test starts from the same two old files in target; the archive is written to a second
 * temporary folder, so it does not show up in the lists. The main rule is all or nothing: an
 * unpacking that fails or is stopped must leave the old files as they were and nothing new beside
 * them.
 */
#include "LUMO-Zip/ZipArchiveService.h"

#include "engine/base/Texts.h"
#include "support/Archives.h"
#include "support/FullDisk.h"
#include "support/OtherUser.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

using namespace lumora;
using Names = std::vector<std::string>;

class Unpacking : public testing::Test {
protected:
    Unpacking() {
        WriteFile(target / "pano.xml", "old");
        WriteFile(target / "notes/mine.txt", "mine");
    }
    ZipErrorKind Unpack(const std::string& archive, const ZipExtractOptions& options = {}) {
        WriteFile(elsewhere / "a.zip", archive);
        return Try([&] { ZipArchiveService::ExtractAll(elsewhere / "a.zip", target, options); });
    }
    // Exceptions of other types pass through and fail the test, so None means that the work ran to
    // its end.
    static ZipErrorKind Try(const std::function<void()>& work) try {
        work();
        return ZipErrorKind::None;
    } catch (const ZipException& error) {
        return error.Kind;
    }

    TemporaryFolder folder, elsewhere;
    // Built from folder, so it must stay declared after it.
    Path target = folder / "tour";
    // Listed from the folder above target, so that leftovers beside target would show up too.
    Names before{"tour/notes/mine.txt=mine", "tour/pano.xml=old"};
};

TEST_F(Unpacking, NewFilesJoinOrReplaceTheOldOnes) {
    // A backslash separates folders and a leading ./ is dropped, so the second name becomes
    // notes/b.txt. Mode 0120777 marks a symbolic link, which is skipped without an error.
    std::string archive = ZipOf({{"pano.xml", "new"},
                                 {"./notes\\b.txt", "b"},
                                 {"empty/"},
                                 {.name = "link", .content = "/etc/passwd", .mode = 0120777}});
    EXPECT_EQ(Unpack(archive, {.Overwrite = false}), ZipErrorKind::None);
    EXPECT_EQ(FilesBelow(target), (Names{"notes/b.txt=b", "notes/mine.txt=mine", "pano.xml=old"}));
    EXPECT_EQ(Unpack(archive), ZipErrorKind::None);
    EXPECT_EQ(FilesBelow(target), (Names{"notes/b.txt=b", "notes/mine.txt=mine", "pano.xml=new"}));
    EXPECT_EQ(Unpack(archive, {.ReplaceTarget = true}), ZipErrorKind::None);
    EXPECT_EQ(FilesBelow(folder.Get()), (Names{"tour/notes/b.txt=b", "tour/pano.xml=new"}));
    EXPECT_TRUE(is_directory(target / "empty"));
}

TEST_F(Unpacking, NamesInACodePageOfWindowsBecomeThoseOfTheArchivesOwnTexts) {
    auto namesAfter = [&](const Names& packed, const std::string& xml) {
        // Flag 0x800 marks a name as UTF-8. The names under test are added without it, so the text
        // of pano.xml can help to tell their code page.
        std::vector<ArchivedFile> files{{"pano.xml", xml}, {.name = "größe", .flags = 0x800}};
        for (auto& name : packed) files.push_back({name});
        EXPECT_EQ(Unpack(ZipOf(files), {.ReplaceTarget = true}), ZipErrorKind::None);
        Names names;
        for (auto& file : FilesBelow(target))
            if (!file.starts_with("pano.xml=") && file != "größe=") names.push_back(file.substr(0, file.find('=')));
        return names;
    };
    EXPECT_EQ(namesAfter({"Sal\xC6o/Sal\xC6o.jpg"}, "<tour/>"), (Names{"Salão/Salão.jpg"}));
    EXPECT_EQ(namesAfter({"\xA7\xA0\xAB (1).jpg"}, "<a url='media/зал (1).jpg'/>"), (Names{"зал (1).jpg"}));
    EXPECT_EQ(namesAfter({"K\xFC\x63he.jpg"}, "<?xml version='1.0' encoding='iso-8859-1'?><a>K\xFC\x63he</a>"),
              (Names{"Küche.jpg"}));
    // The second name could be UTF-8, too.
    EXPECT_EQ(namesAfter({"\xB4\xF3\xCC\xFC.jpg", "\xD2\xBB.jpg"}, "<a url='%E5%A4%A7%E5%8E%85.jpg'/>"),
              (Names{"一.jpg", "大厅.jpg"}));
    // Here each name is judged for itself: 81 is ü in an old DOS code page, while the other name
    // is UTF-8 already.
    EXPECT_EQ(namesAfter({"K\x81\x63he.jpg", "Flur mit Tür.jpg"}, "<a>Flur mit Tür, Küche</a>"),
              (Names{"Flur mit Tür.jpg", "Küche.jpg"}))
        << "from two systems";
    EXPECT_EQ(namesAfter({"зал.jpg"}, "<tour/>"), (Names{"зал.jpg"})) << "as a Mac writes it";
}

TEST_F(Unpacking, ABadArchiveLeavesEverythingAsItWas) {
    using enum ZipErrorKind;
    // Stands first in the archives built here, so a failure at a later entry shows whether this
    // valid one was already put in place.
    ArchivedFile good{"pano.xml", "new"};
    // One changed letter keeps every length right, so only the checksum can tell.
    std::string whole = ZipOf({good, {"b", "payload"}}), turned = Replace(whole, "payload", "pay1oad");
    // Cutting off 30 bytes takes away the end record, which has at least 22. The entry that
    // declares 10 bytes holds 5000. Flag 1 means encrypted, and method 12 is bzip2. The last row
    // needs pano.xml as a file and as a folder at once.
    std::vector<std::pair<std::string, ZipErrorKind>> archives{
        {"<html>", InvalidArchive},
        {whole.substr(0, whole.size() - 30), InvalidArchive},
        {turned, Corrupt},
        {ZipOf({good, {.name = "bomb", .content = std::string(5000, 'x'), .declaredSize = 10}}), Corrupt},
        {ZipOf({good, {.name = "b", .content = "x", .flags = 1}}), EncryptedNotSupported},
        {ZipOf({good, {.name = "b", .content = "x", .method = 12}}), UnsupportedCompression},
        {ZipOf({good, {"../x", "x"}}), UnsafeEntryPath},
        {ZipOf({good, {"a\\..\\..\\x", "x"}}), UnsafeEntryPath},
        {ZipOf({good, {(folder / "x").string(), "x"}}), UnsafeEntryPath},
        {ZipOf({good, {"C:\\x", "x"}}), UnsafeEntryPath},
        {ZipOf({good, {"pano.xml/x", "x"}}), Io}};
    for (int row = 0; auto& [archive, kind] : archives) {
        EXPECT_EQ(Unpack(archive), kind) << row;
        EXPECT_EQ(FilesBelow(folder.Get()), before) << row++;
    }
    // This one does replace pano.xml, so it has to come after the comparisons with the old state.
    EXPECT_EQ(Unpack(turned, {.VerifyCrc = false}), None);
}

TEST_F(Unpacking, AWebPageInPlaceOfAnArchiveIsNotCalledDamaged) {
    auto reason = [&](const std::string& bytes) {
        WriteFile(elsewhere / "a.zip", bytes);
        try {
            ZipArchive archive(elsewhere / "a.zip");
        } catch (const Failed& why) {
            return why.failure.kind;
        }
        return Failure::Kind::None;
    };
    EXPECT_EQ(reason("<html>Log in first</html>"), Failure::Kind::UnknownKind);
    // The first 40 bytes still begin with the mark of a zip entry, which the web page lacks.
    EXPECT_EQ(reason(ZipOf({{"pano.xml", "new"}}).substr(0, 40)), Failure::Kind::Damaged);
}

TEST_F(Unpacking, SoDoAFullDiskAndAStop) {
    WriteFile(elsewhere / "a.zip", ZipOf({{"pano.xml", "new"}, {"film", std::string(100'000, 'x')}}));
    {
        // The film alone has 100,000 bytes, so the space runs out before it is whole.
        FullDisk full(50'000);
        EXPECT_EQ(Try([&] { ZipArchiveService::ExtractAll(elsewhere / "a.zip", target); }), ZipErrorKind::Io);
    }
    std::stop_source stop;
    auto halfWay = [&](uint64_t done, uint64_t all) {
        // The old file must stay in place as long as entries are still being unpacked.
        EXPECT_EQ(ReadFile(target / "pano.xml"), "old");
        if (done > all / 2) stop.request_stop();
    };
    EXPECT_EQ(Try([&] {
                  // Small pieces give many reports of progress, so the stop comes in the middle of
                  // the film.
                  ZipArchiveService::ExtractAll(elsewhere / "a.zip", target, {.BufferSize = 1000}, halfWay,
                                                stop.get_token());
              }),
              ZipErrorKind::Cancelled);
    EXPECT_EQ(FilesBelow(folder.Get()), before);
}

TEST_F(Unpacking, AnArchiveOfAnotherUserIsNotSaidToBeFullOrDamaged) {
    WriteFile(elsewhere / "a.zip", ZipOf({{"pano.xml", "new"}}));
    permissions(elsewhere / "a.zip", std::filesystem::perms::none);
    // Others may enter the folder, so the refusal comes from the file itself and not from the way
    // to it.
    permissions(elsewhere.Get(), std::filesystem::perms(0755));
    OtherUser user;
    try {
        ZipArchive archive(elsewhere / "a.zip");
        ADD_FAILURE() << "it was read";
    } catch (const ZipException& error) {
        EXPECT_EQ(error.failure, Failure::Kind::NotAllowed);
    }
}

TEST_F(Unpacking, WhatWasPackedComesBack) {
    WriteFile(target / "tiles/größe.txt", std::string(100'000, 'x'));
    // The archive lies beside target, so it is not packed into itself. The three files are
    // notes/mine.txt, pano.xml and tiles/größe.txt.
    EXPECT_EQ(ZipArchiveService::CreateFromFolder(target, folder / "a.zip", 6), 3);
    EXPECT_LT(file_size(folder / "a.zip"), 2000);
    auto summary = ZipArchiveService::ExtractAll(folder / "a.zip", elsewhere / "deep/er/");
    EXPECT_EQ(FilesBelow(elsewhere / "deep/er"), FilesBelow(target));
    // The sum of 100,000 for the large file, 3 for old and 4 for mine.
    EXPECT_EQ(summary.BytesWritten, 100'007);
    // Counts notes and tiles, but not deep and er above them.
    EXPECT_EQ(summary.FoldersCreated, 2);
}
