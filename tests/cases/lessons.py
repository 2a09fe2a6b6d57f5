#!/usr/bin/env python3
"""Makes up lessons, plays them in rehearsal, and interrupts them.

    lessons.py BIN_FOLDER FIRST_SEED COUNT [--jobs N] [--keep FOLDER]       BIN_FOLDER holds q6play and make_piece

A seed gives a small lesson and its story: what a patient learner does, what the icons write into the log, and what
shows whenever the lesson rests. The lesson is played once undisturbed and then several times with interruptions at
random moments: Help, the glossary, a menu, another piece, a condition that comes true, a time-out, closing and starting
again, turning the page early. The rules:

    run      the player ends by itself with status 0, and shows no message but about a medium that is missing
    log      the log is that of the story, with its score and its end; only a page that is left early is cut short
    erasing  at each rest, what has been shown is there, and what has been erased or left is gone
    picture  at each rest, the window looks as in the undisturbed run

With --keep, a lesson that breaks a rule is shrunk and stays in FOLDER/SEED: its pieces, the steps of each start of the
player (1.steps, 2.steps ...), the pictures and why.txt. The last line counts the seeds; the status is 1 if any failed.

Where an interruption is meant to change the run, the lessons keep clear of it. What a time limit cuts off writes no
log. Nor does a sync point by position, which may be missed or come out of turn, unless its movie holds the walk.
"""
import argparse
import collections
import concurrent.futures
import contextlib
import dataclasses
import fnmatch
import functools
import itertools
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

DISTURBED_RUNS = 8  # of each lesson
MEDIUM_TIME = 2000  # of every sound and movie; all times are milliseconds
SPARE_TIME = 8000  # that the learner waits beyond the story's own time
NEVER = 2_000_000_000
CELL, COLUMNS, ROWS = 24, 14, 12  # everything that shows has a cell of the window to itself
BLANK = b'\xFF' * (3 * CELL * CELL)
MENU_BAR, MENU_ITEM = 19, 20  # their heights
MISSING_MEDIUM = re.compile('message (90|101) ')

FOR_EVER = f'time = "{NEVER // 1000}"'
CLOCK_PLACE = f'clock_place = i16 {CELL * COLUMNS - 20} {CELL * ROWS - 20}'
SLOW_SCRIPT = ['due := SystemSeconds + 0.5', 'repeat while SystemSeconds < due', 'end repeat']
WIPE = 'transition = wipe_down'
PIECES = ['piece', 'other']
WINDOW = ['menu_bar', 'size = own', f'window = i16 0 0 {CELL * COLUMNS} {CELL * ROWS + MENU_BAR}']

# --- The outline of a lesson ---

SOMETIMES = [False, False, True]
ERASED = ['at_next_branch', 'after_branch', 'on_exit']
CONCURRENCY = ['waits', 'waits', 'concurrent', 'concurrent', 'perpetual']
MEDIUM = {'concurrency': CONCURRENCY, 'missing': [False] * 7 + [True], 'sync': ['time', 'position', 'both'],
          'slow': SOMETIMES}

# For each kind of item: how often it is drawn, the least and the most bodies of further items that it has, and its
# options. The first value of an option is the plainest.
Kind = collections.namedtuple('Kind', 'weight least most options')
KINDS = {
    'display': Kind(3, 0, 0, {'transition': SOMETIMES, 'slow': SOMETIMES}),
    'drawing': Kind(2, 0, 0, {}),
    'wait': Kind(3, 0, 0, {'until': ['time', 'countdown', 'ends_by_key', 'ends_by_click', 'shows_button']}),
    'motion': Kind(1, 0, 0, {'concurrency': CONCURRENCY}),
    'erase': Kind(1, 1, 1, {'transition': SOMETIMES}),
    'goto': Kind(2, 0, 0, {}),
    'alarm': Kind(3, 2, 2, {'rung_by': ['icon', 'learner', 'arrival'],
                            'branch': ['return', 'return', 'exit_interaction', 'try_again', 'continue']}),
    'sound': Kind(4, 0, 2, {**MEDIUM, 'follows': [False, True]}),
    'movie': Kind(2, 0, 2, MEDIUM),
    'decision': Kind(2, 1, 2, {'repeat': ['once', 'fixed', 'all_paths'], 'erased': ERASED, 'pauses': SOMETIMES}),
    'deadline': Kind(2, 1, 1, {'countdown': SOMETIMES}),
    'question': Kind(4, 2, 2, {'by': ['button', 'keypress', 'hot_spot', 'hot_object', 'text_entry', 'target_area',
                                      'menu', 'shortcut', 'choice', 'guess'],
                               'ends': ['right', 'right', 'tries_limit', 'time_limit'], 'mistakes': [0, 1, 2],
                               'interruption': ['pauses', 'keeps_counting', 'restarts'], 'erased': ERASED,
                               'matched': ['becomes_true', 'while_true'], 'continues': SOMETIMES,
                               'pauses': SOMETIMES}),
    'book': Kind(4, 3, 5, {'entered': ['by_walk', 'by_walk', 'by_button', 'called', 'called_by_button'],
                           'first': [0, 1], 'turns_back': SOMETIMES, 'bar_first': SOMETIMES, 'transition': SOMETIMES,
                           'greeting': ['', '', 'return', 'exit_interaction'], 'by_menu': SOMETIMES,
                           'branch': ['return', 'return', 'exit_interaction']}),
}


@dataclasses.dataclass
class Item:
    kind: str
    name: str
    options: dict
    bodies: list  # of lists of items; a book has its entry pane, its exit pane and then its pages


def draw_lesson(dice):
    """The bodies of the lesson's one item are its flowline, Help, and the glossary's entry and exit panes."""
    numbers = itertools.count(1)

    def body(size, books):
        items = []
        while size > 0:
            share = dice.randint(1, size)
            items.append(item(share, books))
            size -= share
        return items

    def item(size, books):
        names = [name for name, kind in KINDS.items() if (kind.most or size < 3) and (name != 'book' or books)]
        [name] = dice.choices(names, [KINDS[name].weight for name in names])
        sizes = [0] * dice.randint(KINDS[name].least, KINDS[name].most)
        for _ in range(size - 1 if sizes else 0):
            sizes[dice.randrange(len(sizes))] += 1
        bodies = [body(share, books and (name != 'book' or n > 1)) for n, share in enumerate(sizes)]
        options = {key: dice.choice(values) for key, values in KINDS[name].options.items()}
        return Item(name, f'{name}{next(numbers)}', options, bodies)

    asides = [body(dice.choice([0, 0, 1, 2]), False) for _ in range(3)]
    return Item('lesson', 'lesson', {}, [body(dice.randint(4, 14), True), *asides])


# --- Its text and its story ---

# A story is a list of beats: a 'note' in the log; a 'score'; 'busy' for a time; an 'act' of the learner, as steps;
# 'show', 'hide' or 'maybe' a cell; a 'page' begins; a 'turn' is the act that leaves it. Times and acts name their item.
Beat = collections.namedtuple('Beat', 'kind what name', defaults=[None, None])


@dataclasses.dataclass
class Passage:
    """Some icons of a piece, and what happens when the walk goes through them."""
    lines: list = dataclasses.field(default_factory=list)
    story: list = dataclasses.field(default_factory=list)

    def __add__(self, other):
        return Passage(self.lines + other.lines, self.story + other.story)

    def cells(self, kind):
        """Beats of this kind for every cell that the passage uses."""
        return [Beat(kind, beat.what) for beat in self.story if beat.kind in ('show', 'maybe')]

    def time(self):
        return sum(beat.what for beat in self.story if beat.kind == 'busy')


def block(head, *contents):
    """A line, and indented below it lines and lists of lines. What is false is left out."""
    lines = [line for each in contents if each for line in ([each] if isinstance(each, str) else each)]
    return [head] + ['    ' + line for line in lines]


def hang(title, lines, kind='', *settings):
    """Makes one icon of the lines, to hang on a container: the only one among them, or else a map."""
    heads = [line for line in lines if not line.startswith(' ')]
    if len(heads) != 1 or kind in ('keypress', 'text_entry') or settings and heads[0].startswith('interaction'):
        return block(f'map "{title}" {kind}'.strip(), *settings, lines)
    return block(f'{lines[0]} {kind}'.strip(), *settings) + lines[1:]


def corners(cell, form='{} {} {} {}'):
    left, top = cell % COLUMNS * CELL, cell // COLUMNS * CELL
    return form.format(left + 1, top + 1, left + CELL - 1, top + CELL - 1)


def middle(cell):
    return cell % COLUMNS * CELL + CELL // 2, cell // COLUMNS * CELL + CELL // 2


def pointer(step, cell):
    return '{} {},{}'.format(step, *middle(cell))


def choose(menu, item, time=100):
    """Opens a menu and takes an item, both counted from 0. The first menu is File, the others show as ?."""
    x = 40 + 24 * menu - 12 if menu else 20
    return [f'click {x},{-MENU_BAR // 2}', f'wait {time}', f'click {x},{MENU_ITEM * item + MENU_ITEM // 2}']


def perpetual(head, *contents, branch='return'):
    return block(head, 'perpetual', f'branch = {branch}', *contents)


def perpetual_button(icon, title, cell, *settings, branch='return'):
    return perpetual(f'{icon} "{title}" button', f'area = {corners(cell)}', *settings, branch=branch)


def calculation(name, *statements):
    return block(f'calculation "{name}"', block('script', *statements))


def perpetual_condition(name, condition, branch, lines):
    return block(f'interaction "{name}"', hang(f'{name}.answer', lines, 'conditional', 'perpetual',
                                               f'branch = {branch}', f'condition = "{condition}"'))


def note(text):
    return rf'AppendExtFile("C:\\LOG.TXT", {text})'


class Author:
    """Writes a lesson down. There is a method for each kind of item, which gives a passage."""

    def __init__(self, lesson):
        self.owners = []  # of the cells
        self.silent = False  # no log is written
        self.passive = False  # nothing is asked of the learner
        self.is_ringing = False  # the response to that button is still open, and it does nothing
        self.in_pane = False  # where a jump back erases less than in a map
        self.menus = 1  # in the menu bar
        self.variables = ['due', 'chosen', 'alarm', 'rung', 'soon']
        self.main_bar = Passage()  # buttons that open books
        self.appendix = []  # books that are called
        self.misses_media = False
        self.aside_time = 2 * MEDIUM_TIME  # no interruption takes longer to come to rest, with all exit panes
        self.controls = {name: self.cell(name) for name in CONTROLS}
        flow = self.body(lesson.bodies[0])
        with self.mode(silent=True, passive=True):
            asides = [self.body(body) for body in lesson.bodies[1:]]
        self.aside_time += sum(aside.time() for aside in asides)
        self.text = '\n'.join(self.whole_piece(flow.lines, *(aside.lines for aside in asides))) + '\n'
        self.other_text = '\n'.join(self.other_piece()) + '\n'
        self.story = [Beat('maybe', cell) for cell in self.controls.values()] + self.main_bar.story + flow.story
        self.story += [Beat('note', 'end'), Beat('act', [], 'end')]

    def cell(self, owner):
        self.owners.append(owner)
        return len(self.owners) - 1

    @contextlib.contextmanager
    def mode(self, **switches):
        before = {name: getattr(self, name) for name in switches}
        vars(self).update({name: before[name] or is_on for name, is_on in switches.items()})
        yield
        vars(self).update(before)

    def body(self, items):
        return sum((getattr(self, item.kind)(item.name, *item.bodies, **item.options) for item in items), Passage())

    def icon(self, kind, name, *settings, story=(), script=None):
        """An icon that notes its name in the log."""
        statements = [not self.silent and note(f'"{name} "'), script]
        lines = block(f'{kind} "{name}"', any(statements) and block('script', *statements), *settings)
        return Passage(lines, [Beat('note', name)] * (not self.silent) + list(story))

    def picture(self, name, *settings, beat='show', script=None):
        cell = self.cell(name)
        shape = corners(cell, 'rectangle {},{} {},{} fill red')
        return cell, self.icon('display', name, shape, *settings, story=[Beat(beat, cell)], script=script)

    def display(self, name, transition, slow):
        _, shown = self.picture(name, transition and WIPE, script=slow and SLOW_SCRIPT)
        return shown + Passage([], [Beat('busy', 500, name)] * (slow + transition))

    def drawing(self, name):
        cell = self.cell(name)
        box = corners(cell, 'Box(7, {}, {}, {}, {})')
        return self.icon('calculation', name, story=[Beat('show', cell)], script=box)

    def wait(self, name, until):
        if until in ('time', 'countdown') or self.passive:
            clock = until == 'countdown' and ['countdown', CLOCK_PLACE]
            return self.icon('wait', name, 'time = "1"', clock, story=[Beat('busy', 1000, name)])
        cell = self.cell(name)
        step = 'type x' if until == 'ends_by_key' else pointer('click', cell)
        return self.icon('wait', name, until, until == 'shows_button' and f'button_place = i16 {corners(cell)}',
                         story=[Beat('maybe', cell), Beat('act', [step], name), Beat('hide', cell)])

    def motion(self, name, concurrency):
        start, shown = self.picture(f'{name}.object')
        end = self.cell(f'{name}.goal')
        x, y = middle(end)
        settings = [f'target "{name}.object"', f'x = "{x}"', f'y = "{y}"', 'time = "1"', f'concurrency = {concurrency}']
        story = [Beat('hide', start), Beat('show', end), Beat('busy', 1000, name)]
        return shown + self.icon('motion', name, settings, story=story)

    def erase(self, name, meanwhile, transition):
        cell, shown = self.picture(f'{name}.object')
        erased = self.icon('erase', name, f'objects = "{name}.object"', transition and WIPE, story=[Beat('hide', cell)])
        return shown + self.body(meanwhile) + erased

    def goto(self, name):
        jump = self.icon('calculation', name, script=f'GoTo(IconID@"{name}.target")')
        return jump + Passage(self.icon('map', f'{name}.skipped').lines) + self.icon('map', f'{name}.target')

    def alarm(self, name, answer, meanwhile, rung_by, branch):
        """A response that is taken as soon as an icon, or the learner during a wait, has set a variable.

        Or as the walk arrives at an icon, which then runs behind the response. Only one that returns can do that.
        What comes between the two, a key or a time-out, has it taken again, rightly: one lesson in some thousand fails
        by that.
        """
        by_learner = rung_by == 'learner' and not self.passive and not self.is_ringing
        by_arrival = rung_by == 'arrival' and branch == 'return'
        with self.mode(is_ringing=by_learner and branch == 'return'):
            answer = self.body(answer)
        meanwhile, hold, ring = self.body(meanwhile), Passage(), []
        self.variables.append(name)
        off, rings, condition = f'{name} := 0', f'{name} := {name} + 1', f'{name} = 1'
        if by_arrival:
            condition = rf'{name} = 0 & Within@\"{name}.rings\"'
            answer = Passage(calculation(f'{name}.taken', f'{name} := 1')) + answer
        elif by_learner:
            off, rings, condition = 'rung := ""', f'alarm := "{name}"', rf'rung = \"{name}\"'
            hold = self.wait(f'{name}.hold', 'shows_button')
            ring = [Beat('act', choose(0, MENU.index('ring')), name)]
        rings = self.icon('calculation', f'{name}.rings', script=rings)
        lines = (calculation(f'{name}.off', off) + perpetual_condition(name, condition, branch, answer.lines) +
                 meanwhile.lines + rings.lines + hold.lines)

        told = answer.story + answer.cells('hide')
        if by_arrival:
            return Passage(lines, meanwhile.story + told + rings.story)
        rung = meanwhile.story + rings.story + hold.story[:-2]  # the wait's end has an act of its own
        if branch != 'return':  # the walk goes on from the response, and comes by a second time
            told = (meanwhile + hold).cells('maybe' if self.in_pane else 'hide') + told + rung
        return Passage(lines, rung + ring + told + hold.story[-2:])

    def sound(self, name, *points, follows, missing, **options):
        audio = 'audio linked "GONE.WAV"' if missing else 'audio stored WAV data "wave"'
        return self.medium('sound', name, [audio] + ['waits_for_previous'] * follows, points, missing, **options)

    def movie(self, name, *points, missing, **options):
        if missing:
            source = ['external_movie = u16 0 u32 4 u16 2 8 8 zeros 40', r'file = "\"GONE.AVI\""']
            return self.medium('movie', name, source + ['play = fixed'], points, missing, **options)
        cell = self.cell(name)
        frames = block('frames 2', *(block('frame', f'o = 00{green}0FF', 'oooo', 'oooo') for green in '048C'))
        settings = frames + ['play = fixed', 'positioning = fixed', corners(cell, 'position = i16 {} {}')]
        return Passage([], [Beat('show', cell)]) + self.medium('movie', name, settings, points, missing, **options)

    def medium(self, kind, name, settings, points, missing, concurrency, sync, slow):
        self.misses_media |= missing
        lines, story, used = [], [Beat('busy', 600 + 500 * slow, name)], Passage()
        for n, items in enumerate(points):
            by_time = sync == 'time' or sync == 'both' and n == 0
            is_sure = by_time or (kind, missing, concurrency, sync) == ('movie', False, 'waits', 'position')
            with self.mode(silent=not is_sure, passive=not is_sure):
                point = self.body(items)
            time = 600 + 800 * n
            when = (['sync = time', f'sync_time = "{time / 1000}"'] if by_time else
                    [rf'sync_condition = "MediaPosition@\"{name}\" > {time if kind == "sound" else n + 1}"'])
            lines += hang(f'{name}.point{n + 1}', point.lines, '', when)
            story += point.story + point.cells('maybe') + [Beat('busy', 400, name)]
            used += point
        story += [Beat('busy', MEDIUM_TIME - 600 - 400 * len(points), name)] + used.cells('hide')
        script = slow and block('script', SLOW_SCRIPT)
        return Passage(block(f'{kind} "{name}"', settings, f'concurrency = {concurrency}', script, lines), story)

    def pause(self, name, pauses):
        """The settings of an icon that is followed by a continue button, and the story of that."""
        if not pauses or self.passive:
            return [], []
        cell = self.cell(f'{name}.pause')
        return (['pauses_after', f'button_place = i16 {corners(cell)}'],
                [Beat('show', cell), Beat('act', [pointer('click', cell)], name), Beat('hide', cell)])

    def decision(self, name, *paths, repeat, erased, pauses):
        holds, held = self.pause(name, pauses)
        paths = [self.body(items) for items in paths]
        if holds:  # a pause right behind another one is left out
            paths = [path + self.icon('map', f'{name}.done{n + 1}') for n, path in enumerate(paths)]
        lines = block(f'decision "{name}"', 'resets_paths', f'repeat = {repeat}', repeat == 'fixed' and 'times = "3"',
                      *(hang(f'{name}.path{n + 1}', path.lines, '', f'erased = {erased}', holds)
                        for n, path in enumerate(paths)))
        story = []
        for lap in range({'once': 1, 'fixed': 3, 'all_paths': len(paths)}[repeat]):
            path = paths[lap % len(paths)]
            story += path.story + held + path.cells('maybe' if erased == 'on_exit' else 'hide')
        return Passage(lines, story + sum(paths, Passage()).cells('hide'))

    def deadline(self, name, items, countdown):
        """A decision whose time always runs out."""
        before = self.aside_time
        with self.mode(silent=True):
            path = self.body(items)
        lines = hang(f'{name}.path', path.lines + block(f'wait "{name}.idle"', FOR_EVER))
        return Passage(block(f'decision "{name}"', 'time = "1.5"', countdown and ['countdown', CLOCK_PLACE], lines),
                       [Beat('busy', 1500 + self.aside_time - before, name)])  # and the exit panes within

    def answer(self, name, word, by, matched):
        """What comes before the question for this answer, the response's settings, and the steps that give it.

        Two ways are judged by a condition: a `guess` by the key, a `choice` by what a button of the bar has set.
        """
        if by in ('keypress', 'text_entry'):
            return Passage(), [], [f'type {word}'] + ['key Enter'] * (by == 'text_entry')
        if by == 'menu':
            return Passage(), [], choose(self.menus, 'rw'.index(word))
        if by == 'shortcut':
            return Passage(), [f'keys = "{word}"'], [f'key Ctrl{word.upper()}']
        if by == 'guess':
            return Passage(), [rf'condition = "Key = \"{word}\""'], [f'type {word}']
        if by == 'choice':
            settings = [rf'condition = "chosen = \"{word}\""', f'auto_match = {matched}']
            return Passage(), settings, [pointer('click', self.controls[f'choose {word}'])]
        if by == 'hot_object':
            cell, shown = self.picture(name)
            return shown, [f'hot_objects = "{name}"'], [pointer('click', cell)]
        cell = self.cell(name)
        before, settings = Passage([], [Beat('maybe', cell)]), [f'area = {corners(cell)}']
        if by != 'target_area':
            return before, settings + ['highlights'] * (by == 'hot_spot'), [pointer('click', cell)]
        home, shown = self.picture(f'{name}.object', 'movable = freely', beat='maybe')
        steps = [pointer('press', home), pointer('move', cell), pointer('release', cell)]
        return before + shown, settings + [f'drop_object = "{name}.object"', 'after_drop = put_back'], steps

    def question(self, name, on_mistake, on_end, by, ends, mistakes, interruption, erased, matched, continues,
                 pauses):
        is_late = ends == 'time_limit' or self.passive
        if (by, ends) == ('choice', 'tries_limit'):  # what is chosen elsewhere counts no try
            ends = 'right'
        ends, mistakes = ('time_limit', 0) if self.passive else (ends, max(mistakes, ends == 'tries_limit'))
        before_wrong, wrong_settings, wrong_steps = self.answer(f'{name}.wrong', 'w', by, matched)
        before_right, right_settings, right_steps = self.answer(f'{name}.right', 'r', by, matched)
        own, field = self.cell(name), self.cell(f'{name}.field')
        holds, held = self.pause(name, pauses and not is_late)
        kind = {'shortcut': 'menu', 'choice': 'conditional', 'guess': 'conditional'}.get(by, by)
        self.menus += kind == 'menu'
        wrong = self.body(on_mistake)
        with self.mode(passive=is_late):  # a time limit erases nothing, so no picture is taken behind it
            last = self.body(on_end)
        self.menus -= kind == 'menu'
        # A limit behind mistakes outlasts the learner's patience with those. A rest comes before the next one.
        limit = NEVER if not is_late else 1_000_000 + 8 * wrong.time() if mistakes else 1500
        rest = self.wait(f'{name}.over', 'shows_button') if is_late and mistakes else Passage()
        points = 0 if self.silent else 1
        echo = Passage()  # what a second response to the same mistake does
        if continues and by in ('keypress', 'text_entry', 'hot_spot', 'hot_object'):
            echo = self.icon('map', f'{name}.echo')

        def ending(how, title, kind, *settings):
            feedback = last.lines if how == ends else []
            return hang(title, feedback, kind, 'branch = exit_interaction', f'score = "{10 * points}"', *settings)

        lines = block(f'interaction "{"?--" * (kind == "menu")}{name}"', 'erased = on_exit',
                      corners(own, 'rectangle {},{} {},{} fill green'),
                      by == 'choice' and block('script', 'chosen := ""'),
                      holds and holds + ['shows_button'],
                      by == 'text_entry' and [f'field = {corners(field)}', 'erases_field'],
                      ending('right', 'r', kind, 'judgement = correct', right_settings),
                      hang('w', wrong.lines, kind, 'judgement = wrong', f'score = "{points}"', f'erased = {erased}',
                           wrong_settings, echo.lines and 'branch = continue'),
                      echo.lines and hang('w', echo.lines, kind, wrong_settings),
                      ends == 'tries_limit' and ending(ends, 'tries', ends, f'limit = "{mistakes}"'),
                      ending('time_limit', 'late', 'time_limit', f'limit = "{limit / 1000}"',
                             f'interruption = {interruption}', limit == 1500 and ['shows_time', CLOCK_PLACE]),
                      by == 'guess' and 'keypress "?"')  # a condition is looked at when something behind it matches
        glide = [Beat('busy', 1500, name)] * (by == 'target_area')
        mistake = [Beat('act', wrong_steps, name), Beat('score', points), *glide, *wrong.cells('maybe'), *wrong.story,
                   *echo.story]
        end = {'right': [Beat('act', right_steps, name), Beat('score', 10 * points), *glide], 'tries_limit': [],
               'time_limit': [Beat('busy', limit, name), Beat('score', 10 * points)]}[ends]
        asked = Passage(lines, [Beat('show', own), Beat('maybe', field), *(mistake + wrong.cells('maybe')) * mistakes,
                                *end, *last.story, *held])
        return before_wrong + before_right + asked + Passage([], asked.cells('hide')) + rest

    def book(self, name, entry, leaving, *pages, entered, first, turns_back, bar_first, transition, greeting, by_menu,
             branch):
        if self.passive:
            return Passage()
        branch = 'return' if 'called' in entered else branch  # any other would end the call
        by_menu = by_menu and (bar_first or greeting != 'exit_interaction')  # else the order of the menus may change
        ways = ['next', 'previous', 'exit_framework']
        if by_menu:
            turns = {way: choose(self.menus, n) for n, way in enumerate(ways)}
            buttons = [perpetual(f'navigate "{way}" menu', f'destination = {way}', branch=branch) for way in ways]
            bar = Passage(block(f'interaction "?--{name}.bar"', *buttons))
        else:
            cells = {way: self.cell(f'{name}.{way}') for way in ways}
            turns = {way: [pointer('click', cell)] for way, cell in cells.items()}
            buttons = [perpetual_button('navigate', f'{name}.{way}', cell, f'destination = {way}', branch=branch)
                       for way, cell in cells.items()]
            bar = Passage(block(f'interaction "{name}.bar"', *buttons), [Beat('maybe', cells[way]) for way in ways])
        self.menus += by_menu and bar_first
        with self.mode(in_pane=True):
            entry = self.body(entry)
        entry = self.icon('map', f'{name}.entry') + (bar + entry if bar_first else entry + bar)
        self.menus += by_menu and not bar_first
        with self.mode(passive=True, in_pane=True):
            leaving = self.body(leaving)
        self.aside_time += leaving.time()
        pages = [self.body(items) if items else self.icon('map', f'{name}.blank{n}') for n, items in enumerate(pages)]
        self.menus -= by_menu
        hello, host = Passage(), []
        if greeting:  # a response of the entry pane is taken on the first page
            self.variables.append(name)
            hello = self.picture(f'{name}.hello')[1] + self.wait(f'{name}.greeted', 'shows_button')
            host = (calculation(f'{name}.host', f'{name} := 0') +
                    perpetual_condition(f'{name}.greets', f'{name} = 1', greeting, hello.lines))
            pages = [Passage(calculation(f'{name}.guest', f'{name} := {name} + 1')) + page for page in pages]
        hung = [hang(f'{name}.page{n}', page.lines) for n, page in enumerate(pages)]
        lines = block(f'framework "{name}"', transition and WIPE, block('list entry', host, entry.lines),
                      leaving.lines and block('list exit', leaving.lines), *hung)

        at = first = 0 if entered == 'by_walk' else min(first, len(pages) - 1)
        story = entry.story + hello.story + hello.cells('hide')
        if greeting == 'exit_interaction':  # the walk goes on from there
            story += entry.story
            at = 0
        for way in ['next'] * (len(pages) - 1 - at) + ['previous'] * turns_back + ['exit_framework']:
            story += [Beat('page'), *pages[at].story, Beat('turn', turns[way], name)]
            story += pages[at].cells('hide')
            at = (at + (1 if way == 'next' else -1)) % len(pages)
        book = Passage(lines, story + leaving.story + (entry + leaving).cells('hide'))
        return book if entered == 'by_walk' else self.way_in(name, book, hung[first][0].split()[1], entered)

    def way_in(self, name, book, page_title, entered):
        """What leads to a page of the book from outside: a navigate icon, or a button on a title screen."""
        link = [f'target = icon {page_title}'] + ['calls'] * ('called' in entered)
        self.appendix += book.lines * ('called' in entered)
        if entered == 'called':
            return Passage(block(f'navigate "{name}.call"', link), book.story)
        cell = self.cell(f'{name}.open')
        self.main_bar += Passage(perpetual_button('navigate', f'{name}.open', cell, link), [Beat('maybe', cell)])
        story = [Beat('act', [pointer('click', cell)], name)] + book.story
        if entered == 'by_button':
            return Passage(block(f'wait "{name}.title"', FOR_EVER) + book.lines, story)
        title = self.wait(f'{name}.title', 'shows_button')
        return Passage(title.lines, title.story[:-2] + story + title.story[-2:])  # before the click that ends it

    def whole_piece(self, flow, help_lines, entry, leaving):
        """Around the flowline stand a bar with Help and the time-out, and the glossary."""
        def button(icon, name, *settings):
            return perpetual_button(icon, name, self.controls[name.removeprefix('no ')], *settings)

        def shown(name):
            return block(f'display "{name}"', corners(self.cell(name), 'rectangle {},{} {},{} fill blue'))

        def until_click(name):
            return block(f'wait "{name}"', 'shows_button', f'button_place = i16 {corners(self.controls[name])}')

        def pointer_at(name):
            inside = corners(self.controls[name], 'CursorX > {} & CursorY > {} & CursorX < {} & CursorY < {}')
            return f'condition = "{inside}"'

        # The learner plays blind. A dimmed button swallows the click for a control that is not there just now.
        shields = [button('map', f'no {name}', 'active = "FALSE"', 'dims')
                   for name in ('more', 'close', 'ok', 'here', 'read', 'seen', 'heard', 'home')]
        # By its title its menu takes the place of the built-in one, in which the learner could quit.
        bar = block('interaction "File"', *shields, self.main_bar.lines,
                    button('map', 'help', 'keys = "F1"', shown('advice'), help_lines, until_click('ok')),
                    perpetual('wait "hint" hot_spot', 'highlights', 'time = "3"',
                              f'area = {corners(self.controls["hint"])}'),
                    button('navigate', 'glossary', 'calls', 'target = icon "word2"'),
                    button('navigate', 'back', 'destination = back', r'active = "Within@\"words\""', 'dims'),
                    button('calculation', 'away', block('script', 'JumpFileReturn("OTHER")')),
                    button('calculation', 'doze', block('script', 'TimeOutLimit := 1')),
                    button('calculation', 'soon', block('script', 'soon := SystemSeconds + 1')),
                    button('calculation', 'wake', block('script', 'TimeOutLimit := 0', 'soon := 0')),
                    button('map', 'asleep', shown('still there'), until_click('here')),
                    button('calculation', 'choose r', block('script', 'chosen := "r"')),
                    button('calculation', 'choose w', block('script', 'chosen := "w"')),
                    perpetual('map "tip" menu', 'keys = "F2"', shown('tip'), until_click('read')),
                    perpetual('navigate "word" menu', 'calls', 'target = icon "word1"'),
                    perpetual('calculation "ring" menu', block('script', 'rung := alarm')),
                    perpetual('map "now" conditional', 'condition = "soon > 0 & SystemSeconds > soon"',
                              calculation('not again', 'soon := 0'), shown('bell'), until_click('heard')),
                    perpetual('map "corner" conditional', pointer_at('corner'), shown('mouse'), until_click('seen')),
                    perpetual('navigate "edge" conditional', pointer_at('edge'), 'calls', 'target = icon "word1"'))
        glossary_bar = block('interaction "words.bar"', button('navigate', 'more', 'destination = next'),
                             button('navigate', 'close', 'destination = exit_framework'))
        glossary = block('framework "words"', block('list entry', glossary_bar, entry),
                         leaving and block('list exit', leaving), shown('word1'), shown('word2'), shown('word3'))
        link = corners(self.controls['link'], r'text {},{} {},{} "<hot: calls \"word3\">W"')
        samples = 8 * MEDIUM_TIME
        return [*block('piece "Lesson"', 'resumes', WINDOW),
                *(f'variable {name}' for name in self.variables), 'style "hot" hot click',
                f'data "wave" = chars "RIFF" u32 {samples + 36} chars "WAVEfmt " u32 16 u16 1 1 u32 8000 8000 u16 1 8 '
                f'chars "data" u32 {samples} zeros {samples}',
                *block('display "link"', link), *bar, *calculation('start', 'TimeOutGoTo(IconID@"asleep")'), *flow,
                *calculation('end', note('"end score=" ^ TotalScore ^ " "')), *block('wait "over"', FOR_EVER),
                *self.appendix, *glossary, *calculation('astray', note('"behind-the-glossary "'))]

    def other_piece(self):
        """A room with a way back. Its menu, too, stands where the learner could quit."""
        home = perpetual_button('calculation', 'home', self.controls['home'], block('script', 'Quit()'))
        items = [perpetual(f'map "{name}" menu') for name in MENU]
        return [*block('piece "Other"', WINDOW), *block('interaction "File"', home, *items),
                *block('display "room"', corners(0, 'rectangle {},{} {},{} fill red')), *block('wait ""', FOR_EVER)]


# --- The learner ---

# What the learner may do in between, and the control that puts an end to it. `doze` switches the time-out on, `soon` a
# condition that comes true by itself; `corner` and `edge` are places that the pointer only passes.
POKES = {'help': 'ok', 'F1': 'ok', 'glossary': 'close', 'link': 'close', 'doze': 'here', 'soon': 'heard', 'tip': 'read',
         'F2': 'read', 'word': 'close', 'corner': 'seen', 'edge': 'close', 'away': 'home',
         **dict.fromkeys(['hint', 'hold', 'restart', 'more', 'back', 'close', 'ok', 'here', 'heard', 'read', 'seen'])}
FIRST_POKES = ['help', 'F1', 'hint', 'hold', 'glossary', 'glossary', 'link', 'doze', 'soon', 'restart', 'restart',
               'tip', 'F2', 'word', 'corner', 'edge', 'away']
MENU = ['tip', 'word', 'ring']
CONTROLS = ([name for name in POKES if name not in ('F1', 'F2', 'hold', 'restart', *MENU)] +
            ['home', 'wake', 'asleep', 'choose r', 'choose w'])


@dataclasses.dataclass
class Interruption:
    moment: tuple  # an item's name, and which of its times and rests
    delay: int
    pokes: list  # each with the time that passes behind it
    leaves: int  # how many of the pages around it the learner then leaves at once

    def __str__(self):
        return ' '.join([name for name, _ in self.pokes] + ['leave'] * bool(self.leaves) + ['at', self.moment[0]])


@dataclasses.dataclass
class Stretch:
    """From one act of the learner to the next."""
    notes_before: int
    pages: list = None  # those that the walk is inside for all of it, each a list of the stretch that ends it
    moments: dict = dataclasses.field(default_factory=dict)  # when each begins, and how long it lasts
    time: int = 0
    cells: dict = None  # at the rest before the act
    act: list = None


def tell(story):
    """The log that the story gives, and its stretches."""
    log, score, cells, pages, counts = [], 0, {}, [], collections.Counter()
    stretches = [Stretch(0)]
    for kind, what, name in story:
        stretch = stretches[-1]
        if kind == 'note':
            log.append(what)
        elif kind == 'score':
            score += what
        elif kind == 'page':
            pages.append([])  # its turn fills this in
        elif kind in ('show', 'hide', 'maybe'):
            cells[what] = kind
        else:
            if stretch.pages is None:
                stretch.pages = list(pages)
            counts[name] += 1
            stretch.moments[name, counts[name]] = stretch.time, what if kind == 'busy' else MEDIUM_TIME
            if kind == 'busy':
                stretch.time += what
                continue
            if kind == 'turn':
                pages.pop().append(len(stretches) - 1)
            stretch.cells, stretch.act = dict(cells), what
            stretches.append(Stretch(len(log)))
    return log + [f'score={score}'], stretches[:-1]


def draw_interruptions(dice, stretches):
    moments = {moment: length for stretch in stretches for moment, (_, length) in stretch.moments.items()}
    interruptions = []
    for moment in dice.choices(list(moments), k=dice.randint(1, 3)):
        names = [dice.choice(FIRST_POKES)] + dice.choices(list(POKES), k=dice.choice([0, 0, 1, 2, 3, 5]))
        delay = dice.randint(0, moments[moment]) - 1000 * (names[0] in ('doze', 'soon'))  # they come a second later
        pokes = [(name, dice.choice([0, 20, 100, 400, 1200, 3500])) for name in names]
        leaves = dice.choice([0, 0, 0, 1, 2])
        interruptions.append(Interruption(moment, delay, [] if leaves and dice.random() < 0.5 else pokes, leaves))
    return interruptions


def poke_steps(author, name, time):
    def click(control):
        return pointer('click', author.controls[control]) + f'  # {control}'

    if name == 'hold':
        return [pointer('press', author.controls['hint']), f'wait {time}', pointer('release', author.controls['hint'])]
    if name == 'back':  # two pages on first, so that it stays within the glossary
        return [click('more'), 'wait 100', click('more'), 'wait 100', click('back'), f'wait {time}']
    if name in MENU:
        return choose(0, MENU.index(name), time) + [f'wait {time}']
    if name in ('corner', 'edge'):
        return [pointer('move', author.controls[name]) + f'  # {name}', f'wait {time}']
    return [{'restart': 'close', 'F1': 'key F1', 'F2': 'key F2'}.get(name) or click(name), f'wait {time}']


def way_back(author, pokes):
    """Closes whatever the pokes may have opened, in whatever order it lies."""
    closers = [POKES[name] for name, _ in reversed(pokes) if POKES[name]]
    steps = [f'wait {author.aside_time}']
    for name in ['wake'] * ('here' in closers or 'heard' in closers) + list(dict.fromkeys(closers)) * len(closers):
        steps += poke_steps(author, name, author.aside_time)
    return steps


def plan_run(author, interruptions):
    """The steps, in which `close` ends one start of the player, and the log, in which `*` stands for anything."""
    log, stretches = tell(author.story)
    steps, wanted, noted, at = [], [], 0, 0
    while at < len(stretches):
        stretch = stretches[at]
        if hit := next((each for each in interruptions if each.moment in stretch.moments), None):
            steps.append(f'wait {max(stretch.moments[hit.moment][0] + hit.delay, 0)}')
            # A message about a missing medium would close an open menu.
            steps += [step for name, time in hit.pokes if not (author.misses_media and name in MENU)
                      for step in poke_steps(author, name, time)]
            if 'away' in dict(hit.pokes):  # nothing else can be done there
                steps += poke_steps(author, 'home', 100)
            if hit.leaves and stretch.pages and not author.misses_media:  # their message could swallow the click
                [last] = stretch.pages[-hit.leaves:][0]
                steps += ['# leaves the page', *stretches[last].act]
                wanted += log[noted:stretch.notes_before] + ['*']
                at, stretch = last + 1, stretches[last + 1]
                noted, log[-1] = stretch.notes_before, 'score=*'
            steps += way_back(author, hit.pokes)
        steps += [f'wait {stretch.time + SPARE_TIME}', f'shot rest{at + 1}.png'] + stretch.act
        at += 1
    return steps, ' '.join(wanted + log[noted:])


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
    for name in PIECES:
        shutil.copy(folder / f'{name}.q6r', drive / f'{name.upper()}.Q6R')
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
    _, stretches = tell(author.story)
    for rest, cells in sorted(pictures.items()):
        for cell, pixels in enumerate(cells):
            owner = author.owners[cell] if cell < len(author.owners) else 'something'
            wanted, is_blank = stretches[rest - 1].cells.get(cell, 'hide'), pixels == BLANK
            if wanted == ('show' if is_blank else 'hide'):
                raise Broken('erasing', f'{owner} {"is missing" if is_blank else "stays"} in rest{rest}.png')
            if pixels != undisturbed[rest][cell] and not owner.endswith('.field'):  # its caret blinks
                raise Broken('picture', f'{owner} is not as in the undisturbed run in rest{rest}.png')


def first_failure(programs, folder, lesson, runs):
    """The interruptions of the first run that breaks a rule, with the rule and how; None when all is well."""
    author = Author(lesson)
    for name, text in zip(PIECES, [author.text, author.other_text]):
        (folder / f'{name}.txt').write_text(text)
        subprocess.run([programs / 'make_piece', f'{name}.txt', f'{name}.q6r'], cwd=folder, check=True)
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

def without(values, at, instead=()):
    return [*values[:at], *instead, *values[at + 1:]]


def simpler_items(item):
    kind = KINDS.get(item.kind, Kind(0, len(item.bodies), 0, {}))
    for n, body in enumerate(item.bodies):
        if len(item.bodies) > kind.least and (item.kind != 'book' or n > 1):
            yield dataclasses.replace(item, bodies=without(item.bodies, n))
        for at, inner in enumerate(body):
            for instead in [[], *filter(None, inner.bodies), *([each] for each in simpler_items(inner))]:
                yield dataclasses.replace(item, bodies=without(item.bodies, n, [without(body, at, instead)]))
    for key, values in kind.options.items():
        if item.options[key] != values[0]:
            yield dataclasses.replace(item, options={**item.options, key: values[0]})


def simpler_cases(lesson, interruptions):
    for at, each in enumerate(interruptions):
        yield lesson, without(interruptions, at)
        for n in range(len(each.pokes)):
            yield lesson, without(interruptions, at, [dataclasses.replace(each, pokes=without(each.pokes, n))])
        if each.leaves:
            yield lesson, without(interruptions, at, [dataclasses.replace(each, leaves=0)])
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
    _, stretches = tell(Author(lesson).story)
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
