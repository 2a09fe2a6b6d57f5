"""The outline of a made-up lesson: items that hold further items, drawn by dice."""
import collections
import dataclasses
import itertools

SOMETIMES = [False, False, True]
SLOW = ['', '', 'works', 'waits']  # what the script does
ERASED = ['at_next_branch', 'after_branch', 'on_exit']
CONCURRENCY = ['waits', 'waits', 'concurrent', 'concurrent', 'perpetual']
MEDIUM = {'concurrency': CONCURRENCY, 'missing': [False] * 7 + [True], 'sync': ['time', 'position', 'both'],
          'slow': SLOW}

# For each kind of item: how often it is drawn, the least and the most bodies of further items that it has, and its
# options. The first value of an option is the plainest.
Kind = collections.namedtuple('Kind', 'weight least most options')
KINDS = {
    'display': Kind(4, 0, 0, {'transition': SOMETIMES, 'slow': SLOW, 'shared': SOMETIMES}),
    'drawing': Kind(2, 0, 0, {}),
    'wait': Kind(3, 0, 0, {'until': ['time', 'countdown', 'ends_by_key', 'ends_by_click', 'shows_button']}),
    'save': Kind(1, 0, 0, {}),
    'motion': Kind(1, 0, 0, {'concurrency': CONCURRENCY}),
    'slide': Kind(2, 1, 1, {'moves': ['to_line_point', 'to_path_point']}),
    'drag': Kind(2, 1, 1, {}),
    'stack': Kind(1, 1, 1, {'ink': ['opaque', 'inverse', 'transparent'], 'layer': [0, 2]}),
    'counter': Kind(2, 1, 1, {}),
    'erase': Kind(1, 1, 1, {'transition': SOMETIMES}),
    'goto': Kind(3, 0, 0, {'waits': [0, 0, 1, 2]}),
    'leap': Kind(5, 1, 1, {'out_of': ['map', 'decision', 'question', 'aside'], 'back': SOMETIMES, 'erased': ERASED}),
    'alarm': Kind(3, 2, 2, {'rung_by': ['icon', 'learner', 'arrival'],
                            'branch': ['return', 'return', 'exit_interaction', 'try_again', 'continue']}),
    'sound': Kind(4, 0, 2, {**MEDIUM, 'follows': [False, True]}),
    'movie': Kind(2, 0, 2, MEDIUM),
    'decision': Kind(2, 1, 2, {'repeat': ['once', 'fixed', 'all_paths'], 'erased': ERASED, 'pauses': SOMETIMES}),
    'lottery': Kind(2, 2, 3, {'erased': ERASED, 'pauses': SOMETIMES}),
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
                           'has_links': SOMETIMES, 'has_hint': SOMETIMES, 'by_history': SOMETIMES,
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


def has_book(items):
    return any(item.kind == 'book' or any(map(has_book, item.bodies)) for item in items)


def without(values, at, instead=()):
    return [*values[:at], *instead, *values[at + 1:]]


def simpler_items(item):
    """The item with one thing less, in each way that there is."""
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
