"""Types documents into the ledger as a bookkeeper does, and stops at whatever it wasn't told how to answer.

    books = Books('/tmp/trial')
    books.start('2014-02-10')
    books.answers = {'Termin płatności uległ zmianie': 'Return'}    part of a question, and the step that answers it
    books.document('S', 'FS/1', 'KOWALSKI', '05-01-2014', '1230', ['7 23 1000'])

A position is what is typed from field to field, Enter after each; "-" leaves a field as it is.
"""

from hand import Program


class Asked(Exception):
    """A question that nobody expected: the program waits there."""


class Books(Program):
    LEDGER = 'KSIĘGA PRZYCHODÓW'  # other books have another title
    answers = {}

    def step(self, *steps):
        """Does them in the ledger's window, and answers what is asked after each."""
        for step in steps:
            self.do(step)
            while not self.title().startswith(self.LEDGER):
                question = self.see()
                answer = next((answer for part, answer in self.answers.items() if part in question), None)
                if answer is None:
                    raise Asked(question)
                self.do(answer)

    def document(self, kind, number, contractor, date, total, positions, text='towar', fields=None):
        """`fields` are typed after the date, by their names: {'Data wystawienia': '03-01-2014'}."""
        if not self.title().startswith(self.LEDGER):
            self.do('!Księga')
        self.do('Insert')
        self.step('=' + kind, '@Nr dowodu', '=' + number, 'Return')
        if contractor:
            self.do('=' + contractor)
            if 'Nowa pozycja: ' in self.see():
                raise Asked(contractor + ' has no card yet')
            self.step('Return')
        self.step('@Zdarzenie2', '=' + text)
        for name, value in {'Data wpisu': date, **(fields or {}), 'Kwota brutto': total}.items():
            self.step('@' + name, '=' + value, 'Return')
        for position in positions:
            for typed in position.split(' '):
                self.step(*([] if typed == '-' else ['=' + typed]), 'Return')
        self.step('Alt+PgDown')
