#pragma once

#include <QString>

// Small operations on texts. What QString does by itself (replace, remove, indexOf, trimmed) has no second name here.

bool IsDigitChar(QChar c); ///< 0 to 9
bool HasLetters(QStringView text);
bool IsAllDigits(QStringView text); ///< an empty text too
QString DigitsOnly(QStringView text);
QString LettersOnly(QStringView text);
QString LettersAndDigitsOnly(QStringView text);
QString FirstDigitRun(QStringView text);
/// The text without blanks, "-" and ".", as numbers of accounts and of tax payers are compared.
QString StripSeparators(QStringView text);

// To exactly n characters: filled up, or cut to the first n.
QString PadRight(const QString &text, int n);
QString PadLeft(const QString &text, int n, QChar fill = u' ');
QString PadZeros(const QString &text, int n);
QString CenterText(const QString &text, int n);
QString CenterWith(const QString &text, int n, QChar fill); ///< never cut
/// The first 10 characters, "..." and the last n - 11 of a text longer than n.
QString ShortenMiddle(const QString &text, int n);

QString CapitalizeFirst(const QString &text); ///< "NOWY sącz" becomes "Nowy sącz"
QString CollapseSpaces(const QString &text); ///< one blank for each run of blanks, none at the end
QString SplitIntoChunks(const QString &text, int n, const QString &separator); ///< the separator follows every piece
QString TrimRightChar(QString text, QChar c);
QString JoinNonEmpty(const QString &first, const QString &second, const QString &separator);
bool PrefixMatches(QStringView text, QStringView prefix); ///< the two agree as far as the shorter one goes

/// Takes the text between the first pair of quotes out of `source`, which keeps what follows. Without a closing quote
/// the answer is the rest after the opening one, and `source` stays.
QString TakeQuoted(QString &source, QChar quote);
QString DequoteText(QString text); ///< without a double quote at its start and at its end

QString BoolToTakNie(bool value);
QString BoolToTrueFalse(bool value);
bool TakNieToBool(const QString &text); ///< exactly "Tak"

/// Line breaks of texts that must stay on one line: CR LF, or either alone, as the marker, and back as "\r\n".
QString EncodeLineBreaks(QString text, const QString &marker = "@$%");
QString DecodeLineBreaks(QString text, const QString &marker = "@$%");
QString DecodePipeLineBreaks(const QString &text); ///< "|" and the two characters after it are a line break
/// The n-th field, from 1, of a line of comma-separated fields; "|" quotes. Empty when there are fewer.
QString CsvField(const QString &line, int n);

QString XmlTagText(const QString &tag, const QString &text); ///< between the first <tag> and the first </tag>
QString ColorFromHash(const QString &text); ///< from the first "#" on
