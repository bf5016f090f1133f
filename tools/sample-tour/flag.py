"""The flag between the tower and the cottage: the one thing on the island that is drawn over the places, since it moves."""
import math
import numpy as np
from PIL import Image, ImageDraw

WIDE, HIGH, FINE, FRAMES = 256, 512, 3, 20
RED, WHITE, POLE = (214, 58, 48), (240, 236, 226), (226, 222, 212)


def cloth(phase):
    """red and white in quarters, with a swallow's tail; a wave runs from the pole to its end"""
    y, x = np.mgrid[:HIGH * FINE, :WIDE * FINE] / FINE
    along = (x - WIDE / 2 - 3) / 120
    wave = 2 * math.pi * (1.5 * along - phase) + y / 60
    down = (y - 16 - 7 * along * np.sin(wave) - 10 * along ** 2) / 74
    inside = (along > 0) & (down > 0) & (down < 1) & (along < .78 + .44 * abs(down - .5))
    colour = np.where(((along > .39) != (down > .5))[..., None], WHITE, RED)
    light = .86 + .14 * np.cos(wave) * np.clip(3 * along, 0, 1)
    return Image.fromarray(np.dstack([colour * light[..., None], 255 * inside]).astype(np.uint8))


def frame(phase, light):
    picture = cloth(phase); draw, middle = ImageDraw.Draw(picture), WIDE * FINE / 2
    for left, right, shade in ((-1, 1, .66), (-1, .3, 1)):
        corners = (2.4 * left, 10), (2.4 * right, 10), (4 * right, HIGH), (4 * left, HIGH)
        draw.polygon([(middle + x * FINE, y * FINE) for x, y in corners], fill=tuple(int(c * shade) for c in POLE))
    draw.ellipse((middle - 5 * FINE, 2 * FINE, middle + 5 * FINE, 12 * FINE), fill=(222, 176, 72))
    lit = np.asarray(picture) * (*light, 1)
    return Image.fromarray(lit.astype(np.uint8)).resize((WIDE, HIGH), Image.LANCZOS)


def write(folder):
    for name, light in (("flag", (1, 1, 1)), ("flag-evening", (.42, .3, .24))):
        first, *others = (frame(i / FRAMES, light) for i in range(FRAMES))
        first.save("%s/%s.webp" % (folder, name), save_all=True, append_images=others, duration=60, loop=0, quality=85)


def standing(pan, foot, top, file="flag.webp"):
    """the values of a picture whose pole reaches from one tilt to another"""
    fov = 2 * math.degrees(math.atan(math.tan(math.radians(top - foot) / 2) * WIDE / HIGH))
    return dict(id="Flag", file=file, pan=pan, tilt=round((foot + top) / 2, 3), fov=round(fov, 3), width=WIDE, height=HIGH)
