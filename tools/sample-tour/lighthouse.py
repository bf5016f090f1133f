#!/usr/bin/python3
"""The keeper's wooden lighthouse, which visitors may throw about, as a glTF file: lighthouse.py FILE.glb
In metres, with y up and its door towards z. Paint and stone are pictures; shade in the corners lies in its vertices."""
import io, json, math, struct, sys
import numpy as np
from PIL import Image, ImageDraw, ImageFilter

TAU, FOOT, DECK = math.tau, .19, .86
chance = np.random.default_rng(1871)


def linear(*colour): return [(c / 255) ** 2.2 for c in colour]
def wide(height): return .150 - .052 * (height - FOOT) / (DECK - FOOT)


# ---------------------------------------------------------------- pictures

def clouds(size, coarse):
    """noise from 0 to 1 that repeats without a seam"""
    waves = np.fft.fft2(chance.normal(size=size)); y, x = np.meshgrid(*map(np.fft.fftfreq, size), indexing="ij")
    noise = np.fft.ifft2(waves / (np.hypot(x, y) + 1 / coarse) ** 1.6).real
    return (noise - noise.min()) / np.ptp(noise)


def masonry(size=512, rows=20, around=16):
    """the tower's paint, and the slopes of its stones"""
    joints = Image.new("L", (size, size), 255); pen = ImageDraw.Draw(joints); high, long = size / rows, size / around
    for row in range(rows):
        pen.line([0, row * high, size, row * high], 0, 2)
        for i in range(around + 1): x = (i + row % 2 / 2) * long; pen.line([x, row * high, x, (row + 1) * high], 0, 2)
    stones = np.asarray(joints.filter(ImageFilter.GaussianBlur(1.2)), float) / 255
    band = (np.arange(size) // high >= 6) & (np.arange(size) // high < 13)
    paint = np.where(band[:, None, None], (188, 38, 32), (240, 235, 224)) * ((.86 + .14 * stones) * (.9 + .1 * clouds((size, size), 40)))[..., None]
    down, right = np.gradient(stones * 1.1 + clouds((size, size), 12) * 1.5); normal = np.dstack([-right, down, np.ones_like(down)])
    return paint, (normal / np.linalg.norm(normal, axis=2, keepdims=True) + 1) * 127.5


def walnut(size=256):
    grain = np.sin(np.arange(size)[:, None] * TAU * 14 / size + clouds((size, size), 90) * 16) * .5 + .5
    return np.array((74, 42, 24)) + np.array((40, 26, 14)) * grain[..., None]


def jpeg(pixels):
    file = io.BytesIO(); Image.fromarray(pixels.clip(0, 255).astype(np.uint8)).save(file, "JPEG", quality=84); return file.getvalue()


# ---------------------------------------------------------------- shapes

class Shapes:
    """triangles, grouped by the name of their material"""

    def __init__(self): self.looks = {}

    def sheet(self, look, points, places=None, tints=1):
        """adds a smooth surface from rows of points"""
        rows, columns, _ = points.shape; closed = np.allclose(points[:, 0], points[:, -1]) and columns > 2
        along = np.gradient(points, axis=1)
        if closed: along[:, 0] = along[:, -1] = (points[:, 1] - points[:, -2]) / 2
        normals = np.cross(along, np.gradient(points, axis=0)); normals /= np.linalg.norm(normals, axis=2, keepdims=True) + 1e-20
        places = np.zeros((rows, columns, 2)) if places is None else places
        vertices, corners = self.looks.setdefault(look, ([], [])); first = sum(map(len, vertices))
        vertices.append(np.dstack([points, normals, places, np.broadcast_to(tints, points.shape)]).reshape(-1, 11))
        for i in (first + row * columns + column for row in range(rows - 1) for column in range(columns - 1)):
            corners += [i, i + 1, i + columns, i + 1, i + columns + 1, i + columns]

    def lathe(self, look, outline, sides=48, shade=1, at=(0, 0, 0), smooth=True):
        """an outline of (radius, height), turned about y"""
        if not smooth:
            for edge in zip(outline, outline[1:]): self.lathe(look, edge, sides, shade, at)
            return
        radius, height = np.array(outline, float).T[..., None]; turn = np.linspace(0, TAU, sides + 1)[None]; radius = np.maximum(radius, 1e-4)
        points = np.dstack([radius * np.sin(turn), height + 0 * turn, radius * np.cos(turn)]) + at
        places = np.dstack([turn / TAU + 0 * height, (DECK - height) / (DECK - FOOT) + 0 * turn]) if look == "tower" else points[..., ::2] * 1.6 + height[..., None]
        self.sheet(look, points, places, np.reshape(shade, (-1, 1, 1)))

    def ball(self, look, at, radius): self.lathe(look, [(radius * math.sin(a), -radius * math.cos(a)) for a in np.linspace(0, math.pi, 8)], 14, at=at)
    def ring(self, look, radius, height, thick): self.lathe(look, [(radius + thick * math.cos(a), height + thick * math.sin(a)) for a in np.linspace(0, TAU, 7)], 40)

    def posts(self, look, count, radius, low, high, thick):
        for a in np.arange(.5, count) * TAU / count: self.lathe(look, [(thick, low), (thick, high)], 6, at=(radius * math.sin(a), 0, radius * math.cos(a)))

    def box(self, look, middle, size, turn=0, shade=1):
        """turned about the tower's axis"""
        c, s = math.cos(turn), math.sin(turn); spin = np.array([[c, 0, -s], [0, 1, 0], [s, 0, c]])
        for axis in range(3):
            for side in (-1, 1):
                face = np.array([[np.roll((side, side * a, b), axis) for a in (-1, 1)] for b in (-1, 1)])
                self.sheet(look, (face * np.array(size) / 2 + middle) @ spin, tints=shade)


def island(shapes):
    """a turned foot of walnut, a sea of resin, and a rock with a lawn"""
    shapes.lathe("walnut", [(0, 0), (.335, 0), (.34, .006), (.34, .022), (.325, .03), (.318, .05), (.325, .058), (.305, .058), (.305, .04)], 64, smooth=False)
    shapes.ring("brass", .328, .030, .005)
    shapes.lathe("sea", [(.307, .05), (.27, .05), (.22, .05)], 64, shade=(.8, 1, 2.4))
    rows, sides = 22, 72; up = np.linspace(0, 1, rows)[:, None]; turn = np.linspace(0, TAU, sides + 1)[None]
    crags, patches = (np.pad(clouds((rows, sides), coarse), ((0, 0), (0, 1)), "wrap") for coarse in (7, 5))
    cliff = np.interp(up, (0, .6, .75, 1), (.255, .222, .2, .12)) + (crags - .5) * np.interp(up, (0, .6, .9), (.085, .075, 0))
    height = np.interp(up, (0, .6, .75, 1), (.045, .165, .186, FOOT + .002)) + 0 * turn
    lawn = np.clip((up + (patches - .5) * .3 - .6) * 12, 0, 1)[..., None]
    rock = np.array(linear(150, 128, 104)) * ((.25 + crags * 1.1) * np.interp(up, (0, .2), (.35, 1)))[..., None]
    grass = np.array(linear(112, 140, 52)) * ((.6 + .7 * patches) * np.interp(up, (.82, .93), (1, .45)))[..., None]
    shapes.sheet("ground", np.dstack([cliff * np.sin(turn), height, cliff * np.cos(turn)]), tints=(rock * (1 - lawn) + grass * lawn).clip(0, 1))
    for i in range(7): shapes.box("stone", (0, (FOOT + .045 - i * .02) / 2, .185 + i * .0155), (.066, FOOT - .045 - i * .02 + .012, .02), shade=1 - i * .06)


def tower(shapes):
    shapes.lathe("stone", [(.168, FOOT - .01), (.168, FOOT + .022), (wide(FOOT), FOOT + .032)], smooth=False)
    heights = (FOOT, FOOT + .08, .5, DECK - .14, DECK - .045)
    shapes.lathe("tower", [(wide(h), h) for h in heights], 64, shade=(.6, 1, 1, 1, .62))
    shapes.lathe("white", [(wide(DECK - .045) + r, DECK + h) for r, h in ((0, -.05), (.006, -.035), (.02, -.02), (.042, -.012))], shade=(.6, .6, .7, .8))
    shapes.box("white", (0, FOOT + .068, .150), (.092, .136, .05)); shapes.box("stone", (0, FOOT + .141, .153), (.108, .012, .062))
    shapes.box("iron", (0, FOOT + .062, .1745), (.062, .112, .003))
    for x in (-.019, 0, .019): shapes.box("door", (x, FOOT + .061, .176), (.017, .104, .004))
    shapes.ball("brass", (.02, FOOT + .06, .181), .0045)
    for height, turn in ((.50, 0), (.71, 0), (.39, 2.1), (.61, 2.1), (.39, -2.1), (.61, -2.1)):
        out = wide(height)
        shapes.box("white", (0, height, out - .002), (.046, .068, .014), turn); shapes.box("stone", (0, height - .037, out + .003), (.054, .007, .018), turn)
        for x in (-.0085, .0085):
            for y in (-.014, .014): shapes.box("pane", (x, height + y, out + .005), (.014, .025, .002), turn)


def lantern(shapes):
    shapes.lathe("iron", [(.14, DECK - .013), (.156, DECK - .011), (.156, DECK), (0, DECK)], smooth=False)
    shapes.posts("brass", 16, .147, DECK, DECK + .06, .0032); shapes.ring("brass", .147, DECK + .06, .0048); shapes.ring("brass", .147, DECK + .03, .003)
    shapes.lathe("red", [(.078, DECK), (.078, DECK + .04), (.083, DECK + .046), (0, DECK + .046)], smooth=False)
    shapes.lathe("glass", [(.073, DECK + .046), (.073, DECK + .15)], 32); shapes.posts("iron", 8, .074, DECK + .046, DECK + .15, .0035)
    shapes.lathe("brass", [(.034, DECK + .046), (.022, DECK + .064)], 20)
    shapes.lathe("lens", [(.022 + .018 * math.sin(math.pi * (i + .5) / 11) + i % 2 * .003, DECK + .064 + i * .0075) for i in range(11)], 24)
    shapes.lathe("red", [(0, DECK + .15), (.094, DECK + .148), (.094, DECK + .157), (.082, DECK + .159)], smooth=False)
    shapes.lathe("red", [(.083 * math.cos(a) ** 1.25, DECK + .158 + .066 * math.sin(a)) for a in np.linspace(0, 1.42, 9)] + [(.008, DECK + .24)])
    shapes.ball("brass", (0, DECK + .25, 0), .015); shapes.lathe("brass", [(.004, DECK + .25), (.003, DECK + .31), (0, DECK + .325)], 8)
    shapes.box("brass", (0, DECK + .295, 0), (.075, .005, .004), .4); shapes.box("brass", (-.03, DECK + .295, 0), (.022, .02, .003), .4)


# ---------------------------------------------------------------- the file

def look(colour=(255, 255, 255), rough=.6, metal=0, opacity=1, picture=None, **more):
    surface = dict(baseColorFactor=[*linear(*colour), opacity], roughnessFactor=rough, metallicFactor=metal)
    if picture is not None: surface["baseColorTexture"] = dict(index=picture)
    return dict(pbrMetallicRoughness=surface, **more, **dict(alphaMode="BLEND") if opacity < 1 else {})


LOOKS = dict(
    tower=look(rough=.5, picture=0, normalTexture=dict(index=1)), walnut=look(rough=.3, picture=2), ground=look(rough=.9), sea=look((22, 104, 116), .15),
    white=look((236, 231, 220)), stone=look((158, 148, 134), .85), red=look((188, 38, 32), .3), iron=look((38, 42, 46), .4), door=look((30, 104, 110), .4),
    brass=look((250, 204, 120), .38, .75), pane=look((20, 30, 38), .12), glass=look((210, 232, 236), .08, opacity=.18),
    lens=look((255, 214, 130), .2, emissiveFactor=[1, .66, .24]))


def glb(shapes, pictures):
    body, views, accessors, primitives = bytearray(), [], [], []

    def view(data):
        views.append(dict(buffer=0, byteOffset=len(body), byteLength=len(data))); body.extend(data + b"\0" * (-len(data) % 4)); return len(views) - 1

    def accessor(values, kind, component=5126, **more):
        accessors.append(dict(bufferView=view(values.tobytes()), componentType=component, count=len(values), type=kind, **more)); return len(accessors) - 1

    for name, (vertices, corners) in shapes.looks.items():
        rows = np.vstack(vertices).astype("<f4"); points = rows[:, :3]; tints = np.c_[rows[:, 8:] / max(1, rows[:, 8:].max()), np.ones(len(rows))].astype("<f4")
        inputs = dict(POSITION=accessor(points, "VEC3", min=points.min(0).tolist(), max=points.max(0).tolist()), NORMAL=accessor(rows[:, 3:6], "VEC3"))
        if "baseColorTexture" in LOOKS[name]["pbrMetallicRoughness"]: inputs["TEXCOORD_0"] = accessor(rows[:, 6:8], "VEC2")
        if tints.min() < 1: inputs["COLOR_0"] = accessor(tints, "VEC4")
        primitives.append(dict(attributes=inputs, indices=accessor(np.array(corners, "<u2"), "SCALAR", 5123), material=list(LOOKS).index(name)))
    images = [dict(bufferView=view(jpeg(picture)), mimeType="image/jpeg") for picture in pictures]
    text = json.dumps(dict(asset=dict(version="2.0", copyright="Part of Lumora"), scene=0, scenes=[dict(nodes=[0])], nodes=[dict(name="Lighthouse", mesh=0)],
                           meshes=[dict(primitives=primitives)], materials=[values | dict(name=name) for name, values in LOOKS.items()], images=images,
                           textures=[dict(source=i) for i in range(len(images))], accessors=accessors, bufferViews=views, buffers=[dict(byteLength=len(body))])).encode()
    text += b" " * (-len(text) % 4)
    return struct.pack("<4sIII4s", b"glTF", 2, 28 + len(text) + len(body), len(text), b"JSON") + text + struct.pack("<I4s", len(body), b"BIN") + body


def write(path):
    shapes = Shapes(); island(shapes); tower(shapes); lantern(shapes)
    with open(path, "wb") as file: file.write(glb(shapes, [*masonry(), walnut()]))


if __name__ == "__main__": write(sys.argv[1])
