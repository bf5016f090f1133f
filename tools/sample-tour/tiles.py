"""Looks around in the faces of a place, and cuts them into tiles."""
import math, os
import numpy as np
from PIL import Image


def directions(face, side, margin=0):
    """the directions of a face's pixels, and of this many around it: x to the right, y up, z ahead"""
    down, right = np.mgrid[-margin:side + margin, -margin:side + margin] + .5 - side / 2; ahead = np.full(right.shape, side / 2)
    return ((right, -down, ahead), (ahead, -down, -right), (-right, -down, -ahead), (-ahead, -down, right), (right, ahead, down), (right, -ahead, -down))[face]


class Cube:
    """the six faces of a place"""

    def __init__(self, folder, place, eye=""):
        self.faces = [np.asarray(Image.open("%s/%s_%d%s.jpg" % (folder, place, f, eye)), np.float32) for f in range(6)]

    def view(self, pan, tilt, fov, width, height):
        """what one sees there; pan to the left, fov from top to bottom"""
        far = height / 2 / math.tan(math.radians(fov / 2)); v, u = np.mgrid[0:height, 0:width]
        x, y, z = u + .5 - width / 2, height / 2 - v - .5, np.full(u.shape, far)
        t, p = math.radians(tilt), -math.radians(pan)
        y, z = y * math.cos(t) + z * math.sin(t), z * math.cos(t) - y * math.sin(t)
        x, z = x * math.cos(p) + z * math.sin(p), z * math.cos(p) - x * math.sin(p)
        return self.along(x, y, z)

    def all_around(self, width):
        """equirectangular, with straight ahead in its middle"""
        down, right = (np.mgrid[0:2 * width, 0:4 * width] + .5) * math.pi / 2 / width
        return self.along(-np.sin(right) * np.sin(down), np.cos(down), -np.cos(right) * np.sin(down)).reduce(4)

    def wider(self, face, margin):
        """a face with this many pixels of its neighbours around it"""
        return self.along(*directions(face, len(self.faces[0]), margin))

    def along(self, x, y, z):
        """the picture of these directions: x to the right, y up, z ahead"""
        seen = np.zeros((*x.shape, 3), np.float32)
        for face, (ahead, right, down) in zip(self.faces, ((z, x, -y), (x, -z, -y), (-z, -x, -y), (-x, z, -y), (y, x, z), (-y, x, -z))):
            mine = (ahead > 0) & (np.maximum(abs(right), abs(down)) <= ahead * 1.000001); side = len(face)
            a, b = (((c[mine] / ahead[mine] + 1) * side / 2 - .5).clip(0, side - 1.001) for c in (right, down))
            i, j = a.astype(int), b.astype(int); a, b = (a - i)[:, None], (b - j)[:, None]
            seen[mine] = (face[j, i] * (1 - a) + face[j, i + 1] * a) * (1 - b) + (face[j + 1, i] * (1 - a) + face[j + 1, i + 1] * a) * b
        return Image.fromarray(seen.round().astype(np.uint8))


def levels(width, height):
    """the sizes of all levels, from the largest down; each is half as large as the one before"""
    sizes = [(width, height)]
    while max(sizes[-1]) >= 600: sizes.append(((sizes[-1][0] + 1) // 2, (sizes[-1][1] + 1) // 2))
    return sizes


def save(picture, path):
    os.makedirs(os.path.dirname(path), exist_ok=True)
    picture.save(path, **dict(quality=62, method=6) if path.endswith(".webp") else dict(quality=66, optimize=True))


def cut(source, address, sizes, side, overlap):
    """One face into tiles. Each tile has `overlap` more pixels on every side; at the end of the face, the last pixel is repeated.
    In the address {level}, {column} and {row} count from 0, {Level}, {Column} and {Row} from 1; the smallest level is the first."""
    face = Image.open(source).convert("RGB")
    for level, (width, height) in enumerate(sorted(sizes)):
        pixels = np.asarray(face if width == face.width else face.resize((width, height), Image.LANCZOS))
        pixels = np.pad(pixels, ((overlap, overlap), (overlap, overlap), (0, 0)), "edge")
        for column, x in enumerate(range(0, width, side)):
            for row, y in enumerate(range(0, height, side)):
                tile = pixels[y:min(y + side, height) + 2 * overlap, x:min(x + side, width) + 2 * overlap]
                save(Image.fromarray(tile), address.format(level=level, column=column, row=row, Level=level + 1, Column=column + 1, Row=row + 1))
