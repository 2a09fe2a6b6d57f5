"""What the learner of a made-up lesson does: the acts of its story, and interruptions."""
import dataclasses

from made_up.frame import MENU, POKES
from made_up.story import choose, pointer, tell

SPARE_TIME = 8000  # that the learner waits beyond the story's own time

FIRST_POKES = ['help', 'F1', 'hint', 'hold', 'save', 'glossary', 'glossary', 'link', 'doze', 'soon', 'restart',
               'restart', 'tip', 'F2', 'word', 'corner', 'edge', 'away', 'topics']
WORDS = ['glossary', 'link']  # that lead into the glossary
# The learner then leaves the page, goes back to the one before, or begins it again; `anew` restarts the piece.
CHANGES = ['leave', 'leave', 'back', 'again', 'anew']


@dataclasses.dataclass
class Interruption:
    moment: tuple  # an item's name, and which of its times and rests
    delay: int
    pokes: list  # each with the time that passes behind it
    change: str  # or ''
    depth: int  # of the page that changes: 1 is the innermost one

    def __str__(self):
        return ' '.join([name for name, _ in self.pokes] + [self.change] * bool(self.change) + ['at', self.moment[0]])


def draw_interruptions(dice, stretches):
    moments = {moment: length for stretch in stretches for moment, (_, length) in stretch.moments.items()}
    limited = {moment for stretch in stretches for moment in stretch.moments
               if any(name.startswith('deadline') for name, _ in stretch.moments)}
    interruptions = []
    for moment in dice.choices(list(moments), k=dice.randint(1, 3)):
        names = [dice.choice(FIRST_POKES)] + dice.choices(list(POKES), k=dice.choice([0, 0, 1, 2, 3, 5]))
        delay = dice.randint(0, moments[moment]) - 1000 * (names[0] in ('doze', 'soon'))  # they come a second later
        pokes = [(name, dice.choice([0, 20, 100, 400, 1200, 3500])) for name in names]
        change = dice.choice([''] * 6 + CHANGES)
        if change == 'back':  # out of the glossary, the topics, or one over the other: each poke shows a page
            looks_up = [[dice.choice(WORDS)] + ['more'] * dice.choice([0, 1, 2]),
                        ['topics'] + ['further'] * dice.choice([0, 1, 2])]
            pokes = [(name, None) for names in dice.sample(looks_up, dice.choice([1, 2])) for name in names]
        # A deadline that runs out closes what was looked up, also just before it.
        if change and (dice.random() < 0.5 or change == 'back' and moment in limited):
            pokes = []
        interruptions.append(Interruption(moment, delay, pokes, change, dice.choice([1, 1, 2])))
    return interruptions


def poke_steps(author, name, time=None):
    """Without a time, until all has come to rest."""
    time = author.aside_time if time is None else time

    def click(control):
        return pointer('click', author.controls[control]) + f'  # {control}'

    if name == 'hold':
        return [pointer('press', author.controls['hint']), f'wait {time}', pointer('release', author.controls['hint'])]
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
        steps += poke_steps(author, name)
    return steps


def change_page(author, hit, visits):
    """The steps that do so, and where the story then goes on; nothing if the learner is on no page."""
    if hit.change == 'anew':
        return poke_steps(author, 'anew'), (0, 0)
    if not hit.change or not visits:
        return [], None
    visit = visits[-hit.depth:][0]
    if hit.change == 'again':
        return visit.ways['again'], visit.begins
    if hit.change == 'back' and visit.before:  # through all pages that were looked up
        return ([*visit.ways['back'], f'wait {author.aside_time}'] * len(hit.pokes) + visit.ways['back'],
                visit.before.begins)
    return (visit.ways['leave'], visit.ends) if 'leave' in visit.ways else ([], None)


def plan_run(author, interruptions):
    """The steps, in which `close` ends one start of the player, and the log, in which `*` stands for anything."""
    notes, score, stretches = tell(author.story)
    coming, steps, wanted, noted, at = list(interruptions), [], [], 0, 0
    while at < len(stretches):
        stretch = stretches[at]
        if hit := next((each for each in coming if each.moment in stretch.moments), None):
            coming.remove(hit)  # the walk may come by again
            steps.append(f'wait {max(stretch.moments[hit.moment][0] + hit.delay, 0)}')
            # A message about a missing medium would close an open menu, and could swallow a click.
            steps += [step for name, time in hit.pokes if not (author.misses_media and name in MENU)
                      for step in poke_steps(author, name, time)]
            if 'away' in dict(hit.pokes):  # nothing else can be done there
                steps += poke_steps(author, 'home', 100)
            change, place = change_page(author, hit, stretch.visits)
            if place and not author.misses_media:
                steps += [f'# {hit.change}', *change]
                wanted += notes[noted:stretch.notes] + ['*']
                at, noted = place
                stretch, score = stretches[at], '*'
            steps += way_back(author, hit.pokes)
        steps += [f'wait {stretch.time + SPARE_TIME}', f'shot rest{at + 1}.png'] + stretch.act
        at += 1
    return steps, ' '.join([*wanted, *notes[noted:], f'score={score}'])
