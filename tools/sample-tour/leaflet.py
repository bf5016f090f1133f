#!/usr/bin/python3
"""The island's leaflet of three pages, from the keeper's paintings: leaflet.py FILE.pdf"""
import os, subprocess, sys, textwrap
from PIL import Image, ImageDraw, ImageFont, ImageOps

WIDE, HIGH, MARGIN, PICTURE = 840, 1190, 72, 640
PAGES = [
    ("sunset", "Lighthouse Point", "One tower, one cove, one garden and seven sheep. You can walk round it in twenty minutes. Most visitors take all day."),
    ("chart", "Finding your way", "The cliff path leads to the tower, the steps lead to the cove, and everything else leads to the long hall. If your feet are wet, turn round."),
    ("boat", "The boat home", "She leaves at four, or when the skipper has finished his tea. Please take your litter with you, and leave the socks."),
]


def font(name, size): return ImageFont.truetype(subprocess.check_output(["fc-match", "-f", "%{file}", name], text=True), size)


def page(picture, heading, text):
    sheet = Image.new("RGB", (WIDE, HIGH), "white"); pen = ImageDraw.Draw(sheet)
    sheet.paste(ImageOps.fit(Image.open("%s/pictures/%s.jpg" % (os.path.dirname(os.path.abspath(__file__)), picture)), (WIDE, PICTURE)))
    pen.text((MARGIN, PICTURE + 60), heading, "#10272e", font("Clear Sans:bold", 64))
    pen.text((MARGIN, PICTURE + 170), textwrap.fill(text, 38), "#10272e", font("Clear Sans", 38), spacing=16)
    return sheet


first, *others = (page(*words) for words in PAGES)
first.save(sys.argv[1], save_all=True, append_images=others, resolution=144, quality=85, title=PAGES[0][1])
