#!/usr/bin/python3
"""The day goes by on the cliff path, once as a flat film and once all around: films.py FACES TOURS"""
import math, os, subprocess, sys
import numpy as np
from PIL import Image
from tiles import Cube


def ease(part): return (1 - math.cos(math.pi * min(max(part, 0), 1))) / 2


def write(path, frames, size, rate, quality, sound=()):
    os.makedirs(os.path.dirname(path), exist_ok=True)
    ffmpeg = subprocess.Popen(["ffmpeg", "-v", "error", "-y", "-f", "rawvideo", "-pix_fmt", "rgb24", "-s", "%dx%d" % size, "-r", str(rate), "-i", "-", *sound,
                               "-vf", "scale=out_color_matrix=bt709", "-colorspace", "bt709", "-c:v", "libx264", "-preset", "slow", "-crf", str(quality),
                               "-pix_fmt", "yuv420p", "-fflags", "+bitexact", "-movflags", "+faststart", path], stdin=subprocess.PIPE)
    for frame in frames: ffmpeg.stdin.write(frame.tobytes())
    ffmpeg.stdin.close()
    if ffmpeg.wait(): sys.exit("ffmpeg could not write " + path)


def flat(day, evening, media, size=(960, 540), rate=24, seconds=10):
    """from the lighthouse over to the setting sun, with the sea's sound"""
    def frame(part):
        view = (4 + 30 * ease(part), 4, 46 + 8 * ease(part), *size)
        return Image.blend(day.view(*view), evening.view(*view), ease(2 * part - .5))
    sound = ["-i", media + "/sea.ogg", "-af", "afade=in:d=1,afade=out:st=%d:d=1" % (seconds - 1), "-t", str(seconds), "-c:a", "aac", "-b:a", "64k"]
    write(media + "/evening-comes.mp4", (frame(i / (rate * seconds)) for i in range(rate * seconds)), size, rate, 26, sound)


def around(day, evening, path, size=(2560, 1280), rate=10, seconds=8):
    """the film's end fits its beginning, so that it can repeat"""
    down, right = np.mgrid[0:size[1], 0:size[0]] + .5
    yaw, pitch = (2 * right / size[0] - 1) * math.pi, (.5 - down / size[1]) * math.pi
    day, evening = (cube.along(np.sin(yaw) * np.cos(pitch), np.sin(pitch), np.cos(yaw) * np.cos(pitch)) for cube in (day, evening))
    parts = (i / (rate * seconds) for i in range(rate * seconds))
    write(path, (Image.blend(day, evening, ease(1.5 * (1 - abs(2 * part - 1)) - .25)) for part in parts), size, rate, 29)


def main(faces, tours):
    day, evening = Cube(faces, "path"), Cube(faces, "evening")
    flat(day, evening, tours + "/lighthouse-point/media")
    around(day, evening, tours + "/a-day-goes-by/videos/day.mp4")


if __name__ == "__main__": main(*sys.argv[1:])
