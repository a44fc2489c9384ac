#!/usr/bin/env python3
"""Uses Lidvar by keyboard where there is no display, step by step or from a script.

    export HAND=/tmp/trial                    a home folder of its own, with its own books
    tools/hand/hand.py start 2014-02-10       starts the program there at 9 o'clock of that day (package faketime)
    tools/hand/hand.py Insert =S "@Nr dowodu" =FS/1 Return
    tools/hand/hand.py see                    what the window shows; "picture FILE.png" how it looks
    tools/hand/hand.py kill                   as a power cut

Steps: F7, Ctrl+Return, Tab*3 are keys; =Kowalski is typed; !Tak clicks what is called so; "@Data wpisu" goes into the
field of that name ("names" shows them) or beside that label; /Zbiory/Archiwizacja goes through the menus. Afterwards
the window is told: "*" has the keyboard, "~" is switched off, "> «…»" is the current row and cell.

In a script: program = Program('/tmp/trial'); program.start('2014-02-10'); program.do('F7', '=ABC'); program.see()
"""

import os
import signal
import socket
import subprocess
import sys
import time
from pathlib import Path

BUILD = Path(__file__).resolve().parents[2] / 'build'
CLOCK = '/usr/lib/x86_64-linux-gnu/faketime/libfaketime.so.1'


class Program:
    def __init__(self, home, program=BUILD / 'lidvar', library=BUILD / 'tools/hand/libhand.so'):
        self.home = Path(home).resolve()
        self.program = program
        self.library = library
        self.socket = self.home / 'hand'

    def start(self, day=None, arguments=(), through=()):
        """`through` is a command that starts it on another computer, as `nsenter` does."""
        self.home.mkdir(parents=True, exist_ok=True)
        self.socket.unlink(missing_ok=True)
        settings = {'HOME': self.home, 'XDG_RUNTIME_DIR': self.home, 'TMPDIR': self.home,
                    'QT_QPA_PLATFORM': 'offscreen', 'LIDVAR_HAND': self.socket, 'LD_PRELOAD': self.library}
        if day:
            settings |= {'LD_PRELOAD': f'{self.library}:{CLOCK}', 'FAKETIME': f'@{day} 09:00:00',
                         'FAKETIME_DONT_FAKE_MONOTONIC': 1, 'DONT_FAKE_MONOTONIC': 1}
        with open(self.home / 'log', 'ab') as log:
            process = subprocess.Popen([*through, 'env', *(f'{name}={value}' for name, value in settings.items()),
                                        self.program, *arguments], stdin=subprocess.DEVNULL, stdout=log, stderr=log,
                                       start_new_session=True)
        (self.home / 'process').write_text(str(process.pid))
        end = time.monotonic() + 60
        while not self.socket.exists():
            if process.poll() is not None or time.monotonic() > end:
                raise RuntimeError("Lidvar doesn't answer: " + (self.home / 'log').read_text()[-1000:])
            time.sleep(0.05)
        while self.ask('title') == 'no window':
            time.sleep(0.05)

    def ask(self, line):
        """Answers once the program rests."""
        with socket.socket(socket.AF_UNIX) as connection:
            connection.connect(str(self.socket))
            connection.sendall(line.encode() + b'\n')
            answer = b''
            while not answer.endswith(b'\0'):
                part = connection.recv(65536)
                if not part:
                    raise RuntimeError('Lidvar ended')
                answer += part
        return answer[:-1].decode()

    def do(self, *steps):
        orders = {'=': 'type', '!': 'click', '@': 'field', '/': 'menu'}
        for step in steps:
            isKey = step[0] not in orders or len(step) == 1
            refused = self.ask('key ' + step if isKey else orders[step[0]] + ' ' + step[1:])
            if refused:
                raise RuntimeError(f'{step}: {refused}\n{self.see()}')

    def title(self):
        return self.ask('title')

    def see(self, rows=30):
        return self.ask(f'see {rows}')

    def kill(self):
        os.killpg(int((self.home / 'process').read_text()), signal.SIGKILL)


def main(steps):
    if not steps or 'HAND' not in os.environ:
        sys.exit(__doc__)
    program = Program(os.environ['HAND'])
    if steps[0] == 'kill':
        return program.kill()
    if steps[0] in ('names', 'picture', 'see', 'title'):
        return print(program.ask(' '.join(steps)))
    if steps[0] == 'start':
        program.start(*steps[1:2], arguments=steps[2:])
    else:
        program.do(*steps)
    print(program.see())


if __name__ == '__main__':
    main(sys.argv[1:])
