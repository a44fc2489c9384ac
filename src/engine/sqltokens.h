#pragma once

#include <QString>
#include <vector>

/// One word of a statement. Quotes are taken off; what they meant is for the reader to say.
struct SqlToken {
    enum Kind { End, Word, DoubleQuoted, SingleQuoted, Number, Parameter, Sign } kind = End;
    QString text;
    int begin = 0; ///< in the statement
    int end = 0;

    bool is(const char *word) const; ///< a bare word in any case, or a sign
    bool isQuoted() const { return kind == DoubleQuoted || kind == SingleQuoted; }
    bool isName() const { return kind == Word || isQuoted(); }
};

/// Comments are left out. The last token is an `End`. An unfinished text throws InvalidSql.
std::vector<SqlToken> sqlTokens(const QString &sql);
