#pragma once

#include <QByteArray>

/// The words of a text that earlier versions stored with its fonts, in RTF; what isn't such a text stays as it is.
QByteArray withoutFonts(const QByteArray &text);
