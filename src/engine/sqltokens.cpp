#include "engine/sqltokens.h"

#include "base/errors.h"

bool SqlToken::is(const char *word) const
{
    return (kind == Word || kind == Sign) && text.compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
}

static bool inWord(QChar c)
{
    return c.isLetterOrNumber() || c == u'_' || c == u'@' || c == u'$' || c == u'%';
}

/// The place of the next token: behind blanks and comments.
static int behindGap(const QString &sql, int at)
{
    const auto behind = [&](QLatin1String end) {
        const auto found = sql.indexOf(end, at + 2);
        return int(found < 0 ? sql.size() : found + end.size());
    };
    while (at < sql.size()) {
        const QStringView two = QStringView(sql).mid(at, 2);
        if (sql[at].isSpace())
            ++at;
        else if (two == QLatin1String("/*"))
            at = behind(QLatin1String("*/"));
        else if (two == QLatin1String("--"))
            at = behind(QLatin1String("\n"));
        else
            break;
    }
    return at;
}

std::vector<SqlToken> sqlTokens(const QString &sql)
{
    std::vector<SqlToken> tokens;
    const int size = int(sql.size());
    const auto at = [&](int place) { return place < size ? sql[place] : QChar(); };
    for (int i = behindGap(sql, 0); i < size; i = behindGap(sql, i)) {
        const QChar c = sql[i];
        const int begin = i;
        SqlToken token{SqlToken::Sign, {}, begin, begin};
        if (c == u'"' || c == u'\'') {
            token.kind = c == u'"' ? SqlToken::DoubleQuoted : SqlToken::SingleQuoted;
            for (++i; at(i) != c || at(i + 1) == c; ++i) {
                if (i >= size)
                    throw Error(ErrorKind::InvalidSql, QStringLiteral("Niezamknięty tekst: ") + sql.mid(begin, 40));
                token.text += at(i);
                if (at(i) == c)
                    ++i;
            }
            ++i;
        } else if (c.isDigit()) {
            token.kind = SqlToken::Number;
            while (at(i).isDigit() || (at(i) == u'.' && at(i + 1).isDigit()))
                ++i;
            token.text = sql.mid(begin, i - begin);
        } else if (c == u':' && inWord(at(i + 1))) {
            token.kind = SqlToken::Parameter;
            for (++i; inWord(at(i)); ++i) { }
            token.text = sql.mid(begin + 1, i - begin - 1);
        } else if (inWord(c)) {
            token.kind = SqlToken::Word;
            while (inWord(at(i)))
                ++i;
            token.text = sql.mid(begin, i - begin);
        } else {
            static const QStringList two{"<=", ">=", "<>", "||", "!="};
            i += two.contains(sql.mid(i, 2)) ? 2 : 1;
            token.text = sql.mid(begin, i - begin);
        }
        token.end = i;
        tokens.push_back(token);
    }
    tokens.push_back({SqlToken::End, {}, size, size});
    return tokens;
}
