#pragma once

#include <QString>

// Counted nouns of messages in the form that their number asks for: PluralDokument(3) is "dokumenty".

/// One of three forms, for 1, 3 and 5; a verb has them, too.
QString byNumber(int n, const char *one, const char *few, const char *many);

QString PluralDokument(int n, const QString &word = "dokument");
QString PluralPrzelew(int n, const QString &word = "przelew");
QString PluralRaport(int n, const QString &word = "raport");
QString PluralWpis(int n, const QString &word = "wpis");
QString GenitiveKontrahent(int n, const QString &word = "kontrahent");
QString PluralRaz(int n, const QString &word = "raz");
QString AccusativeFirma(int n, const QString &word = "firma");
QString AccusativePozycja(int n, const QString &word = "pozycja");
QString PluralDowodWewnetrzny(int n);
QString PluralFakturaWewnetrzna(int n);
QString InstrumentalWpis(int n);
