#!/usr/bin/env python3
"""Draws and composes the tour's media into this folder. Needs cjpeg (libjpeg-turbo-progs)."""
import math
import pathlib
import struct
import subprocess
import wave

FOLDER = pathlib.Path(__file__).parent
INK, TEAL, AMBER, CORAL, CARD = (31, 42, 60), (31, 122, 128), (232, 163, 61), (212, 87, 59), (239, 233, 220)


def mix(a, b, share):
    share = min(max(share, 0), 1)
    return tuple(x + (y - x) * share for x, y in zip(a, b))


PAIRS = [(CARD, CORAL), (CARD, TEAL), (CARD, INK), (TEAL, CORAL)]
MILL = [CARD, CORAL, TEAL, INK] + [mix(a, b, step / 4) for a, b in PAIRS for step in (1, 2, 3)]
PAGES = [bytes.fromhex(color) for color in "FBF8F1 667080 B9B2A2 DDD5C2 F2B95E D48F28 CFE3E2 98A4B8".split()]


def landscape(name, zenith, horizon, sun, sun_color, far, near):
    width, height = 432, 192
    pixels = bytearray()
    for y in range(height):
        for x in range(width):
            distance = math.dist((x, y), sun)
            color = mix(zenith, horizon, y / 125)
            color = mix(color, sun_color, 0.45 * math.exp(-distance / 55))
            color = mix(color, sun_color, 24.5 - distance)
            for hill in range(4):
                ridge = 108 + 20 * hill + (13 - hill) * math.sin(x / (47 + 13 * hill) + 2.1 * hill + 1)
                ridge += 4 * math.sin(x / (19 + 9 * hill) + hill)
                color = mix(color, mix(far, near, hill / 3), y - ridge)
            pixels += bytes(round(part) for part in color)
    found = [tuple(pixels[i:i + 3]) for i in range(0, len(pixels), 3)]
    subprocess.run(["cjpeg", "-quality", "92", "-sample", "1x1", "-optimize", "-outfile", FOLDER / name],
                   input=b"P6 %d %d 255\n" % (width, height) + pixels, check=True)
    return found


def mill_color(x, y, turn):
    """What lies at a point of the windmill whose sails have made this part of a quarter turn."""
    x, y = x - 48, y - 42
    if math.hypot(x, y) < 3.5:
        return INK
    for sail in range(4):
        angle = (sail + turn) * math.pi / 2
        along, across = x * math.cos(angle) + y * math.sin(angle), y * math.cos(angle) - x * math.sin(angle)
        if 0 < along < 39 and abs(across) < 1:
            return INK
        if 10 < along < 39 and abs(across) < 2 + along / 8:
            return CORAL
    return TEAL if 0 < y < 52 and abs(x) < 6 + y / 6 else CARD


def mill(name, turn):
    side = 96

    def index(x, y):
        samples = [mill_color(x + i / 4, y + j / 4, turn) for i in range(4) for j in range(4)]
        mean = [sum(parts) / 16 for parts in zip(*samples)]
        return min(range(16), key=lambda n: math.dist(MILL[n], mean))

    rows = bytes(index(x, y) << 4 | index(x + 1, y) for y in reversed(range(side)) for x in range(0, side, 2))
    head = struct.pack("<IiiHHIIiiII", 40, side, side, 1, 4, 0, len(rows), 0, 0, 16, 0)
    head += b"".join(bytes((round(b), round(g), round(r), 0)) for r, g, b in MILL)
    start = 14 + len(head)
    (FOLDER / name).write_bytes(struct.pack("<2sIII", b"BM", start + len(rows), 0, start) + head + rows)


def chime(name):
    rate, seconds = 11025, 1.2

    def bell(pitch, time):
        tone = math.sin(math.tau * pitch * time) + 0.25 * math.sin(math.tau * 2 * pitch * time)
        return tone * min(time * 200, 1) * math.exp(-5 * time) if time > 0 else 0

    def sample(time):
        notes = sum(bell(pitch, time - 0.14 * n) for n, pitch in enumerate((523.25, 659.26, 783.99, 1046.5)))
        return round(6000 * notes * min((seconds - time) * 5, 1))

    with wave.open(str(FOLDER / name), "wb") as file:
        file.setparams((1, 2, rate, 0, "NONE", ""))
        file.writeframes(b"".join(struct.pack("<h", sample(n / rate)) for n in range(int(rate * seconds))))


def reduced(colors, count):
    """So many colours that stand for all of these: the box with the widest side is halved until there are enough."""
    boxes = [sorted(set(colors))]

    def widest(box):
        return max((max(part) - min(part), side) for side, part in enumerate(zip(*box)))

    while len(boxes) < count:
        box = max(boxes, key=widest)
        boxes.remove(box)
        side = widest(box)[1]
        box.sort(key=lambda color: color[side])
        boxes += [box[:len(box) // 2], box[len(box) // 2:]]
    return [tuple(sum(part) / len(box) for part in zip(*box)) for box in boxes]


def palette(name, colors):
    """For a screen of 256 colours, of which the system keeps 20."""
    entries = b"".join(bytes((*map(round, color), 0)) for color in colors)
    (FOLDER / name).write_bytes(struct.pack("<HH", 0x300, len(colors)) + entries)


day = landscape("day.jpg", (126, 190, 200), (248, 238, 208), (110, 52), (255, 252, 235), (150, 196, 180), (22, 104, 112))
dusk = landscape("dusk.jpg", (44, 58, 96), (240, 150, 84), (316, 92), (255, 226, 150), (186, 92, 78), INK)
for frame in range(6):
    mill(f"mill{frame + 1}.bmp", frame / 6)
chime("chime.wav")
palette("colors", PAGES + [AMBER] + MILL + reduced(day, 70) + reduced(dusk, 141))
