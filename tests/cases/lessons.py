#!/usr/bin/env python3
"""Makes up lessons, plays them in rehearsal, and interrupts them.

    lessons.py BIN_FOLDER FIRST_SEED COUNT [--jobs N] [--keep FOLDER]       BIN_FOLDER holds q6play and make_piece

A seed gives a small lesson and its story: what a patient learner does, what the icons write into the log, and what
shows whenever the lesson rests. The lesson is played once undisturbed and then several times with interruptions at
random moments: Help, the glossary, a book of topics, a menu, another piece, a condition that comes true, a time-out,
closing and starting again; turning the page early, going back, beginning the page or the whole piece again. The rules:

    run      the player ends by itself with status 0, and shows no message but about a medium that is missing
    log      the log is that of the story, with its score and its end; only a page that is left early is cut short
    erasing  at each rest, what has been shown is there, and what has been erased or left is gone
    twin     at each rest, a text that shows a variable looks like one that has its value
    picture  at each rest, the window looks as in the undisturbed run

With --keep, a lesson that breaks a rule is shrunk and stays in FOLDER/SEED: its pieces, the steps of each start of the
player (1.steps, 2.steps ...), the pictures and why.txt. The last line counts the seeds; the status is 1 if any failed.

Where an interruption is meant to change the run, the lessons keep clear of it. What a time limit cuts off writes no
log. Nor does a sync point by position, which may be missed or come out of turn, unless its movie holds the walk.

The folder made_up holds the making: the outline (outline.py) becomes pieces and a story (author.py, frame.py; story.py
says what a story is), from which the learner's steps and the log that is due are worked out (learner.py).
"""
import argparse
import concurrent.futures
import dataclasses
import fnmatch
import functools
import os
import pathlib
import random
import re
import shutil
import struct
import subprocess
import sys
import tempfile
import zlib

from made_up.author import Author
from made_up.learner import draw_interruptions, plan_run
from made_up.outline import draw_lesson, simpler_items, without
from made_up.story import CELL, COLUMNS, ROWS, tell

DISTURBED_RUNS = 8  # of each lesson
BLANK = b'\xFF' * (3 * CELL * CELL)
MISSING_MEDIUM = re.compile('message (90|101) ')

# --- Playing ---

@functools.lru_cache(maxsize=256)
def read_cells(png):
    """The pixels of each cell, from a PNG file of 8-bit RGB."""
    at, packed = 8, b''
    while at < len(png):
        size, kind = struct.unpack_from('>I4s', png, at)
        packed += png[at + 8:at + 8 + size] if kind == b'IDAT' else b''
        at += 12 + size
    data, stride = zlib.decompress(packed), 3 * CELL * COLUMNS
    rows = [bytes(stride + 3)]  # each with a black pixel before it
    for start in range(0, len(data), stride + 1):
        method, row, above = data[start], bytearray(3) + data[start + 1:start + 1 + stride], rows[-1]
        if method in (2, 4) and not any(row):  # the methods: 1 from the left, 2 from above, 3 their mean, 4 Paeth
            row = above
        elif method:
            for i in range(3, len(row)):
                left, up, corner = row[i - 3], above[i], above[i - 3]
                if method == 4 and left != up:
                    left = min(left, up, corner, key=lambda near, guess=left + up - corner: abs(guess - near))
                row[i] = row[i] + (up if method == 2 else (left + up) // 2 if method == 3 else left) & 255
        rows.append(row)
    return [b''.join(row[3 + 3 * x:3 + 3 * (x + CELL)] for row in rows[1 + y:1 + y + CELL])
            for y in range(0, CELL * ROWS, CELL) for x in range(0, CELL * COLUMNS, CELL)]


class Broken(Exception):
    """A rule, and how it was broken."""


def play(programs, folder, author, interruptions):
    """Plays the piece of this folder for a new learner, checks the run and its log, and gives its pictures."""
    steps, wanted = plan_run(author, interruptions)
    drive = folder / 'c'
    shutil.rmtree(drive, ignore_errors=True)
    for old in [*folder.glob('*.png'), *folder.glob('*.steps')]:
        old.unlink()
    drive.mkdir()
    for name in author.pieces:
        shutil.copy(folder / name, drive)
    for number, text in enumerate('\n'.join(steps).split('\nclose\n'), 1):
        (folder / f'{number}.steps').write_text(text + '\n')
        settings = dict(os.environ, Q6_HOME=str(drive), Q6_REHEARSAL=str(folder / f'{number}.steps'))
        try:
            ran = subprocess.run([programs / 'q6play', r'C:\PIECE.Q6R'], cwd=folder, env=settings, timeout=60,
                                 capture_output=True, encoding='latin-1')
        except subprocess.TimeoutExpired:
            raise Broken('run', 'the player hangs') from None
        messages = [line for line in ran.stdout.splitlines()
                    if line.startswith('message') and not (author.misses_media and MISSING_MEDIUM.match(line))]
        if ran.returncode != 0 or messages:
            raise Broken('run', f'status {ran.returncode} {ran.stderr.strip()[-300:]} {" ".join(messages)}')
    log = (drive / 'LOG.TXT').read_text('latin-1').strip() if (drive / 'LOG.TXT').exists() else ''
    if not fnmatch.fnmatchcase(log, wanted.replace('* ', '*')):
        raise Broken('log', f'"{log}" instead of "{wanted}"')
    return {int(shot.stem[4:]): read_cells(shot.read_bytes()) for shot in folder.glob('rest*.png')}


def check_pictures(author, pictures, undisturbed):
    *_, stretches = tell(author.story)
    for rest, cells in sorted(pictures.items()):
        told = stretches[rest - 1].cells
        for cell, pixels in enumerate(cells):
            owner = author.owners[cell] if cell < len(author.owners) else 'something'
            wanted, is_blank = told.get(cell, 'hide'), pixels == BLANK
            if wanted == ('show' if is_blank else 'hide'):
                raise Broken('erasing', f'{owner} {"is missing" if is_blank else "stays"} in rest{rest}.png')
            twin = author.twins.get(cell)
            if wanted == told.get(twin) == 'show' and pixels != cells[twin]:
                raise Broken('twin', f'{owner} does not show its value in rest{rest}.png')
            if pixels != undisturbed[rest][cell] and cell not in author.restless:
                raise Broken('picture', f'{owner} is not as in the undisturbed run in rest{rest}.png')


def first_failure(programs, folder, lesson, runs):
    """The interruptions of the first run that breaks a rule, with the rule and how; None when all is well."""
    author = Author(lesson)
    for name, lines in author.pieces.items():
        (folder / f'{name}.txt').write_text('\n'.join(lines) + '\n')
        subprocess.run([programs / 'make_piece', f'{name}.txt', name], cwd=folder, check=True)
    undisturbed = None
    for interruptions in [[], *runs]:
        try:
            pictures = play(programs, folder, author, interruptions)
            undisturbed = undisturbed or pictures
            check_pictures(author, pictures, undisturbed)
        except Broken as broken:
            return interruptions, broken.args
    return None


# --- Shrinking ---

def simpler_cases(lesson, interruptions):
    for at, each in enumerate(interruptions):
        yield lesson, without(interruptions, at)
        pokes = range(len(each.pokes))
        for n in pokes[-1:] if each.change == 'back' else pokes:  # each of those opens the next one
            yield lesson, without(interruptions, at, [dataclasses.replace(each, pokes=without(each.pokes, n))])
        if each.change:
            yield lesson, without(interruptions, at, [dataclasses.replace(each, change='')])
    for simpler in simpler_items(lesson):
        yield simpler, interruptions


def shrink(programs, folder, lesson, failure):
    """The failure of the simplest case that still has one. Its files are left in the folder."""
    for simpler, interruptions in simpler_cases(lesson, failure[0]):
        if again := first_failure(programs, folder, simpler, [interruptions]):
            return shrink(programs, folder, simpler, again)
    return first_failure(programs, folder, lesson, [failure[0]]) or failure


def try_seed(programs, keep, seed):
    """What is wrong with this seed's lesson, or None."""
    dice = random.Random(seed)
    lesson = draw_lesson(dice)
    *_, stretches = tell(Author(lesson).story)
    runs = [draw_interruptions(dice, stretches) for _ in range(DISTURBED_RUNS)]
    with tempfile.TemporaryDirectory(prefix='lesson') as name:
        folder = pathlib.Path(name)
        failure = first_failure(programs, folder, lesson, runs)
        if not failure:
            return None
        interruptions, (rule, how) = shrink(programs, folder, lesson, failure) if keep else failure
        verdict = f'seed {seed}, {"; ".join(map(str, interruptions)) or "undisturbed"}: {rule}: {how}'
        if keep:
            (folder / 'why.txt').write_text(verdict + '\n')
            shutil.rmtree(keep / str(seed), ignore_errors=True)
            shutil.copytree(folder, keep / str(seed))
        return verdict


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('programs', metavar='BIN_FOLDER', type=pathlib.Path)
    parser.add_argument('first', metavar='FIRST_SEED', type=int)
    parser.add_argument('count', metavar='COUNT', type=int)
    parser.add_argument('--jobs', metavar='N', type=int, default=os.cpu_count())
    parser.add_argument('--keep', metavar='FOLDER', type=pathlib.Path)
    given = parser.parse_args()
    failed = 0
    with concurrent.futures.ProcessPoolExecutor(given.jobs) as pool:
        work = functools.partial(try_seed, given.programs.resolve(), given.keep)
        for verdict in filter(None, pool.map(work, range(given.first, given.first + given.count))):
            print(verdict, flush=True)
            failed += 1
    print(f'{given.count - failed} passed, {failed} failed')
    return 1 if failed else 0


if __name__ == '__main__':
    sys.exit(main())
