"""What happens on the island when a visitor does something. Marks that only scripts need stand here too, by pan and tilt."""
import json
import flag

# name: (what it holds at first, its kind: 0 text, 1 number, 2 true or false)
VARIABLES = dict(heard_of_socks=("false", 2))

# when a place has opened
ON_ARRIVAL = dict(
    cove="checkVariable(heard_of_socks, =, true, show(Sock_hidden));",
    evening="wait(3); show(Supper_hidden);",
)

# (place, title of the mark): the values that the mark gets
ON_MARKS = {
    ("path", "Seven sheep"): dict(scripts=dict(lumo_h_onclose="setTitle('Seven sheep and one visitor');")),
    ("tower", "Washing day"): dict(scripts=dict(lumo_h_onclick="setVariable(heard_of_socks, =, true);")),
    ("evening", "Supper"): dict(id="Supper_hidden"),
    # in the form that older tours use
    ("chart", "The other islander"): dict(scripts=dict(lumo_script="vrscript-onclose: hide(); wait(5); show();")),
}

# on the parquet, which lies 1.62 metres below the eye
TOY = dict(distance=3.7, offsetZ=-1.62, floor=-1.62, angleZ=-22, scale=1.3, brightness=1.25, gravity=True, weight=4, resettimer=4)

MORE_MARKS = dict(
    hall=[dict(kind="model", id="Lighthouse", title="The wooden lighthouse", pan=4, tilt=0, to="lighthouse.glb", target="", text=json.dumps(dict(modeloptions=TOY))),
          dict(kind="info", title="Please do touch", pan=-2.5, tilt=-13, distance=3.7, to="", target="",
               text="<p>The keeper carved it in the winter of 1911. <strong>Pick it up and throw it</strong>: like every lighthouse, it knows the way home.</p>")],
    tower=[dict(kind="info", title="As it looked in 1871", pan=13.7, tilt=10.8, to="", target="",
                text="<p>For its first photograph the tower had to keep still for <strong>eight minutes</strong>. It has kept up the habit.</p>",
                scripts=dict(lumo_h_onenter="panoGrayscale(true);", lumo_h_onexit="panoGrayscale(false);"))],
    gallery=[dict(kind="horn", title="The fog horn, far out", pan=-157, tilt=1.2, to="foghorn.ogg", target="", text="")],
    cove=[dict(kind="info", id="Sock_hidden", title="Something in the water", pan=78, tilt=-7, to="", target="",
               text="<p>It went under just as you looked. It was striped, and <strong>about the size of a foot</strong>.</p><p>Four to go.</p>")],
)

# what is drawn over a place
DECOR = dict(
    path=dict(pinned=[flag.standing(-1.5, -.9, 6.1)]),
    tower=dict(pinned=[flag.standing(-9, -3.6, 27)]),
    evening=dict(pinned=[flag.standing(-1.5, -.9, 6.1, "flag-evening.webp")],
                 flares=[dict(id="Sun", pan=54, tilt=3.4, type=1, color="0xffd9a0", alpha=70, blinding=15)]),
)

# Marks show the place they lead to on a card; on the chart they are round pictures of it.
TOUR_TAGS, MORE_TAGS = "preview=3", dict(chart="|preview=2")


def scripted(place, node):
    """the node of a place with its scripts, decoration and additional marks"""
    marks = [mark | ON_MARKS.get((place, mark["title"]), {}) for mark in node["marks"]] + MORE_MARKS.get(place, [])
    return node | DECOR.get(place, {}) | dict(marks=marks, tags=node["tags"] + MORE_TAGS.get(place, ""),
                                              scripts=dict(lumo_n_onstart=ON_ARRIVAL[place]) if place in ON_ARRIVAL else {})
