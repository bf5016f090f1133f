/*
 * Turns the texts that authors write into question hotspots into question records, and collects
 * their mistakes. ParseAll goes through the nodes in the given order and hands each question
 * hotspot to a QuestionReading, which straightens the quotes, cuts the text into blocks of braces,
 * and reads each block as settings, buttons or a question, by its first key. All readings write
 * into one ParseResult. Checks that concern several blocks wait until the hotspot is read, and the
 * check of the pass mark waits for the whole tour.
 */
#include "learning/quiz/questions/QuestionParser.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/FileKinds.h"
#include "foundation/values/Misspelt.h"
#include "foundation/values/TextValues.h"
#include "hotspots/HotspotModes.h"
#include "learning/quiz/questions/AuthoredJson.h"
#include "learning/quiz/questions/AuthoredQuotes.h"
#include "scripts/LUMOCommands.h"
#include "scripts/ScriptReader.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

namespace {

/// The outermost pairs of braces in a text, with the line breaks within quotes as JSON wants them.
struct BraceGroups {
    std::vector<std::string> groups;
    bool leftOpen = false;

    explicit BraceGroups(std::string_view text) {
        std::string group;
        int depth = 0;
        bool quoted = false, escaped = false;
        // Going byte by byte is enough, since the bytes of longer UTF-8 letters never equal a
        // brace, a quote or a backslash.
        for (char letter : text) {
            // What stands between the blocks is dropped. This also means that a stray closing
            // brace can't make the depth negative.
            if (depth == 0 && letter != '{') continue;
            if (quoted && letter == '\r') continue;
            // JSON allows no raw line breaks or tabs within quotes. As "\r" is dropped above, a
            // Windows line end becomes a single "\n".
            if (quoted && (letter == '\n' || letter == '\t'))
                group += letter == '\n' ? "\\n" : "\\t";
            else
                group += letter;
            if (letter == '"' && !escaped) quoted = !quoted;
            // A backslash escapes just the one letter after it. In "\\" the second is escaped and
            // so escapes nothing itself, and the quote behind it ends the text. The line above
            // needs the flag of the previous letter, so it must come first.
            escaped = quoted && !escaped && letter == '\\';
            if (!quoted && letter == '{') depth++;
            // Only the brace that brings the depth back to 0 ends a group: {a{b}}{c} gives {a{b}}
            // and {c}. The exchange leaves an empty text for the next one.
            if (!quoted && letter == '}' && --depth == 0) groups.push_back(std::exchange(group, {}));
        }
        // This is also true after a quote that is never closed, because the braces behind it don't
        // count.
        leftOpen = depth > 0;
    }
};

// Takes the quoted name right behind the opening brace. A key without double quotes gives an empty
// text, which NoteUnknown then looks into.
std::string KeyOfBlock(std::string_view block) {
    static const Pattern key(R"re(^\{\s*"([^"]*)")re");
    auto match = key.Find(block);
    return match ? (*match)[1] : std::string();
}

/// What stands at the beginning of a block without a key: 'Text', or any words between braces.
std::string WordsOfBlock(std::string_view block) {
    // A block from BraceGroups has both its braces, so there are at least two letters to take off.
    std::string_view inside = block.substr(1, block.size() - 2);
    return CutUtf16(Trim(inside.substr(0, inside.find_first_of(":{"))), 40);
}

/// The key that was meant by another word; else empty.
std::string_view KeyMeantBy(std::string_view word) {
    // Types without a check are refused by ReadQuestion, so they aren't suggested either.
    std::vector<std::string_view> keys{"buttons", NameOf(QuestionMode::Settings)};
    for (auto& type : questionTypes)
        if (type.check) keys.push_back(NameOf(type.mode));
    return NameMeantBy(word, keys);
}

/// The value behind a block's key.
Json ValueOfBlock(std::string_view block) {
    // The value is the first group within the outer braces, and what follows it is left to
    // TellOfNeighbours. Line breaks within quotes were escaped when the block itself was cut out,
    // so this second pass changes nothing more.
    BraceGroups inner(block.substr(1, block.size() - 2));
    if (inner.groups.empty()) throw std::runtime_error("its value must be an object in braces");
    // Authors write "#(", since their program would replace "$(" itself.
    return AuthoredJson::Parse(Replace(inner.groups.front(), "#(", "$("));
}

// A key may be the name of a mode or its number. A number that belongs to no named mode gives
// None, and the block is then noted as unknown.
QuestionMode ModeOfKey(std::string_view key) {
    if (auto named = FromName<QuestionMode>(Trim(key))) return *named;
    auto numbered = QuestionMode(ReadInteger(key).value_or(0));
    return NameOf(numbered).empty() ? QuestionMode::None : numbered;
}

// Goes by the file type alone. What is neither a picture, "pdf" nor "mp4" gives None, and the
// dialog then shows no medium.
MediaType GetMediaType(const std::string& url) {
    std::string kind = GetFileType(url);
    if (FileKinds::Is(FileKinds::imageFormats, kind)) return MediaType::Image;
    if (kind == "pdf") return MediaType::Pdf;
    return kind == "mp4" ? MediaType::Video : MediaType::None;
}

// Adds to the texts passed in, and replaces those with the same key. Keys get plain quotes, as the
// answer does, so that the two can be compared.
OrderedMap<std::string> ReadByKey(const AuthoredJson& json, std::string_view name, OrderedMap<std::string> texts) {
    OrderedMap<std::string> read;
    json.Read(name, read);
    for (auto& [key, text] : read) texts[WithPlainQuotes(key)] = text;
    return texts;
}

// A second question block of the same hotspot is read into the same record: it overrides the
// members that it has, and the others keep their values from the first.
void PopulateQuestion(Question& question, const Json& value) {
    AuthoredJson json(value, fmt::format("The question {}", question.questionid));
    json.Read("question", question.question);
    json.Read("title", question.title);
    json.Read("color", question.color);
    question.answers = ReadByKey(json, "answers", std::move(question.answers));
    json.Read("videoloop", question.videoloop);
    json.Read("videoclickmode", question.videoclickmode);
    json.Read("scale", question.scale);
    json.Read("openinfront", question.openinfront);
    json.Read("forcehorizontal", question.forcehorizontal);
    json.Read("randomize", question.randomize);
    json.Read("hidepolytitles", question.hidepolytitles);
    json.Read("calculator", question.calculator);
    // Starts with the answer known so far, so that a block without "answer" doesn't erase it.
    std::string answer = question.writtenAnswer;
    json.Read("answer", answer);
    question.SetAnswer(WithPlainQuotes(answer));
    json.Read("casesensitive", question.casesensitive);
    json.Read("fuzzyfactor", question.fuzzyfactor);
    json.Read("tolerance", question.tolerance);
    json.Read("points", question.points);
    json.Read("allowretry", question.allowretry);
    json.Read("pointsonretry", question.pointsonretry);
    json.Read("hidefromreport", question.hidefromreport);
    question.replies = ReadByKey(json, "replies", std::move(question.replies));
    question.actions = ReadByKey(json, "actions", std::move(question.actions));
    // In scripts, apostrophes stand around parameters.
    for (auto& [key, script] : question.actions) script = WithPlainApostrophes(script);
    json.Read("showscore", question.showscore);
    json.Read("savetovariable", question.savetovariable);
    // Must stay behind all the reads: a member that is read later would be reported as
    // meaningless.
    json.TellOfUnread();
}

/// Reads the blocks of a hotspot, which together describe one question.
class QuestionReading {
public:
    // Keeps references to the result, the node's hotspots and the hotspot, which must outlive it.
    // It serves for a single Read, as that moves the question away.
    QuestionReading(QuestionParser::ParseResult& result, const std::string& node, const TourData::Records& ofNode,
                    const Record& hotspot)
        : result(result), ofNode(ofNode), hotspot(hotspot) {
        question.nodeid = node;
        question.hotspotid = hotspot["id"];
        // Hotspot "7" in node "hall" gives "hall|7".
        question.questionid = node + "|" + question.hotspotid;
    }

    void Read() {
        std::string_view text = hotspot["lumo_question"];
        // Without a brace, the whole text counts as the introduction and there are no blocks.
        size_t firstBlock = std::min(text.find('{'), text.size());
        // At first, only the quotes around texts are made plain, so that curled ones within the
        // words survive. All of them are made plain only if a brace stays open, and that reading
        // is kept only if it closes every brace.
        BraceGroups blocks(WithPlainQuotesAround(text.substr(firstBlock)));
        // A text may begin with one kind of quote and end with the other.
        if (blocks.leftOpen)
            if (BraceGroups plain(WithPlainQuotes(text.substr(firstBlock))); !plain.leftOpen) blocks = std::move(plain);
        for (auto& block : blocks.groups) ReadBlock(block);
        if (blocks.leftOpen) Complain("Exception error parsing question: {}: a brace or a quote is never closed", Id());
        // If the only candidate for a question has an unknown key, that is an error, and the
        // question is still listed, as an invalid one. Beside a proper block, the unknown one is
        // merely mentioned to the author.
        if (!hasQuestion && !unknownType.empty()) {
            Complain("Unknown question type: {} in node: {} hotspot: {}{}", unknownType, question.nodeid,
                     question.hotspotid, hintAtType);
        } else {
            for (auto& mistake : unusedBlocks) Tell(mistake);
            if (blocks.groups.empty() && !blocks.leftOpen)
                Tell("has no JSON in its property \"lumo_question\", so it can't be asked");
            // A hotspot that has only settings, or no block at all, adds no question. One with an
            // unclosed block does, but as an invalid one.
            if (!hasQuestion && !blocks.leftOpen) return;
        }

        if (question.isValid) {
            TellOfNoSolution();
            TellOfHiddenReplies();
        }
        // This question isn't in the list yet, so a single hit already means a duplicate. It is
        // added all the same.
        if (std::ranges::count(result.questions, Id(), &Question::questionid) > 0)
            Tell("is there twice, and only one of the two can be asked: give the other an id of its own");
        question.introString = Trim(text.substr(0, firstBlock));
        question.mediaUrl = hotspot["url"];
        question.mediaPath = hotspot["x_url"];
        // The type comes from the resolved address rather than from the one that the author wrote.
        question.mediaType = GetMediaType(question.mediaPath);
        if (question.title.empty()) question.title = hotspot["title"];
        // Empties `question`, so neither it nor Id() may be used after this.
        result.questions.push_back(std::move(question));
    }

private:
    const std::string& Id() const { return question.questionid; }
    // For mistakes that spoil a block or the question: they are kept in the result, for whoever
    // called the parser.
    template <class... Args> void Complain(fmt::format_string<Args...> text, Args&&... args) {
        result.errors.push_back(fmt::format(text, std::forward<Args>(args)...));
    }

    /// For mistakes that do not keep players from the question: they are not told.
    void Tell(std::string_view mistake) const {
        EventManager::onAuthorError(fmt::format("The question {} {}", Id(), mistake));
    }

    void ReadBlock(const std::string& block) {
        std::string key = KeyOfBlock(block);
        QuestionMode mode = ModeOfKey(key);
        // Errors are caught block by block, so that a faulty one doesn't keep the others from
        // being read.
        try {
            if (key == "buttons")
                ReadButtons(block);
            else if (mode == QuestionMode::Settings)
                ReadSettings(block);
            else if (mode != QuestionMode::None)
                ReadQuestion(block, key, mode);
            else
                return NoteUnknown(block, key);
            TellOfNeighbours(block, key);
        } catch (const std::runtime_error& error) {
            if (key == "buttons")
                Complain("Error parsing buttons for: {} Error: {}", Id(), error.what());
            else if (mode == QuestionMode::Settings)
                Complain("Error parsing settings: {} (in {})", error.what(), Id());
            else
                Complain("The question {} can not be read.\nError: {}", Id(), error.what());
        }
    }

    /// A text may have braces, too, but nobody reads what stands in them.
    void NoteUnknown(std::string_view block, const std::string& key) {
        std::string word = key.empty() ? WordsOfBlock(block) : key;
        std::string_view meant = KeyMeantBy(LUMOCommands::CleanParam(word, "' "));
        // A block without a quoted key, whose words come near a known one, most likely lacks just
        // the double quotes, and the hint says so.
        std::string hint =
            key.empty() && !meant.empty() ? fmt::format(": \"{}\" must stand in double quotes", meant) : HintAt(meant);
        unusedBlocks.push_back(
            fmt::format("has a block that means nothing, {}{}", key.empty() ? word : '"' + key + '"', hint));
        // Braces in ordinary prose, such as {see below}, end here. They are mentioned to the
        // author, but don't count as a question that failed.
        if (key.empty() && meant.empty()) return;
        unknownType = word;
        hintAtType = hint;
    }

    /// Each block has braces of its own.
    void TellOfNeighbours(std::string_view block, const std::string& key) const {
        auto json = ParseJson(block);
        // Just one member is expected at the outermost level. In {"buttons": {}, "points": 2}
        // there are two, and the author hears that "points" is ignored.
        if (!json || json->size() < 2) return;
        for (auto& [name, value] : json->items())
            if (name != key)
                Tell(fmt::format("ignores \"{}\", which stands beside \"{}\" in the same braces", name, key));
    }

    void ReadSettings(const std::string& block) {
        // Settings found later in the tour replace earlier ones as a whole. If the block's value
        // can't be parsed, the defaults are what remains.
        result.settings = {};
        result.settings.Populate(ValueOfBlock(block));
    }

    void ReadButtons(const std::string& block) {
        // Set before anything can throw, so that a hotspot with faulty buttons is still listed.
        hasQuestion = true;
        Json listed = ValueOfBlock(block);
        // Cleared only after the value was parsed: buttons from an earlier block survive a faulty
        // one, but are replaced by a good one.
        question.buttons.clear();
        for (auto& values : listed) {
            AuthoredJson json(values, fmt::format("A button of the question {}", Id()));
            QuestionButton button;
            json.Read("startname", button.startname);
            json.Read("stopname", button.stopname);
            json.ReadChoice("type", button.type, {"playaudio", "showimage"});
            json.Read("id", button.id);
            json.TellOfUnread();
            // A button without a start name is dropped, though its other mistakes have been told
            // by now.
            if (!button.startname.empty()) question.buttons.push_back(std::move(button));
        }
    }

    void ReadQuestion(const std::string& block, const std::string& key, QuestionMode mode) {
        hasQuestion = true;
        // The question counts as invalid until all checks below are passed. Each early return, and
        // each error on the way, therefore leaves it listed but invalid, even if an earlier block
        // was fine.
        question.isValid = false;
        question.questionMode = mode;
        PopulateQuestion(question, ValueOfBlock(block));
        if (question.question.empty())
            return Complain("Error parsing question (empty question text): {} ID: {}", block, question.hotspotid);
        for (auto& [name, script] : question.actions)
            if (HasOpenQuote(script))
                return Complain("Uneven number of single quotes in action: {} ID: {}", name, question.hotspotid);
        if (!question.Type().check)
            return Complain("Unknown question type: {} in node: {} hotspot: {}", key, question.nodeid,
                            question.hotspotid);
        // Other answers are keys, which are not typed.
        if (!question.Type().IsTyped()) question.fuzzyfactor = 0;
        question.isValid = true;
        TellOfMissingAnswers();
        TellOfUnusedKeys("replies", question.replies, {"true", "false", "incomplete"});
        TellOfUnusedKeys("actions", question.actions, {"true", "false", "incomplete", "before", "after", "cancel"});
        for (auto& [key, script] : question.actions)
            for (auto& mistake : LUMOCommands::FindMistakes(script))
                Tell(fmt::format("has a mistake in its script \"{}\": {}", key, mistake));
    }

    // Where players choose areas, the possible answers are the ids of the node's hotspots;
    // elsewhere they are the keys of "answers". Both sides go through the same simplification
    // before they are compared.
    bool HasAnswer(const std::string& key, bool inAnyCase = false) const {
        auto plain = [=](const std::string& text) {
            std::string letters = ComparableKey(text);
            return inAnyCase ? Lower(letters) : letters;
        };
        auto isKey = [&](const std::string& id) { return plain(id) == plain(key); };
        if (question.Type().input == AnswerInput::Areas)
            return std::ranges::any_of(ofNode, [&](auto& area) { return isKey(area["id"]); });
        return std::ranges::any_of(question.answers, [&](auto& one) { return isKey(one.first); });
    }

    void TellOfMissingAnswers() const {
        if (question.Type().IsTyped()) return;
        // Without a right answer it is a survey.
        for (auto& key : question.answerList)
            if (!key.empty() && !HasAnswer(key)) Tell(fmt::format("has no answer \"{}\"", key));
    }

    /// Call this when all blocks are read.
    void TellOfNoSolution() const {
        if (question.IsSurvey()) {
            // A survey without points is as it should be. Only points that nobody can earn are
            // worth a word.
            if (question.points > 0)
                Tell(fmt::format("has no \"answer\", so nobody gets its {} points", question.points));
            return;
        }
        const std::string& answer = question.answer;
        // A decimal comma is accepted: "3,5" is tried as "3.5". An answer with a "$" isn't tested
        // as a number.
        bool isNumber = ReadNumber(Replace(answer, ",", ".")) || answer.find('$') != answer.npos;
        if (question.questionMode == QuestionMode::Number && !isNumber)
            Tell(fmt::format("can't be solved: its answer \"{}\" is no number", question.writtenAnswer));
        // Compares only the counts: three names for four items are reported. Names that don't
        // exist are left to TellOfMissingAnswers.
        if (question.Type().input == AnswerInput::Order && question.answerList.size() != question.answers.Size())
            Tell("can't be solved: its answer must name all that is to be put in order");
    }

    void TellOfHiddenReplies() const {
        // One call in any of the scripts is enough. Which reply it would show isn't looked at.
        auto shows = [](auto& action) { return ContainsIgnoringCase(action.second, "showresult("); };
        if (!question.replies.Empty() && std::ranges::none_of(question.actions, shows))
            Tell("never shows its \"replies\": one of its \"actions\" must say showResult();");
    }

    /// Besides the named ones, each answer may be a key. What is typed may be anything.
    void TellOfUnusedKeys(std::string_view member, const OrderedMap<std::string>& texts,
                          const std::vector<std::string_view>& named) const {
        for (auto& [key, text] : texts) {
            // Letter case matters here only if it matters for the question's answers.
            if (std::ranges::count(named, key) > 0 || HasAnswer(key, !question.casesensitive)) continue;
            std::string_view meant = NameMeantBy(key, named);
            // For a typed question, a key such as "Paris" may be what somebody types, so only one
            // that resembles a named key is reported.
            if (meant.empty() && question.Type().IsTyped()) continue;
            Tell(fmt::format("never uses \"{}\" in its \"{}\"{}", key, member, HintAt(meant)));
        }
    }

    QuestionParser::ParseResult& result;
    const TourData::Records& ofNode;
    const Record& hotspot;
    Question question;
    bool hasQuestion = false;
    /// The last block that may have been meant as a question.
    std::string unknownType, hintAtType;
    std::vector<std::string> unusedBlocks;
};

/// Scripts may give further points.
void TellOfUnreachablePass(const QuestionParser::ParseResult& quiz, std::string_view xmlString) {
    // If either word stands anywhere in the tour's XML, the sum below proves nothing, and the
    // author isn't told.
    static const Pattern ownPoints(R"(\b(score|lumo_quiz_deltascore)\b)");
    int points = 0;
    std::set<std::string_view> counted;
    for (const Question& question : quiz.questions)
        if (question.isValid && !question.IsSurvey() && counted.insert(question.questionid).second)
            points += question.points;
    // A quiz whose questions give no points at all isn't reported.
    if (points == 0 || quiz.settings.scoretopass <= float(points) || ownPoints.Matches(xmlString)) return;
    EventManager::onAuthorError(
        fmt::format("Nobody can pass the quiz: \"scoretopass\" is {}, but there are only {} points",
                    WriteNumber(quiz.settings.scoretopass), points));
}

} // namespace

QuestionParser::ParseResult QuestionParser::ParseAll(const TourData::NodeRecords& hotspotsDict,
                                                     const std::vector<std::string>& nodeOrder,
                                                     std::string_view xmlString) {
    ParseResult result;
    // A plain search through the whole XML, in any letter case. It doesn't matter where the call
    // stands.
    result.hasEndQuiz = ContainsIgnoringCase(xmlString, "endquiz(") || ContainsIgnoringCase(xmlString, "quiz.end(");
    result.hasCreateReport = ContainsIgnoringCase(xmlString, "createreport(");
    // The order of the nodes here becomes the order of the questions in the result. Nodes that
    // aren't in this list are not read, and those without hotspots are skipped.
    for (auto& node : nodeOrder) {
        auto hotspots = hotspotsDict.find(node);
        if (hotspots == hotspotsDict.end()) continue;
        for (auto& hotspot : hotspots->second)
            if (HotspotModes::question.IsOf(hotspot)) QuestionReading(result, node, hotspots->second, hotspot).Read();
    }
    // The settings may stand in any hotspot, so the pass mark and the sum of points are only known
    // after the loop.
    TellOfUnreachablePass(result, xmlString);
    return result;
}

} // namespace lumora
