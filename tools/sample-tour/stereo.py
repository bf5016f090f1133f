#!/usr/bin/python3
"""Gives the hall its depth all around, once after it was rendered: stereo.py FACES
It is drawn from two places side by side, which are a visitor's eyes only while he looks ahead. Whoever turns takes his eyes
along: behind him they have changed places. So each direction is taken from the place that is nearer to where the eye is
then, and shifted by what remains, as far as the hall's walls ask for."""
import sys
import numpy as np
from PIL import Image
from tiles import Cube, directions

EYES_APART = .063
WALLS = np.array([[-4.15, -1.62, -10.3], [4.85, 4.78, 15.7]])  # from where one stands in hall.py: to the right, up, ahead
SEAM = .15  # width of the soft transition between two places at the visitor's sides


def eye_at(right, way):
    """the position of an eye that is this far to the right in a head that looks this way. Straight up and down, both eyes are in the same place"""
    return right * np.stack([way[..., 2], 0 * way[..., 1], -way[..., 0]], -1)


def face_of(right, face, side, cubes):
    way = np.stack(directions(face, side), -1); way /= np.linalg.norm(way, axis=-1, keepdims=True)
    eye = eye_at(right, way)
    wall = eye + way * ((np.where(way > 0, WALLS[1], WALLS[0]) - eye) / way).min(-1, keepdims=True)
    from_left, from_right = (np.asarray(cube.along(*np.moveaxis(wall - (x, 0, 0), -1, 0))) for x, cube in cubes)
    share = (.5 + .5 * eye[..., :1] / (abs(right) * SEAM)).clip(0, 1)
    return Image.fromarray((from_left * (1 - share) + from_right * share).round().astype(np.uint8))


def main(faces):
    eyes = ((-EYES_APART / 2, "l"), (EYES_APART / 2, ""))
    cubes = [(x, Cube(faces, "hall", name)) for x, name in eyes]; side = len(cubes[0][1].faces[0])
    for _, cube in cubes:  # a shift by half a pixel must not blur them
        cube.faces = [np.asarray(Image.fromarray(face.astype(np.uint8)).resize((2 * side, 2 * side), Image.LANCZOS)) for face in cube.faces]
    for right, name in eyes:
        for face in range(6): face_of(right, face, side, cubes).save("%s/hall_%d%s.jpg" % (faces, face, name), quality=95)


if __name__ == "__main__": main(sys.argv[1])
