"""Writes a made-up lesson down: the text of its pieces, and its story."""
import contextlib

from made_up.frame import CONTROLS, MENU, other_piece, whole_piece
from made_up.outline import has_book
from made_up.story import (CELL, COLUMNS, FOR_EVER, MEDIUM_TIME, NEVER, ROWS, Beat, Passage, block, calculation, choose,
                           corners, hang, middle, note, perpetual, perpetual_button, perpetual_condition, pointer,
                           rectangle)

CLOCK_PLACE = f'clock_place = i16 {CELL * COLUMNS - 20} {CELL * ROWS - 20}'
SLOW_SCRIPTS = {'': [], 'works': ['due := SystemSeconds + 0.5', 'repeat while SystemSeconds < due', 'end repeat'],
                'waits': ['SyncWait(0.5)']}  # since the last SyncPoint
WIPE = 'transition = wipe_down'


class Author:
    """There is a method for each kind of item, which gives a passage."""

    def __init__(self, lesson):
        self.owners = []  # of the cells
        self.restless = set()  # cells that may look different each time
        self.twins = {}  # cells that look the same whenever both of them show something
        self.silent = False  # no log is written
        self.passive = False  # nothing is asked of the learner
        self.is_ringing = False  # the response to that button is still open, and it does nothing
        self.in_pane = False  # where a jump back erases less than in a map
        self.in_maps = set()  # cells of maps, of which a jump to before the map erases only some
        self.menus = 1  # in the menu bar
        self.variables = ['due', 'chosen', 'alarm', 'rung', 'soon']
        self.library = []  # displays that live there
        self.main_bar = Passage()  # buttons that open books
        self.side_bars = Passage()  # of responses to stay in: an answer to their own bar would put an end to them
        self.appendix = []  # books that are called
        self.misses_media = False
        self.aside_time = 2 * MEDIUM_TIME  # no interruption takes longer to come to rest, with all exit panes
        self.has_books = has_book(lesson.bodies[0])
        self.controls = {name: self.cell(name) for name in CONTROLS}
        flow = self.body(lesson.bodies[0])
        with self.mode(silent=True, passive=True):
            asides = [self.body(body) for body in lesson.bodies[1:]]
        self.aside_time += sum(aside.time() for aside in asides)
        self.pieces = {'PIECE.Q6R': whole_piece(self, flow.lines, *(aside.lines for aside in asides)),
                       'OTHER.Q6R': other_piece(self.controls['home']),
                       'SHARED.Q6E': ['library "Shared"', *sum(self.library, []), 'map "last"']}
        self.story = [Beat('maybe', cell) for cell in self.controls.values()]
        self.story += self.main_bar.story + self.side_bars.story + flow.story
        self.story += [Beat('note', 'end'), Beat('act', [], 'end')]

    def cell(self, owner):
        self.owners.append(owner)
        return len(self.owners) - 1

    def keep_row(self):
        """The next two cells lie side by side: what moves between them covers no button on its way."""
        if len(self.owners) % COLUMNS == COLUMNS - 1:
            self.cell('nothing')

    def variable(self, name):
        self.variables.append(name)
        return name

    @contextlib.contextmanager
    def mode(self, **switches):
        before = {name: getattr(self, name) for name in switches}
        vars(self).update({name: before[name] or is_on for name, is_on in switches.items()})
        yield
        vars(self).update(before)

    def body(self, items):
        return sum((getattr(self, item.kind)(item.name, *item.bodies, **item.options) for item in items), Passage())

    # --- Single icons ---

    def icon(self, kind, name, *settings, story=(), script=()):
        """An icon that notes its name in the log."""
        statements = [*[note(f'"{name} "')] * (not self.silent), *script]
        lines = block(f'{kind} "{name}"', statements and block('script', *statements), *settings)
        return Passage(lines, [Beat('note', name)] * (not self.silent) + list(story))

    def picture(self, name, *settings, beat='show', script=()):
        cell = self.cell(name)
        return cell, self.icon('display', name, rectangle(cell, 'red'), *settings, story=[Beat(beat, cell)],
                               script=script)

    def display(self, name, transition, slow, shared):
        cell = self.cell(name)
        picture = rectangle(cell, 'red')
        if shared:
            self.library.append(block(f'display "{name}"', picture))
            picture = f'link "SHARED.Q6E" {6 + len(self.library)} "{name}"'  # its icons are numbered from 7
        story = [Beat('show', cell)] + [Beat('busy', 500, name)] * (bool(slow) + transition)
        return self.clock(name, slow) + self.icon('display', name, picture, transition and WIPE, story=story,
                                                  script=SLOW_SCRIPTS[slow])

    def clock(self, name, slow):
        """What the script of the icon behind it waits from. With a sync point of its own that would wait for itself."""
        return Passage(calculation(f'{name}.clock', 'SyncPoint()') if slow == 'waits' else [])

    def drawing(self, name):
        cell = self.cell(name)
        box = corners(cell, 'Box(7, {}, {}, {}, {})')
        return self.icon('calculation', name, story=[Beat('show', cell)], script=[box])

    def save(self, name):
        return self.icon('calculation', name, script=['SaveRecords(1)'])

    def wait(self, name, until):
        if until in ('time', 'countdown') or self.passive:
            clock = until == 'countdown' and ['countdown', CLOCK_PLACE]
            return self.icon('wait', name, 'time = "1"', clock, story=[Beat('busy', 1000, name)])
        cell = self.cell(name)
        step = 'type x' if until == 'ends_by_key' else pointer('click', cell)
        return self.icon('wait', name, until, until == 'shows_button' and f'button_place = i16 {corners(cell)}',
                         story=[Beat('maybe', cell), Beat('act', [step], name), Beat('hide', cell)])

    def stay(self, name, story=()):
        """A wait until the learner goes on. This happens before that."""
        wait = self.wait(name, 'shows_button')
        return Passage(wait.lines, wait.story[:-2] + list(story) + wait.story[-2:])

    # --- What changes a display ---

    def motion(self, name, concurrency):
        self.keep_row()
        start, shown = self.picture(f'{name}.object')
        end = self.cell(f'{name}.goal')
        x, y = middle(end)
        settings = [f'target "{name}.object"', f'x = "{x}"', f'y = "{y}"', 'time = "1"', f'concurrency = {concurrency}']
        story = [Beat('hide', start), Beat('show', end), Beat('busy', 1000, name)]
        return shown + self.icon('motion', name, settings, story=story)

    def slide(self, name, meanwhile, moves):
        """A motion that follows a variable."""
        self.keep_row()
        start, shown = self.picture(f'{name}.object')
        end = self.cell(f'{name}.goal')
        (x1, y1), (x2, y2) = middle(start), middle(end)
        way = f'range = i16 {x1} {y1} {x2} {y2}' if moves == 'to_line_point' else f'path {x1},{y1} {x2},{y2}'
        value = self.variable(name)
        off = Passage(calculation(f'{name}.off', f'{value} := 0'), [Beat('hide', end)])
        follows = self.icon('motion', name, f'target "{name}.object"', f'moves = {moves}', way, 'x = "0"',
                            'end_x = "10"', f'value_x = "{value}"', 'time = "0.3"', 'concurrency = perpetual')
        goes = self.icon('calculation', f'{name}.goes', script=[f'{value} := 10'],
                         story=[Beat('busy', 500, name), Beat('hide', start), Beat('show', end)])
        return off + shown + follows + self.body(meanwhile) + goes

    def drag(self, name, meanwhile):
        """The learner drags a display. It stays there."""
        start, shown = self.picture(f'{name}.object', 'movable = freely')
        if self.passive:
            return shown + self.body(meanwhile)
        end = self.cell(f'{name}.goal')
        steps = [pointer('press', start), pointer('move', end), pointer('release', end)]
        dragged = self.stay(name, [Beat('act', steps, name), Beat('hide', start), Beat('show', end)])
        return Passage([], [Beat('hide', end)]) + shown + dragged + self.body(meanwhile)

    def counter(self, name, meanwhile):
        """A text that shows a variable, beside one that shows what it becomes."""
        cell, twin = self.cell(name), self.cell(f'{name}.twin')
        self.twins[cell] = twin
        value = self.variable(name)
        live = self.icon('display', name, corners(cell, 'text {},{} {},{} ') + f'"{{{value}}}"', 'updates_variables',
                         story=[Beat('maybe', cell)])
        still = self.icon('display', f'{name}.twin', corners(twin, 'text {},{} {},{} "8"'), story=[Beat('show', twin)])
        counts = self.icon('calculation', f'{name}.counts', script=[f'{value} := {value} + 5'],
                           story=[Beat('show', cell)])
        return Passage(calculation(f'{name}.off', f'{value} := 3')) + live + still + self.body(meanwhile) + counts

    def stack(self, name, meanwhile, ink, layer):
        """Three displays that lie over each other, until the middle one goes."""
        cell = self.cell(name)
        low = self.icon('display', f'{name}.low', rectangle(cell, 'yellow'), story=[Beat('show', cell)])
        middle = self.icon('display', f'{name}.middle', rectangle(cell, f'blue ink {ink}'), f'layer = "{layer}"')
        top = self.icon('display', f'{name}.top', corners(cell, 'ellipse {},{} {},{} fill red ink ') + ink)
        goes = self.icon('erase', name, f'objects = "{name}.middle"')
        return low + middle + top + self.body(meanwhile) + goes

    def erase(self, name, meanwhile, transition):
        cell, shown = self.picture(f'{name}.object')
        erased = self.icon('erase', name, f'objects = "{name}.object"', transition and WIPE, story=[Beat('hide', cell)])
        return shown + self.body(meanwhile) + erased

    # --- Jumps ---

    def goto(self, name, waits):
        jump = self.icon('calculation', name, story=[Beat('busy', 500, name)] * waits,
                         script=['SyncPoint()', 'SyncWait(0.5)'] * waits + [f'GoTo(IconID@"{name}.target")'])
        return jump + Passage(self.icon('map', f'{name}.skipped').lines) + self.icon('map', f'{name}.target')

    def leap(self, name, inside, out_of, back, erased):
        """A jump out of what is around it: to an icon behind that, or first to one before it."""
        if self.passive and out_of in ('question', 'aside'):
            out_of = 'decision'
        if (out_of, erased) == ('aside', 'on_exit'):  # whatever the jump leads into would keep it until its own exit
            erased = 'after_branch'
        laps = self.variable(name)
        back_first = f'if {laps} = 1 then GoTo(IconID@"{name}.first")'
        jump = self.icon('calculation', f'{name}.jumps', script=[f'{laps} := {laps} + 1', *[back_first] * back,
                                                                 f'GoTo(IconID@"{name}.last")'])
        with self.mode(passive=out_of == 'aside'):
            inside = self.body(inside) + jump + Passage(self.icon('map', f'{name}.skipped').lines)
        first, last = (self.icon('map', f'{name}.{end}') for end in ('first', 'last'))
        around = self.surround(name, inside, out_of, erased)
        left = around.cells('maybe' if out_of == 'map' else 'hide')
        story = (first.story + around.story + left) * back + first.story + around.story + left * (out_of != 'map')
        return Passage(calculation(f'{name}.off', f'{laps} := 0') + first.lines + around.lines + last.lines,
                       story + last.story)

    def surround(self, name, inside, kind, erased):
        """Puts the passage into a map, a decision, or the response to a button, here or aside from the flowline."""
        if kind == 'map':
            self.in_maps |= {beat.what for beat in inside.cells('hide')}
            return Passage(block(f'map "{name}"', inside.lines), inside.story)
        if kind == 'decision':
            return Passage(block(f'decision "{name}"', hang(f'{name}.path', inside.lines, '', f'erased = {erased}')),
                           inside.story)
        cell = self.cell(f'{name}.button')
        shown, story = [Beat('maybe', cell)], [Beat('act', [pointer('click', cell)], name)] + inside.story
        button = [f'map "{name}.go" button', f'area = {corners(cell)}', f'erased = {erased}', inside.lines]
        if kind == 'question':
            return Passage(block(f'interaction "{name}"', block(*button)), shown + story)
        self.side_bars += Passage(block(f'interaction "{name}.bar"', perpetual(*button)), shown)
        return Passage(block(f'wait "{name}"', FOR_EVER), story)

    def alarm(self, name, answer, meanwhile, rung_by, branch):
        """A response that is taken as soon as an icon, or the learner during a wait, has set a variable.

        Or as the walk arrives at an icon, which then runs behind the response. Only one that returns can do that.
        """
        by_learner = rung_by == 'learner' and not self.passive and not self.is_ringing
        by_arrival = rung_by == 'arrival' and branch == 'return'
        # What comes between the arrival and the response, a key or a time-out, has it taken again, rightly.
        with self.mode(is_ringing=by_learner and branch == 'return', silent=by_arrival, passive=by_arrival):
            answer = self.body(answer)
        meanwhile, hold, ring = self.body(meanwhile), Passage(), []
        flag = self.variable(name)
        off, rings, condition = f'{flag} := 0', f'{flag} := {flag} + 1', f'{flag} = 1'
        if by_arrival:
            condition = rf'{flag} = 0 & Within@\"{name}.rings\"'
            answer = Passage(calculation(f'{name}.taken', f'{flag} := 1')) + answer
        elif by_learner:
            off, rings, condition = 'rung := ""', f'alarm := "{name}"', rf'rung = \"{name}\"'
            hold = self.wait(f'{name}.hold', 'shows_button')
            ring = [Beat('act', choose(0, MENU.index('ring')), name)]
        rings = self.icon('calculation', f'{name}.rings', script=[rings])
        lines = (calculation(f'{name}.off', off) + perpetual_condition(name, condition, branch, answer.lines) +
                 meanwhile.lines + rings.lines + hold.lines)

        told = answer.story + answer.cells('hide')
        if by_arrival:
            return Passage(lines, meanwhile.story + told + rings.story)
        rung = meanwhile.story + rings.story + hold.story[:-2]  # the wait's end has an act of its own
        if branch != 'return':  # the walk goes on from the response, and comes by a second time
            left = [Beat('maybe' if self.in_pane or beat.what in self.in_maps else 'hide', beat.what)
                    for beat in (meanwhile + hold).cells('hide')]
            told = left + told + rung
        return Passage(lines, rung + ring + told + hold.story[-2:])

    # --- Media ---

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
        lines, story, used = [], [Beat('busy', 500, name)] * bool(slow) + [Beat('busy', 600, name)], Passage()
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
        script = slow and block('script', SLOW_SCRIPTS[slow])
        lines = block(f'{kind} "{name}"', settings, f'concurrency = {concurrency}', script, lines)
        return self.clock(name, slow) + Passage(lines, story)

    # --- Decisions ---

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
        story = []
        for lap in range({'once': 1, 'fixed': 3, 'all_paths': len(paths)}[repeat]):
            path = paths[lap % len(paths)]
            # What stays goes early if the next lap jumps back to before it.
            story += path.story + held + path.cells('maybe' if erased == 'on_exit' else 'hide')
        settings = [f'repeat = {repeat}'] + ['times = "3"'] * (repeat == 'fixed')
        return self.branches(name, paths, story, settings, f'erased = {erased}', holds)

    def branches(self, name, paths, story, settings, *path_settings):
        hung = [hang(f'{name}.path{n + 1}', path.lines, '', *path_settings) for n, path in enumerate(paths)]
        return Passage(block(f'decision "{name}"', 'resets_paths', settings, *hung),
                       story + sum(paths, Passage()).cells('hide'))

    def lottery(self, name, *paths, erased, pauses):
        """A decision that takes each path once, in an order that nobody knows."""
        holds, held = self.pause(name, pauses)
        drawn = self.variable(name)
        with self.mode(silent=True, passive=True):
            paths = [self.body(items) + Passage(calculation(f'{name}.drawn{n}', f'{drawn} := {drawn} + {10 ** n}'))
                     for n, items in enumerate(paths)]
        any_path = sum(paths, Passage()).cells('maybe')
        self.restless |= {beat.what for beat in any_path}
        longest = [Beat('busy', max(path.time() for path in paths), name)]
        lottery = self.branches(name, paths, (any_path + longest + held) * len(paths),
                                ['repeat = all_paths', 'branching = random_unused'], f'erased = {erased}', holds)
        tells = Passage(calculation(f'{name}.tells', note(f'"{name}=" ^ {drawn} ^ " "')),
                        [Beat('note', f'{name}={"1" * len(paths)}')])
        return Passage(calculation(f'{name}.off', f'{drawn} := 0')) + lottery + (Passage() if self.silent else tells)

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
        self.keep_row()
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
        self.restless.add(field)  # its caret blinks
        holds, held = self.pause(name, pauses and not is_late)
        kind = {'shortcut': 'menu', 'choice': 'conditional', 'guess': 'conditional'}.get(by, by)
        self.menus += kind == 'menu'
        wrong = self.body(on_mistake)
        with self.mode(passive=is_late):  # a time limit erases nothing, so no picture is taken behind it
            last = self.body(on_end)
        self.menus -= kind == 'menu'
        # A limit behind mistakes outlasts the learner's patience with those. A rest comes before the next one.
        limit = NEVER if not is_late else 1_000_000 + 8 * wrong.time() if mistakes else 1500
        rest = self.stay(f'{name}.over') if is_late and mistakes else Passage()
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

        def answered(steps, score):
            """What a mistake has shown is gone by then, or goes now, or stays."""
            return [*wrong.cells('hide') * (erased == 'after_branch'), Beat('act', steps, name), Beat('score', score),
                    *glide, *wrong.cells('hide') * (erased == 'at_next_branch')]

        # The second time, a jump back takes away what the first time has left behind its target.
        left = wrong.cells('maybe') * (erased == 'on_exit')
        mistake = answered(wrong_steps, points) + left + wrong.story + echo.story
        end = {'right': answered(right_steps, 10 * points), 'tries_limit': [],
               'time_limit': [Beat('busy', limit, name), Beat('score', 10 * points)]}[ends]
        asked = Passage(lines, [Beat('show', own), Beat('maybe', field), *mistake * mistakes, *end, *last.story, *held])
        return before_wrong + before_right + asked + Passage([], asked.cells('hide')) + rest

    # --- Books ---

    def book(self, name, entry, leaving, *pages, entered, first, turns_back, bar_first, transition, greeting, by_menu,
             has_links, has_hint, by_history, branch):
        if self.passive:
            return Passage()
        is_called = 'called' in entered
        by_menu = by_menu and (bar_first or greeting != 'exit_interaction')  # else the order of the menus may change
        # Any other branch would end the call.
        bar, ways = self.page_bar(name, by_menu, has_hint, 'return' if is_called else branch)
        self.menus += by_menu and bar_first
        with self.mode(in_pane=True):
            entry = self.body(entry)
        entry = self.icon('map', f'{name}.entry') + (bar + entry if bar_first else entry + bar)
        self.menus += by_menu and not bar_first
        with self.mode(passive=True, in_pane=True):
            leaving = self.body(leaving)
        self.aside_time += leaving.time()
        has_books = [has_book(items) for items in pages]  # Back would lead into them
        pages = [self.body(items) if items else self.icon('map', f'{name}.blank{n}') for n, items in enumerate(pages)]
        self.menus -= by_menu
        if has_hint:  # the learner looks at it before beginning a page again from its first icon
            ways['again'] = [*ways['hint'], 'wait 100', *ways['again']]
            pages = [self.goto(f'{name}.top{n}', 2) + page for n, page in enumerate(pages)]
        links = [ways['next']] * len(pages)
        if has_links:
            links, pages = zip(*(self.linked(name, n, page, len(pages)) for n, page in enumerate(pages)))
        hello, host = Passage(), []
        if greeting:  # a response of the entry pane is taken on the first page
            guests = self.variable(name)
            hello = self.picture(f'{name}.hello')[1] + self.stay(f'{name}.greeted')
            host = (calculation(f'{name}.host', f'{guests} := 0') +
                    perpetual_condition(f'{name}.greets', f'{guests} = 1', greeting, hello.lines))
            pages = [Passage(calculation(f'{name}.guest', f'{guests} := {guests} + 1')) + page for page in pages]
        hung = [hang(f'{name}.page{n}', page.lines) for n, page in enumerate(pages)]
        lines = block(f'framework "{name}"', transition and WIPE, block('list entry', host, entry.lines),
                      leaving.lines and block('list exit', leaving.lines), *hung)

        first = 0 if entered == 'by_walk' else min(first, len(pages) - 1)
        story, at = entry.story + hello.story + hello.cells('hide'), first
        if greeting == 'exit_interaction':  # the walk goes on from there
            story, at = story + entry.story, 0
        before = at
        turns = ['next'] * (len(pages) - 1 - at) + ['previous'] * turns_back + ['exit_framework']
        for turn in turns:
            may = {'leave': links[at] if turn == 'next' else ways[turn], 'again': ways['again']}
            if at != before and not has_books[at] and not has_books[before]:
                may['back'] = ways['back']
            if turn == 'previous':
                leads_back = 'back' in may
            else:  # from a page that was called, with nothing turned since
                leads_back = is_called and len(turns) == 1 and not has_books[at]
            turns_by = may['leave']
            if by_history and leads_back:
                turns_by = ways['back']
                del may['leave']  # any other way there would be one more to go back
            story += [Beat('page', may), *pages[at].story, Beat('turn', turns_by, name), *pages[at].cells('hide')]
            before, at = at, (at + (1 if turn == 'next' else -1)) % len(pages)
        book = Passage(lines, story + leaving.story + (entry + leaving).cells('hide'))
        return book if entered == 'by_walk' else self.way_in(name, book, hung[first][0].split()[1], entered)

    def page_bar(self, name, by_menu, has_hint, branch):
        """What leads on from the pages of a book, and the steps for each way."""
        page = f'CurrentPageID@"{name}"'
        icons = {way: ('navigate', f'destination = {way}', branch) for way in ['next', 'previous', 'exit_framework']}
        again = f'GoTo(ChildNumToID({page}, 1))' if has_hint else f'GoTo({page})'
        icons['again'] = 'calculation', block('script', again), branch
        icons['back'] = 'navigate', 'destination = back', 'return'  # it is pressed in the glossary, too
        if has_hint:
            shown = block(f'display "{name}.hinted"', rectangle(self.cell(f'{name}.hinted'), 'blue'))
            icons['hint'] = 'map', ['erased = at_next_branch', *shown], 'return'
        if by_menu:
            items = [perpetual(f'{icon} "{way}" menu', does, branch=branch)
                     for way, (icon, does, branch) in icons.items()]
            return (Passage(block(f'interaction "?--{name}.bar"', *items)),
                    {way: choose(self.menus, n) for n, way in enumerate(icons)})
        cells = {way: self.cell(f'{name}.{way}') for way in icons}
        buttons = [perpetual_button(icon, f'{name}.{way}', cells[way], does, branch=branch)
                   for way, (icon, does, branch) in icons.items()]
        return (Passage(block(f'interaction "{name}.bar"', *buttons), [Beat('maybe', cell) for cell in cells.values()]),
                {way: [pointer('click', cell)] for way, cell in cells.items()})

    def linked(self, name, number, page, count):
        """The page with a word that leads to the next one, and the steps for that."""
        cell = self.cell(f'{name}.link{number}')
        text = corners(cell, 'text {},{} {},{} ') + rf'"<hot: \"{name}.page{(number + 1) % count}\">W"'
        word = Passage(block(f'display "{name}.link{number}"', text), [Beat('show', cell)])
        return [pointer('click', cell)], word + page  # two icons: the page is a map, which has the title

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
        return self.stay(f'{name}.title', story)
