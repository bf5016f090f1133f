"""The skin of The keeper's guide: a toolbar, a strip of places, the chart as a map, a counter, a web page, and marks of its own."""
import json, os
from xml.sax.saxutils import escape
from PIL import Image
from pano2vr import tag

INK, GLASS, GOLD, CREAM, LINE = "#10272e", "#10272e,235", "#ffcb47", "#fff8e8", "#557780"
TOP_LEFT, TOP, TOP_RIGHT, LEFT, MIDDLE, RIGHT, BOTTOM_LEFT, BOTTOM, BOTTOM_RIGHT = range(9)
SET, ADD, NOT = 0, 1, 10
SHADOW = "box-shadow: 0px 4px 14px rgba(0,0,0,0.35);"
CHART = 1980, 1320
CHART_IN_TOUR = tag("map", id="Chart", type="file", title="The chart", width=CHART[0], height=CHART[1], zoomlevels=1, tileformat="jpg", bgcolor="rgba(16, 39, 46, 1)")
ICONS = dict(back="M15 5l-7 7 7 7", on="M9 5l7 7-7 7", nearer="M12 5v14M5 12h14", farther="M5 12h14", close="M6 6l12 12M18 6L6 18", go="M5 15l7-7 7 7",
             places="M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h6v6h-6z", chart="M3 6l6-2 6 2 6-2v14l-6 2-6-2-6 2zM9 4v14M15 6v14", about="M12 11v8M12 6v.1",
             book="M12 7c-2-2-6-2-9-2v13c3 0 7 0 9 2 2-2 6-2 9-2V5c-3 0-7 0-9 2v13")
BOOK = '<iframe src="pages/book.html%s"></iframe>'
GERMAN = {
    "Previous place": "Voriger Ort", "Next place": "Nächster Ort", "All places": "Alle Orte", "The chart": "Die Karte", "About this place": "Über diesen Ort",
    "Nearer": "Näher", "Farther": "Weiter weg", "DE": "EN", "Auf Deutsch": "In English", "$(*seen) of 7 places seen": "$(*seen) von 7 Orten gesehen",
    "The cliff path": "Der Klippenweg", "Below the tower": "Am Turm", "The gallery": "Die Galerie", "The cove": "Die Bucht", "Last light": "Letztes Licht",
    "The garden": "Der Garten", "The long hall": "Die lange Halle", "The light": "Das Leuchtfeuer", "The keeper's cottage": "Das Wärterhaus", "The lens": "Die Linse",
    "Visitors' book": "Gästebuch", "Welcome, $(*visitor)": "Willkommen, $(*visitor)", BOOK % "": BOOK % "?de",
    "Two beams": "Zwei Strahlen", "Untitled (Ring)": "Ohne Titel (Ring)"}
# The German texts of each place, and of its first note.
GERMAN_TEXTS = dict(
    path=("Salz in der Luft, Grasnelken am Weg und ein Leuchtturm, der seit 1871 Modell steht. <b>Nimm die Bank. Sie ist der beste Platz der Insel</b>, vor allem, weil sie der einzige ist.",
          "<p>Seit <strong>1871</strong> jede Nacht: zwei Blitze, zwölf Sekunden, zwei Blitze.</p><p>Einmal, 1902, waren es drei. <em>Der Wärter hatte geniest.</em></p>"),
    tower=("Zwanzig Meter Kalk und gute Vorsätze. Die Tür ist offen. Die Treppe ist <b>nicht</b> kürzer, als sie aussieht.",
           "<h3>Zwei Zimmer, vier Fenster, eine Teekanne</h3><p>Der letzte Wärter ging 1988, als die Lampe lernte, sich selbst anzuzünden. Der Kessel war <em>noch warm</em>.</p>"),
    gallery=("Die Lampe ist hinter dir, das Wetter rundherum. <b>Halt dich am Geländer fest</b>, oder wenigstens am Hut.",
             "<p>Fünfzehn Ringe aus Glas bündeln das Licht einer Lampe zu zwei Strahlen, die <strong>neunzehn Meilen</strong> weit reichen.</p><p>Die Lampe selbst würde in deine Tasche passen. <em>Bitte nicht.</em></p>"),
    cove=("Endlich aus dem Wind. Bei Ebbe hört man die Kiesel reden, bei Flut <b>antwortet das Meer</b>.", None),
    evening=("Derselbe Weg, vier Stunden später. Die Lampe geht <b>eine Viertelstunde vor Sonnenuntergang</b> an, wie jeden Abend seit 1871.",
             "<p>Sie drehen sich in <strong>zwölf Sekunden</strong> einmal herum. Seeleute zählen sie, um zu wissen, wo sie sind; Kinder, um einzuschlafen.</p>"),
    garden=("Hinter dem Haus gibt der Wind auf, und <b>alles, was hier nicht wachsen dürfte</b>, tut es.", None),
    hall=("Alles, was der Wärter malte, während er auf Nebel wartete. <b>Sieben Bilder, kein Nebel.</b>",
          "<p>Marmor. Er steht für die <em>Ewigkeit</em>, oder für einen Rettungsring. Der Künstler war in der Woche davor <strong>ins Wasser gefallen</strong>.</p>"))


def node(name, /, *children, **values):
    """the lines of an XML element; each child is such a list of lines too"""
    own = "".join("<%s>%s</%s>" % (key, escape(str(value)), key) for key, value in values.items())
    if not children: return ["<%s>%s</%s>" % (name, own, name)]
    return ["<%s>%s" % (name, own), *(" " + line for child in children for line in child), "</%s>" % name]


def element(kind, id, anchor, box, *children, **values):
    """`box` is x, y, width and height: pixels, or lengths of a style sheet"""
    place = {}
    for name, css, length in zip(("x", "y", "width", "height"), ("xposcss", "yposcss", "widthcss", "heightcss"), box):
        place |= {name: 0, "use" + css: 1, css: length} if isinstance(length, str) else {name: length}
    return node("element", *children, **dict(type=kind, id=id, anchor=anchor, **place, alpha=1, visible=1, scalex=1, scaley=1, center=MIDDLE) | values)


def plate(colour=GLASS, radius=14, **more): return dict(backgroundenabled=1, backgroundcolor=colour, borderradius=radius, borderwidth=0) | more
def text(id, anchor, box, words, size, *children, **more):
    return element("text", id, anchor, box, *children, **dict(text=words, fontsize=size, textcolor=CREAM, textalign=1, textalignvert=1, permeable=1) | more)
def icon(name, *children, size=22, shade="", **more): return element("svg", "icon_" + name + shade, MIDDLE, (0, 0, size, size), *children, image=name + shade + ".svg", permeable=1, **more)
def holds(trigger, value="true", **more): return node("condition", logictrigger=trigger, logiccomparison="equal", comparevalue=value, logicoperator="and", **more)
def variable_is(name, value="true"): return holds("variable", value, variablename=name)
def on(source, kind, value="", value2="", target="", only=()):
    return node("action", *([node("filterexpression", *only)] if only else []), source=source, type=kind, actionvalue=value, actionvalue2=value2, actiontarget=target)
def assign(name, operation, value="", source="click", only=()): return on(source, "setvariablevalue", operation, value, name, only)


def logic(property, *cases, time=180):
    """a logic block; each case is a value and its conditions"""
    return node("logicblock", *(node("expression", *conditions, newvalue=value) for value, *conditions in cases),
                logicproperty=property, transitionenabled=1, transitiontime=time, transitiontimingfunction="easeout")


def tip(id, words, y, *only, x=0):
    return text(id, MIDDLE, (x, y, 100, 20), words, 14, logic("alpha", (1, holds("mouseoverparent"), *only)), alpha=0, autosize=1, fontweight=600,
                paddinglr=12, paddingtb=6, **plate(INK, 10))


def toggle(id):
    """opens a panel and closes the others, or closes it if it is open"""
    return [assign("before", SET, "$(*panel)"), assign("panel", SET, id), assign("panel", SET, "none", only=[variable_is("before", id)])]


def toolbar():
    def button(index, id, title, face, *actions):
        lit = [("#ffcb47,70", variable_is("panel", id))] if id in ("places", "chart", "about") else []
        return element("rectangle", "button_" + id, LEFT, (6 + 48 * index, 0, 44, 44), face, tip("tip_" + id, title, -56, variable_is("panel", "none")), *actions,
                       logic("backgroundcolor", *lit, ("#ffffff,40", holds("mouseover"))), handcursor=1, **plate("#ffffff,0", 22))
    buttons = [("back", "Previous place", icon("back"), on("click", "gotonext", "$(prev)")),
               ("places", "All places", icon("places"), *toggle("places")), ("chart", "The chart", icon("chart"), *toggle("chart")),
               ("about", "About this place", icon("about"), assign("card_title", SET, "$(ut)"), assign("card_text", SET, "$(ud)"), *toggle("about")),
               ("nearer", "Nearer", icon("nearer"), on("pressed", "zoomin", 1)), ("farther", "Farther", icon("farther"), on("pressed", "zoomout", 1)),
               ("language", "Auf Deutsch", text("language", MIDDLE, (0, 0, 44, 24), "DE", 15, fontweight=700), assign("german", NOT), assign("panel", SET, "none", only=[variable_is("panel", "about")]),
                on("click", "changelanguage", "de", only=[variable_is("german")]), on("click", "changelanguage", "en", only=[variable_is("german", "false")])),
               ("on", "Next place", icon("on"), on("click", "gotonext", "$(next)"))]
    return element("rectangle", "toolbar", BOTTOM, (0, 20, 8 + 48 * len(buttons), 56), *(button(i, *each) for i, each in enumerate(buttons)), **plate(radius=28, cssstyles=SHADOW))


def panel(id, anchor, box, *children, closing=(-12, -12, 34, 34), **more):
    close = element("rectangle", id + "_close", TOP_RIGHT, closing, icon("close", size=18), assign("panel", SET, "none"),
                    logic("backgroundcolor", ("#35484e", holds("mouseover"))), handcursor=1, **plate(INK, closing[2] // 2))
    return element("rectangle", "panel_" + id, anchor, box, *children, close, logic("alpha", (1, variable_is("panel", id))), alpha=0, **plate(radius=18, cssstyles=SHADOW) | more)


def strip():
    frame = element("rectangle", "place", TOP_LEFT, (0, 0, 150, 84), element("nodeimage", "place_picture", MIDDLE, (0, 0, 150, 84), imageborderradius=8, imageformat=1, permeable=1),
                    text("place_title", TOP, (0, 90, 156, 20), "$(ctitle)", 14), on("click", "gotonext", "$(hu)"),
                    logic("bordercolor", (GOLD, holds("active")), (CREAM, holds("mouseover"))), handcursor=1, **plate(INK, 8, borderwidth=3, bordercolor="#10272e,0"))
    cloner = element("cloner", "places", TOP_LEFT, (0, 0, 162, 116), frame, clonersource="nodes", clonerdirection="singlerow", clonerrepeat=1, permeable=1)
    scroll = element("scrollarea", "strip", TOP, (0, 12, "calc(100% - 24px)", 122), cloner, horscrollbar="auto", vertscrollbar="no", scrollbarswidth=5,
                     scrollbarforeground=GOLD, scrollbarbackground="#ffffff,30", innerwidthunit="auto", innerheightunit="auto")
    return panel("places", BOTTOM, (0, 88, "min(calc(100% - 40px), 1160px)", 138), scroll)


def on_chart(plan, place):
    """the map coordinates of a node. The evening is in the same place as the path, so its marker is a few steps further down."""
    mark = next(m for m in plan["chart"]["marks"] if m["to"] == ("path" if place == "evening" else place))
    x, y = 50 - mark["pan"] * CHART[1] / CHART[0], 50 - mark["tilt"] + (5 if place == "evening" else 0)
    return [tag("mapcoords", mapid="Chart", x_floorplan_percent="%.2f" % x, y_floorplan_percent="%.2f" % y)]


def chart():
    """the map, and what its markers look like"""
    dot = element("rectangle", "dot", TOP_LEFT, (0, 0, 12, 12), tip("dot_tip", "$(ut)", -28), logic("backgroundcolor", (GOLD, holds("active"))),
                  logic("scaling", ("1.15/1.15", holds("mouseover"))), handcursor=1, **plate(CREAM, 6, borderwidth=3, bordercolor=INK))
    sheet = element("map", "chart", MIDDLE, (0, 0, 660, 440), mapid="Chart", isfloorplan=1, simplefloorplan=1, mapcontrols=1, floorplanalignment=MIDDLE,
                    mapmarkercloneid="dot", **plate(INK, 10))
    return panel("chart", BOTTOM, (0, 88, 680, 460), sheet, dot)


def card():
    words = text("card_text", TOP_LEFT, (24, 56, "calc(100% - 48px)", 20), "$(*card_text)", 17, textalign=0, textalignvert=0, wordwrap=1, autosize=1)
    title = text("card_title", TOP_LEFT, (24, 16, "calc(100% - 80px)", 30), "$(*card_title)", 22, textalign=0, fontweight=700, textcolor=GOLD)
    return panel("about", BOTTOM, (0, 88, "min(calc(100% - 40px), 520px)", 100), title, words, closing=(10, 10, 36, 36), cssstyles=SHADOW + "height: fit-content; padding-bottom: 22px;")


def book():
    """the page sets the variable `visitor`"""
    button = element("rectangle", "button_book", BOTTOM_LEFT, (20, 20, 56, 56), icon("book"), tip("tip_book", "Visitors' book", -56, variable_is("panel", "none"), x=28), *toggle("book"),
                     logic("backgroundcolor", ("#4f5a3a", variable_is("panel", "book")), ("#35484e", holds("mouseover"))), handcursor=1, **plate(radius=28, cssstyles=SHADOW))
    page = element("text", "book_page", MIDDLE, (0, 0, 380, 300), text=BOOK % "", **plate(CREAM, 10))
    greeting = text("greeting", TOP, (0, 22, 200, 40), "Welcome, $(*visitor)", 15, logic("alpha", (0, variable_is("visitor", ""))), textcolor=INK, fontweight=700,
                    autosize=1, paddinglr=18, paddingtb=9, **plate(GOLD, 22, cssstyles=SHADOW))
    return [button, panel("book", BOTTOM_LEFT, (20, 88, 400, 320), page), greeting]


def heading(ids):
    count = [action for place, id in ids.items() for first in [[holds("nodeid", id), variable_is("seen_" + place, "false")]]
             for action in (assign("seen", ADD, 1, "nodechanged", first), assign("seen_" + place, SET, "true", "nodechanged", first))]
    pill = dict(autosize=1, paddinglr=18, paddingtb=9, **plate(radius=22, cssstyles=SHADOW))
    return [text("title", TOP_LEFT, (20, 20, 200, 40), "$(ut)", 20, assign("panel", SET, "none", "nodechanged", [variable_is("panel", "about")]), textalign=0, fontweight=700, **pill),
            text("counter", TOP_RIGHT, (20, 22, 200, 40), "$(*seen) of 7 places seen", 15, *count, logic("textcolor", (GOLD, variable_is("seen", len(ids)))), textalign=2, **pill)]


def marks():
    def mark(id, colour, face, more, *actions):
        disc = element("rectangle", id + "_disc", MIDDLE, (0, 0, 38, 38), face, logic("scaling", ("1.15/1.15", holds("mouseover"))), handcursor=1,
                       **plate(colour, 19, borderwidth=3, bordercolor=CREAM, cssstyles=SHADOW))
        return element("hotspot", id, TOP_LEFT, (0, 0, 0, 0), disc, more, *actions)
    preview = element("rectangle", "preview", MIDDLE, (0, -98, 192, 128), element("nodeimage", "place_picture", TOP, (0, 6, 180, 94), imageborderradius=9, imageformat=1, permeable=1),
                      text("preview_title", BOTTOM, (0, 4, 184, 22), "$(hs)", 14, fontweight=600), logic("alpha", (1, holds("mouseoverparent"))), alpha=0, permeable=1, **plate(cssstyles=SHADOW))
    return [mark("ht_node", GOLD, icon("go", shade="_ink"), preview, on("click", "gotonext", "$(hu)", "$(ht)")),
            mark("ht_info", INK, icon("about"), tip("note_title", "$(hs)", -46), assign("card_title", SET, "$(hs)"), assign("card_text", SET, "$(hd)"), assign("panel", SET, "about"))]


def translations(places):
    """the skin's lines in the tour's file"""
    words = dict(GERMAN)
    for place, each in places.items():
        words[each["text"]], note = GERMAN_TEXTS[place]
        words |= {'<div class="ggmarkdown">%s</div>' % mark["text"]: '<div class="ggmarkdown">%s</div>' % note for mark in each["marks"] if mark["kind"] == "info"}
    table = dict(languages=["de"], projectLanguage="en", translations={english: [german] for english, german in words.items()})
    return ["<translations>", ' <projecttranslation langcode="en" langname="English"/>', ' <projecttranslation langcode="de" langname="Deutsch"/>',
            " <json>%s</json>" % escape(json.dumps(table, ensure_ascii=False)), "</translations>"]


def write(tour, ids, chart_file, view):
    """`view` gives a small picture of a place"""
    folder = tour + "/skin"; os.makedirs(folder + "/maptiles", exist_ok=True)
    for name, path in ICONS.items():
        file, colour = (name + "_ink", INK) if name == "go" else (name, CREAM)
        with open("%s/%s.svg" % (folder, file), "w") as out:
            print('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path d="%s" fill="none" stroke="%s" stroke-width="%s" stroke-linecap="round" stroke-linejoin="round"/></svg>'
                  % (path, colour, 3 if name in ("go", "about") else 2), file=out)
    Image.open(chart_file).resize(CHART, Image.LANCZOS).save(folder + "/maptiles/Chart_2.jpg", quality=80)
    for place, id in ids.items(): view(place).save("%s/place_picture_%s.jpg" % (folder, id), quality=82)
    variables = dict(panel=("text", "none"), before=("text", ""), card_title=("text", ""), card_text=("text", ""), german=("boolean", "false"), seen=("number", 0), visitor=("text", ""))
    variables |= {"seen_" + place: ("boolean", "false") for place in ids}
    lines = node("skin", node("elements", *marks(), *heading(ids), strip(), chart(), card(), *book(), toolbar()),
                 *(node("variable", name=name, type=kind, initvalue=value) for name, (kind, value) in variables.items()), version=5, width=1280, height=720)
    with open(tour + "/skin.xml", "w") as out: print('<?xml version="1.0" encoding="UTF-8"?>', *lines, sep="\n", file=out)
