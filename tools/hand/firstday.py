"""The first day with Lidvar, by keyboard and in the real program: the firm's card, a customer, an invoice."""

import sys
import tempfile

from hand import Program

with tempfile.TemporaryDirectory() as home:
    lidvar = Program(home, *sys.argv[1:])
    lidvar.start()
    try:
        lidvar.do('@Nazwa', '=ŻAK', '@NIP', '=5260250274', '!OK')
        lidvar.do('Return')  # "Wprowadzić zmiany w oknie FIRMY?"
        assert 'ŻAK' in lidvar.see(), lidvar.see()
        lidvar.do('!Kontrah.', 'Insert', '=JEŻ', 'Alt+PgDown')
        lidvar.do('!Księga', 'Insert', '=S', '=FS/1', 'Return', '=JEŻ', 'Return', '@Zdarzenie2', '=towar')
        lidvar.do('@Kwota brutto', '=1230', 'Return', '=7', 'Return', '=23', 'Return', '=1000', 'Return', 'Alt+PgDown')
        assert 'Zatwierdzić nową pozycję' in lidvar.see(), lidvar.see()
        lidvar.do('Return')
        assert '| FS/1 | JEŻ | towar | 1 000,00 |  | 230,00 |  | 1 230,00 |' in lidvar.see(), lidvar.see()
    finally:
        lidvar.kill()
