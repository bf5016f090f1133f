"""Writes places as Pano2VR does."""
import json
from xml.sax.saxutils import quoteattr
from tiles import levels

TILE, OVERLAP = 510, 1
HEAD = '<?xml version="1.0" encoding="UTF-8"?>'
SKINS = dict(go="ht_node", info="ht_info", picture="ht_image", film="ht_video_file", document="ht_pdf", link="ht_url", command="ht_command", model="ht_model",
             horn="ht_audio")
AREA = dict(background=1, backgroundalpha=.15, backgroundcolor="0xffcb47", border=1, borderalpha=1, bordercolor="0xffcb47")
LABEL = dict(enabled=1, width=180, height=20, wordwrap=0, textcolor="0xffffff", textalpha=1, background=1, backgroundalpha=1, backgroundcolor="0x10272e",
             border=0, borderalpha=1, bordercolor="0x557780", borderradius=12)


def tag(name, close="/", /, **values):
    return "<%s%s%s>" % (name, "".join(" %s=%s" % (key, quoteattr(str(value))) for key, value in values.items()), close)


def element(name, children, /, **values):
    """the lines of an XML element"""
    return [tag(name, "", **values), *(" " + line for line in children), "</%s>" % name] if children else [tag(name, **values)]


def properties(values):
    return [tag("custompropertyvalue", variablename=name, value=value) for name, value in values.items()]


def hotspot(number, mark, ids, media):
    to = dict(go="{%s}" % ids.get(mark["to"]), picture=media + mark["to"], film=media + mark["to"], document=media + mark["to"], horn=media + mark["to"],
              model=media + mark["to"], question=mark["to"] and media + mark["to"]).get(mark["kind"], mark["to"])
    text = '<div class="ggmarkdown">%s</div>' % mark["text"] if "<" in mark["text"] else mark["text"]
    target = "_blank" if mark["kind"] == "link" else mark["target"]
    values = dict(skinid=mark.get("skin") or SKINS[mark["kind"]], title=mark["title"], description=text, url=to, target=target, distance=mark.get("distance", 9))
    scripts = properties(mark.get("scripts", {}))
    if "area" not in mark: return element("hotspot", scripts, id=mark.get("id", "Point%02d" % number), pan=mark["pan"], tilt=mark["tilt"], **values)
    return element("polyhotspot", [tag("vertex", pan=pan, tilt=tilt) for pan, tilt in mark["area"]] + scripts, id=mark.get("id", "Area%02d" % number), **values, **AREA)


def sounds(node, media):
    """the sounds of a place: the sea is heard everywhere and continues from place to place, those that wait for a button too are heard everywhere, the others come from their own direction"""
    yield tag("sound", "", id="Sea", mode=0, loop=0, level=node["sea"], nodechangekeep=1) + tag("source", url=media + "sea.ogg") + "</sound>"
    for id, file in node.get("waiting", {}).items(): yield tag("sound", "", id=id, mode=1, loop=-1, level=.8) + tag("source", url=media + file) + "</sound>"
    for mark in node["marks"]:
        if mark["kind"] == "sound":
            yield tag("sound", "", id=mark["title"], mode=3, loop=0, level=.6, ambientlevel=.12, pan=mark["pan"], tilt=mark["tilt"], pansize=40, tiltsize=60,
                      field=160) + tag("source", url=media + mark["to"]) + "</sound>"


def decor(node, media):
    for flare in node.get("flares", ()): yield tag("lensflare", **flare)
    for picture in node.get("pinned", ()):
        values = {key: value for key, value in picture.items() if key != "file"}
        yield tag("image", "", **values, stretch=1, rotx=0, roty=0, rotz=0, clickmode=0) + tag("source", url=media + picture["file"]) + "</image>"


def tiled(folder, face, kind, size, **more):
    """pictures in several resolutions; `face` is how the folder of a face is called"""
    sizes = levels(*size)
    return element("input", [*(tag("level", width=w, height=h, preload=int((w, h) == sizes[-1]), predecode=0) for w, h in sizes), tag("preview", color="0x808080")],
                   leveltileurl="%s/%s/l_%%l/c_%%x/tile_%%y.%s" % (folder, face, kind), leveltilesize=TILE, overlap=OVERLAP, levelbias="0.400", levelbiashidpi="1.000",
                   levelingpitch=0, levelingroll=0, width=size[0], height=size[1], prev0url=folder + "/preview.jpg", **more)


def panorama(place, node, ids, pictures, media="media/"):
    """`ids` names the node of each place; `pictures` are the lines of its input"""
    flat = "flat" in node; pan, tilt, fov = node["start"]
    reach = dict(pan=50, tilt=50, fov=68) if flat else dict(pan=360, tilt=90, fov=110)
    about, marks = {key: node[key] for key in ("title", "tags", "latitude", "longitude")}, [m for m in node["marks"] if m["kind"] != "sound"]
    return element("panorama", [
        *pictures,
        *element("view", [tag("start", pan=pan, tilt=tilt, fov=fov), tag("min", pan=-50 if flat else 0, tilt=-reach["tilt"], fov=12), tag("max", **reach)],
                 fovmode=0, pannorth=node["north"]),
        *element("userdata", properties(node.get("scripts", {})) + node.get("on_maps", []), **about, description=node["text"], author="The keeper", copyright="Part of Lumora",
                 datetime="", source="", info="", comment="", nodeid=ids[place], customnodeid=place),
        *element("hotspots", [tag("label", **LABEL), tag("polystyle", mode=2, handcursor=1, **AREA),
                              *(line for i, mark in enumerate(marks, 1) for line in hotspot(i, mark, ids, media))], width=180, height=20, wordwrap=1),
        *element("media", [*sounds(node, media), *decor(node, media)]),
        tag("transition", enabled=1, type="crossdissolve", transitiontime=1, zoomin=0, zoomout=0, blendcolor="0x000000"),
        tag("control", simulatemass=1, lockedmouse=0, lockedkeyboard=0, dblclickfullscreen=0, invertmouse=1, invertcontrol=1, rubberband=0, sensitivity=8),
    ], id=ids[place])


def write(folder, title, text, lines, preview, tags="", translations=()):
    """the tour of these lines, which begins at its first node, with its information file and its picture"""
    master = element("masternode", [tag("userdata", title=title, author="The keeper", copyright="Part of Lumora", tags=tags, comment="", description=text), *translations])
    tour = element("tour", lines + master, start="node1", apprev=20995, appversion="7.1.9", title=title, preview="preview.jpg", hassounds=1)
    with open(folder + "/pano.xml", "w") as file: print(HEAD, *tour, sep="\n", file=file)
    preview.save(folder + "/preview.jpg", quality=85)
    with open(folder + "/gginfo.json", "w") as file:
        json.dump(dict(version=1, type="panorama", configuration="pano.xml", preview=dict(img="preview.jpg", width=preview.width, height=preview.height)), file, indent=1)
