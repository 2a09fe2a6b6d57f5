"""What stands around a lesson's flowline: a bar with Help and much else, the glossary, and the pieces beside it."""
from made_up.story import (CELL, COLUMNS, FOR_EVER, MEDIUM_TIME, MENU_BAR, ROWS, block, calculation, corners, note,
                           perpetual, perpetual_button, rectangle)

# What the learner may do in between, and the control that puts an end to it. `doze` switches the time-out on, `soon` a
# condition that comes true by itself; `corner` and `edge` are places that the pointer only passes.
POKES = {'help': 'ok', 'F1': 'ok', 'glossary': 'close', 'link': 'close', 'doze': 'here', 'soon': 'heard', 'tip': 'read',
         'F2': 'read', 'word': 'close', 'corner': 'seen', 'edge': 'close', 'away': 'home', 'topics': 'done',
         **dict.fromkeys(['hint', 'hold', 'save', 'restart', 'more', 'further', 'back', 'close', 'done', 'ok', 'here',
                          'heard', 'read', 'seen'])}
MENU = ['tip', 'word', 'ring']
CONTROLS = ([name for name in POKES if name not in ('F1', 'F2', 'hold', 'restart', *MENU)] +
            ['home', 'anew', 'wake', 'asleep', 'choose r', 'choose w'])

WINDOW = ['menu_bar', 'size = own', f'window = i16 0 0 {CELL * COLUMNS} {CELL * ROWS + MENU_BAR}']


def whole_piece(author, flow, help_lines, entry, leaving):
    """Around the flowline stand a bar with Help, a book of topics and the time-out, and the glossary."""
    controls = author.controls

    def button(icon, name, *settings):
        return perpetual_button(icon, name, controls[name.removeprefix('no ')], *settings)

    def command(name, *statements):
        return button('calculation', name, block('script', *statements))

    def shown(name):
        return block(f'display "{name}"', rectangle(author.cell(name), 'blue'))

    def until_click(name):
        return block(f'wait "{name}"', 'shows_button', f'button_place = i16 {corners(controls[name])}')

    def message(name, control):
        """It would stay until the learner's next answer, but an icon of its own takes it away."""
        return ['erased = at_next_branch', *shown(name), *until_click(control),
                *block(f'erase "no {name}"', f'objects = "{name}"')]

    def pointer_at(name):
        inside = corners(controls[name], 'CursorX > {} & CursorY > {} & CursorX < {} & CursorY < {}')
        return f'condition = "{inside}"'

    # The learner plays blind. A dimmed button swallows the click for a control that is not there just now.
    shields = [button('map', f'no {name}', 'active = "FALSE"', 'dims')
               for name in ('more', 'close', 'further', 'done', 'ok', 'here', 'read', 'seen', 'heard', 'home')]
    topics_bar = block('interaction "topics.bar"', button('navigate', 'further', 'destination = next'),
                       button('navigate', 'done', 'destination = exit_framework'))
    book = block('framework "topics.book"', block('list entry', topics_bar), shown('topic1'), shown('topic2'))
    # In an interaction of its own: what the learner opens by the bar's other buttons would close it.
    topics = block('interaction "topics.open"', button('map', 'topics', 'erased = at_next_branch', book))
    # Elsewhere Back may lead to a page of the lesson.
    goes_back = r'active = "Within@\"words\" | Within@\"topic2\""' if author.has_books else 'active = "TRUE"'
    # By its title its menu takes the place of the built-in one, in which the learner could quit.
    bar = block('interaction "File"', *shields, author.main_bar.lines,
                button('map', 'help', 'keys = "F1"', shown('advice'), help_lines, until_click('ok')),
                perpetual('wait "hint" hot_spot', 'highlights', 'time = "3"', f'area = {corners(controls["hint"])}'),
                button('navigate', 'glossary', 'calls', 'target = icon "word2"'),
                button('navigate', 'back', 'destination = back', goes_back, 'dims'),
                command('away', 'JumpFileReturn("OTHER")'),
                command('anew', 'Restart()'),
                command('save', 'SaveRecords(1)'),
                command('doze', 'TimeOutLimit := 1'),
                command('soon', 'soon := SystemSeconds + 1'),
                command('wake', 'TimeOutLimit := 0', 'soon := 0'),
                button('map', 'asleep', shown('still there'), until_click('here')),
                command('choose r', 'chosen := "r"'),
                command('choose w', 'chosen := "w"'),
                perpetual('map "tip" menu', 'keys = "F2"', message('trick', 'read')),
                perpetual('navigate "word" menu', 'calls', 'target = icon "word1"'),
                perpetual('calculation "ring" menu', block('script', 'rung := alarm')),
                perpetual('map "now" conditional', 'condition = "soon > 0 & SystemSeconds > soon"',
                          calculation('not again', 'soon := 0'), shown('bell'), until_click('heard')),
                perpetual('map "corner" conditional', pointer_at('corner'), message('mouse', 'seen')),
                perpetual('navigate "edge" conditional', pointer_at('edge'), 'calls', 'target = icon "word1"'))
    glossary_bar = block('interaction "words.bar"', button('navigate', 'more', 'destination = next'),
                         button('navigate', 'close', 'destination = exit_framework'))
    glossary = block('framework "words"', block('list entry', glossary_bar, entry),
                     leaving and block('list exit', leaving), shown('word1'), shown('word2'), shown('word3'))
    link = corners(controls['link'], r'text {},{} {},{} "<hot: calls \"word3\">W"')
    samples = 8 * MEDIUM_TIME
    return [*block('piece "Lesson"', 'resumes', WINDOW),
            *(f'variable {name}' for name in author.variables), 'style "hot" hot click',
            f'data "wave" = chars "RIFF" u32 {samples + 36} chars "WAVEfmt " u32 16 u16 1 1 u32 8000 8000 u16 1 8 '
            f'chars "data" u32 {samples} zeros {samples}',
            *block('display "link"', link), *bar, *topics, *author.side_bars.lines,
            *calculation('start', 'TimeOutGoTo(IconID@"asleep")'), *flow,
            *calculation('end', note('"end score=" ^ TotalScore ^ " "')), *block('wait "over"', FOR_EVER),
            *author.appendix, *glossary, *calculation('astray', note('"behind-the-glossary "'))]


def other_piece(home):
    """A room with a way back. Its menu, too, stands where the learner could quit."""
    way_back = perpetual_button('calculation', 'home', home, block('script', 'Quit()'))
    items = [perpetual(f'map "{name}" menu') for name in MENU]
    return [*block('piece "Other"', WINDOW), *block('interaction "File"', way_back, *items),
            *block('display "room"', rectangle(0, 'red')), *block('wait ""', FOR_EVER)]
