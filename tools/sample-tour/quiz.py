#!/usr/bin/python3
"""The keeper's test, a quiz on the island's own tiles: quiz.py PLAN.json TOURS [SKIN.xml]
SKIN.xml is written too: a skin that shows each type of question. Put it beside the tour's file to replace the player's dialog."""
import json, math, os, sys
from PIL import Image
import pano2vr
from skin import CREAM, GOLD, INK, LINE, MIDDLE, SHADOW, TOP_LEFT, BOTTOM_LEFT, BOTTOM_RIGHT, element, logic, node, on, plate, text, variable_is

TOUR, ISLAND = "the-keepers-test", "../lighthouse-point/"
PLACES = ("path", "tower", "garden", "evening")
SHOWS = dict(true="showResult();", false="showResult();", after="wait(0.5); checkVariable(lumo_quiz_ended, =, true, showReport());")
SETTINGS = dict(quizname="The keeper's test", scoretopass=8, timelimit=600, maxattempts=2, scoreretention="last",
                report=dict(title="The keeper's test", filesave=True, savetopdf=True, savetocsv=True, fileoverwrite=False))


def question(id, pan, tilt, kind, intro, medium="", more=(), **values):
    blocks = [{kind: values | dict(actions=SHOWS)}, *more]
    written = " ".join([intro, *(json.dumps(block, ensure_ascii=False) for block in blocks)])
    return dict(kind="question", id=id, skin="ht_lumo_question_" + kind.lower().replace("multiplechoice", "mc"), title="", text="", to=medium, target="", pan=pan, tilt=tilt, scripts=dict(lumo_question=written))


def note(id, pan, tilt, title, words): return dict(kind="info", id=id, title=title, text=words, to="", target="", pan=pan, tilt=tilt)
def way(to, title, pan, tilt): return dict(kind="go", title=title, text="", to=to, target="", pan=pan, tilt=tilt)


def area(id, title, start, *corners):
    """`corners` are pixels of the place's first view, 1120 by 630"""
    pan, tilt, fov = map(math.radians, start)
    def angles(x, y):
        right, up, ahead = x - 560, 315 - y, 315 / math.tan(fov / 2)
        up, ahead = up * math.cos(tilt) + ahead * math.sin(tilt), ahead * math.cos(tilt) - up * math.sin(tilt)
        return round(math.degrees(pan - math.atan2(right, ahead)), 2), round(math.degrees(math.atan2(up, math.hypot(right, ahead))), 2)
    return dict(kind="info", id=id, title=title, text="", to="", target="", area=[angles(*corner) for corner in corners])


def marks(plan):
    garden = plan["garden"]["start"]
    return dict(
        path=[
            note("Notice", 26, 2, "Keeper wanted", "<p>Six questions, <strong>ten minutes</strong>, two tries for each. Eight points of twelve, and the job is yours.</p>"
                 "<p>The last applicant was a gull. It got <em>seven</em>.</p>"),
            question("Flashes", 4.3, 16.1, "MultipleChoice", "Two flashes, twelve seconds, two flashes: every night since 1871. Think of the dust on all that glass.",
                     more=[dict(buttons=dict(button0=dict(startname="Ask the sea", stopname="Thank you, sea", type="playaudio", id="Breakers_hidden"))), dict(Settings=SETTINGS)],
                     question="Once, in 1902, the light flashed three times. Why?", points=1, answer="sneeze",
                     answers=dict(gull="A gull sat on the switch", sneeze="The keeper sneezed", leap="It was a leap year", ship="A ship had asked nicely"),
                     replies=dict(true="Bless him. Two ships turned round, and a third said it too.", false="The logbook has only one word for that night, and it is damp.",
                                  gull="The gull denies everything.", leap="And 1902 wasn't one.", ship="No ship has ever asked nicely.")),
            way("tower", "On to the tower", 4.7, 0.7)],
        tower=[
            question("Steps", 36.8, 8, "Number", "There are 109 of them. He goes up, finds that his glasses are downstairs, fetches them, and goes up again.",
                     question="How many steps until the lamp is lit?", points=2, answer="327", calculator=True,
                     replies={"true": "Up, down and up again. The glasses were on his head.", "false": "Count his journeys once more. He has to.",
                              "109": "If only.", "436": "He stays up there. He needs to sit down."}),
            question("Leaflet", -12.3, 2.9, "MultipleChoice", "A keeper reads everything. Choose all that are right.", "leaflet.pdf",
                     question="What does the leaflet ask of visitors?", points=2, answer="turn&litter&socks", randomize=True,
                     answers=dict(turn="Turn round if your feet are wet", litter="Take your litter with you", socks="Leave the socks", sheep="Greet each sheep by name"),
                     replies=dict(true="You are the first who has read to the end.", incomplete="All true, but there is more. It has three pages.",
                                  false="That would be polite, but nobody asks for it.")),
            way("garden", "On to the garden", -44.9, 8.5)],
        garden=[
            question("Species", 19, 12, "Text", "The keeper painted him at work. It took a whole afternoon, and he never moved.", "cat.jpg",
                     question="What animal is the head gardener?", points=2, answer="cat|a cat|tomcat|ginger cat|kitten",
                     replies=dict(true="He prefers his full title, but yes.", false="Look again. Ginger, asleep, in charge.", dog="He heard that.",
                                  croissant="An easy mistake.")),
            question("Gardener", -0.7, 10.8, "Locate", "He has to sign your papers. Click on him in the picture.",
                     question="Where is the head gardener?", points=2, answer="Bench", hidepolytitles=True,
                     replies=dict(true="In a meeting. It began after lunch and ends before supper.", false="Nobody there.",
                                  Fountain="He hasn't been in there since the incident.", Glasshouse="Only the lemon.", Bush="Only a blackbird, and a nervous one.")),
            area("Bench", "The bench", garden, (845, 425), (975, 425), (1020, 500), (845, 505)),
            area("Fountain", "The fountain", garden, (520, 365), (620, 365), (715, 415), (715, 495), (570, 515), (440, 495), (450, 415)),
            area("Glasshouse", "The glasshouse", garden, (385, 265), (510, 260), (550, 215), (590, 260), (715, 265), (715, 355), (460, 355), (445, 305), (385, 300)),
            area("Bush", "The bush", garden, (720, 385), (730, 325), (785, 305), (835, 325), (845, 395), (785, 405)),
            way("evening", "On to the evening", -30, 6)],
        evening=[
            question("Duties", 4.3, 16.1, "Order", "Drag them into their order. Nobody has ever lit a lamp from downstairs, or had tea before the ships were safe.", "evening-comes.mp4",
                     question="Evening comes. What do you do first?", points=3, answer="sky,climb,lamp,tea", videoloop=0,
                     answers=dict(tea="Put the kettle on", lamp="Light the lamp", sky="Notice that it is getting dark", climb="Climb 109 steps"),
                     replies=dict(true="The ships are safe and so is the tea.", false="A ship has just gone by with its eyes shut.")),
            note("Verdict", -11, 0.7, "The keeper's verdict", "<p>You have <strong>$(*score) of $(*lumo_quiz_scoremax)</strong> points.</p>"
                 "<p>With eight, the key is under the mat. With fewer, the gull would like a word.</p>"),
            way("path", "Back to the start", 54.3, -8)])


def write_tour(plan, tours):
    folder, lines, on_island = "%s/%s" % (tours, TOUR), [], marks(plan); os.makedirs(folder, exist_ok=True)
    ids = {place: "node%d" % i for i, place in enumerate(PLACES, 1)}
    for place in PLACES:
        tiles = "%stiles/node%d" % (ISLAND, list(plan).index(place) + 1)
        kind = os.path.splitext(next(files for _, _, files in os.walk("%s/%s/cf_0" % (folder, tiles)) if files)[0])[1][1:]
        waiting = dict(waiting=dict(Breakers_hidden="breakers.ogg")) if place == "path" else {}
        lines += pano2vr.panorama(place, plan[place] | dict(marks=on_island[place]) | waiting, ids, pano2vr.tiled(tiles, "cf_%c", kind, (1280, 1280)), ISLAND + "media/")
    preview = Image.open("%s/%stiles/node2/preview.jpg" % (folder, ISLAND))
    pano2vr.write(folder, "The keeper's test", "Six questions stand between you and a lighthouse of your own.", lines, preview)


def template(kind):
    """elements for a mark, the question's panel and the panel with the result"""
    def script(command): return on("click", "gotourl", "vrscript:quiz." + command)
    def shown(*conditions): return logic("visible", (1, *conditions), time=0)
    def words(id, y, height, variable, size, **more): return text(id, TOP_LEFT, (20, y, 400, height), "$(*lumo_q_%s)" % variable, size, textalign=0, textalignvert=0, wordwrap=1, **more)
    def button(id, anchor, x, title, *children, colour=LINE, **more):
        return text(id, anchor, (x, 16, 110, 40), title, 16, *children, permeable=0, handcursor=1, fontweight=700, **plate(colour, 10) | more)
    def cloner(id, anchor, box, direction, clone): return element("cloner", id, anchor, box, clone, clonersource="table", clonerdirection=direction, clonerrepeat=1, permeable=1)

    chosen = node("condition", logictrigger="variable", variablename="lumo_q_answers_selected", logiccomparison="contains", comparevalue=",$(ctag),", logicoperator="and")
    clicked = dict(mc=[script("selectAnswer('$(ctag)')"), logic("bordercolor", (GOLD, chosen))], locate=[script("deselectAnswer('$(ctag)')")], order=[])
    if kind in clicked:
        row = text("answer", TOP_LEFT, (0, 0, 396, 34), "$(ctitle)", 16, *clicked[kind], permeable=0, handcursor=1, **plate("#1f3d46", 8, borderwidth=2, bordercolor="#1f3d46"))
        answers = cloner("question_answer_cloner", TOP_LEFT, (20, 136, 400, 44), "vertical", row)
    else:
        answers = text("question_%sinput" % kind, TOP_LEFT, (20, 136, 396, 40), "Type here", 18, cssclasses="inputfield", permeable=0, **plate("#0a1a1f", 8, borderwidth=2, bordercolor=LINE))
    extra = cloner("question_questionbuttons", BOTTOM_LEFT, (140, 0, 160, 56), "horizontal", button("extra", BOTTOM_LEFT, 0, "$(ctitle)", width=150))
    asking = element("rectangle", "question_container", MIDDLE, (0, 0, 440, 380 if kind in ("mc", "order") else 250),
                     words("question_questiontext", 16, 52, "question", 20, fontweight=700, textcolor=GOLD), words("question_introtext", 70, 60, "intro", 15), answers, extra,
                     element("container", "question_keyboardanchor", BOTTOM_LEFT, (220, 0, 0, 0)),
                     button("question_cancel", BOTTOM_LEFT, 20, "Later", script("cancelQuestion()")),
                     button("question_confirm", BOTTOM_RIGHT, 20, "Answer", script("confirmAnswer()"), logic("backgroundcolor", (GOLD, variable_is("lumo_q_hasanswer"))), textcolor=INK),
                     shown(variable_is("lumo_q_active"), variable_is("lumo_q_result_visible", "false")), visible=0, **plate(INK, 18, cssstyles=SHADOW))
    result = element("rectangle", "question_result", MIDDLE, (0, 0, 440, 170), words("question_resulttext", 20, 80, "result_text", 18),
                     button("question_resultclose", BOTTOM_RIGHT, 20, "Go on", script("closeResult()"), colour=GOLD, textcolor=INK),
                     logic("bordercolor", ("#79d9a6", variable_is("lumo_q_result_correct"))), shown(variable_is("lumo_q_result_visible")), visible=0,
                     **plate(INK, 18, borderwidth=3, bordercolor="#ff9a82", cssstyles=SHADOW))
    mark = text("question_mark", MIDDLE, (0, 0, 38, 38), "?", 22, script("showQuestion()"), logic("bordercolor", ("#79d9a6", variable_is("lumo_q_result_correct")), ("#ff9a82", variable_is("lumo_q_maxattempts_reached"))),
                logic("visible", (0, variable_is("lumo_q_active")), time=0), permeable=0, handcursor=1, fontweight=700, **plate(INK, 19, borderwidth=3, bordercolor=CREAM))
    return element("hotspot", "ht_lumo_question_" + kind, TOP_LEFT, (0, 0, 0, 0), mark, asking, result)


def write_skin(file):
    lines = node("skin", node("elements", *map(template, ("mc", "order", "locate", "text", "number"))), version=5, width=1280, height=720)
    with open(file, "w") as out: print('<?xml version="1.0" encoding="UTF-8"?>', *lines, sep="\n", file=out)


if __name__ == "__main__":
    with open(sys.argv[1]) as file: write_tour(json.load(file), sys.argv[2])
    if len(sys.argv) > 3: write_skin(sys.argv[3])
