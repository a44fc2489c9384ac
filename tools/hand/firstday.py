"""The first day with Lidvar, by keyboard and in the real program: the firm's card, a customer, an invoice."""

import sys
import tempfile
from datetime import date

from books import Books

with tempfile.TemporaryDirectory() as home:
    lidvar = Books(home, *sys.argv[1:])
    lidvar.answers = {'Zatwierdzić nową pozycję': 'Return'}
    lidvar.start()
    try:
        lidvar.do('@Nazwa', '=ŻAK', '@NIP', '=5260250274', '!OK')
        lidvar.do('Return')  # "Wprowadzić zmiany w oknie FIRMY?"
        assert 'ŻAK' in lidvar.see(), lidvar.see()
        lidvar.do('!Kontrah.', 'Insert', '=JEŻ', 'Alt+PgDown')
        lidvar.document('S', 'FS/1', 'JEŻ', date.today().strftime('%d-%m-%Y'), '1230', ['7 23 1000'])
        assert '| FS/1 | JEŻ | towar | 1 000,00 |  | 230,00 |  | 1 230,00 |' in lidvar.see(), lidvar.see()
    finally:
        lidvar.kill()
