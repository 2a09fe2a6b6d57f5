"""Passages of a lesson: the text of their icons, and the story of the walk through them."""
import collections
import dataclasses
import zlib

CELL, COLUMNS, ROWS = 24, 14, 12  # everything that shows has a cell of the window to itself
MENU_BAR, MENU_ITEM = 19, 20  # their heights
MEDIUM_TIME = 2000  # of every sound and movie; all times are milliseconds
NEVER = 2_000_000_000
FOR_EVER = f'time = "{NEVER // 1000}"'
WHEN_ERASED = ['at_next_branch', 'after_branch', 'on_exit']

# --- The text ---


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


def rectangle(cell, colour):
    return corners(cell, 'rectangle {},{} {},{} fill ') + colour


def middle(cell):
    return cell % COLUMNS * CELL + CELL // 2, cell // COLUMNS * CELL + CELL // 2


def perpetual(head, *contents, branch='return'):
    return block(head, 'perpetual', f'branch = {branch}', *contents)


def perpetual_button(icon, title, cell, *settings, branch='return'):
    if icon == 'navigate':  # it shows nothing itself, so it makes no difference when that is to go
        settings = (f'erased = {WHEN_ERASED[zlib.crc32(f"{title} {cell}".encode()) % 3]}', *settings)
    return perpetual(f'{icon} "{title}" button', f'area = {corners(cell)}', *settings, branch=branch)


def perpetual_condition(name, condition, branch, lines):
    return block(f'interaction "{name}"', hang(f'{name}.answer', lines, 'conditional', 'perpetual',
                                               f'branch = {branch}', f'condition = "{condition}"'))


def calculation(name, *statements):
    return block(f'calculation "{name}"', block('script', *statements))


def note(text):
    return rf'AppendExtFile("C:\\LOG.TXT", {text})'


# --- What the learner does ---


def pointer(step, cell):
    return '{} {},{}'.format(step, *middle(cell))


def choose(menu, item, time=100):
    """Opens a menu and takes an item, both counted from 0. The first menu is File, the others show as ?."""
    x = 40 + 24 * menu - 12 if menu else 20
    return [f'click {x},{-MENU_BAR // 2}', f'wait {time}', f'click {x},{MENU_ITEM * item + MENU_ITEM // 2}']


# --- The story ---

# A story is a list of beats: a 'note' in the log; a 'score'; 'busy' for a time; an 'act' of the learner, as steps;
# 'show', 'hide' or 'maybe' a cell; a 'page' begins, with what the learner may do there at any time; a 'turn' is the act
# that leaves it at its end. Times and acts name their item.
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


@dataclasses.dataclass
class Visit:
    """To a page. Its ends are places in the story: a stretch, counted from 0, and the number of notes before."""
    ways: dict  # steps that the learner may take there at any time, by what they do
    begins: tuple
    before: 'Visit'  # to which Back leads
    ends: tuple = None


@dataclasses.dataclass
class Stretch:
    """From one act of the learner to the next."""
    notes: int  # before it
    visits: list = None  # to the pages that the walk is inside for all of it
    moments: dict = dataclasses.field(default_factory=dict)  # when each begins, and how long it lasts
    time: int = 0
    cells: dict = None  # at the rest before the act
    act: list = None


def tell(story):
    """The notes that the story gives, its score and its stretches."""
    notes, score, cells, visits, left, counts = [], 0, {}, [], None, collections.Counter()
    stretches = [Stretch(0)]
    for kind, what, name in story:
        stretch = stretches[-1]
        if kind == 'note':
            notes.append(what)
        elif kind == 'score':
            score += what
        elif kind == 'page':
            visits.append(Visit(what, (len(stretches) - 1, len(notes)), left if 'back' in what else None))
        elif kind in ('show', 'hide', 'maybe'):
            cells[what] = kind
        else:
            if stretch.visits is None:
                stretch.visits = list(visits)
            counts[name] += 1
            stretch.moments[name, counts[name]] = stretch.time, what if kind == 'busy' else MEDIUM_TIME
            if kind == 'busy':
                stretch.time += what
                continue
            if kind == 'turn':
                left = visits.pop()
                left.ends = len(stretches), len(notes)
                if left.before and what == left.ways['back']:  # the learner is again where that visit was
                    left = left.before.before
            stretch.cells, stretch.act = dict(cells), what
            stretches.append(Stretch(len(notes)))
    return notes, score, stretches[:-1]
