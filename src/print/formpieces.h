#pragma once

#include "print/page.h"

// The pieces that pages of official forms share. Each writes into the page at the place it has reached.

/// The box in a page's corner with the form's symbol and the page: ("VAT-7", "(8)", 1, "/2", "right").
void WriteFormPageTag(Page &page, const Html &symbol, const Html &version, int pageNo, const Html &pageCount,
                      const char *align);

/// A box with its label on top and the value at the bottom right.
void WriteLabelValueBox(Page &page, const Html &label, int height, const Html &value, const char *css = "WartoscL");
/// The same with the value small and in the middle.
void WriteLabelValueBoxCentered(Page &page, const Html &label, int height, const Html &value);

/// An amount at the right of its cell.
Html amountAtRight(const Html &amount);

/// A check box before `text`: a picture, or "[x]" when the printout goes without pictures.
Html CheckMarkHtml(const Printout &printout, const Html &text, bool checked, bool black = false);
/// A square with a number in it, that of a box somewhere else, crossed out or not.
Html numberedSquareHtml(const Printout &printout, int number, bool crossed);

/// The name of a voivodeship by its number from 0, "&nbsp;" when null.
Html VoivodeshipName(const QVariant &number);

// "Kowalski Jan, 17-05-1970, 70051712345": what is missing is left out with its separator.
QString OwnerNameAndBirthDate(const QString &surname, const QString &firstName, QDate born);
QString OwnerNameBirthDateAndPesel(const QString &surname, const QString &firstName, QDate born, const QString &pesel);
QString OwnerNameAndSecondName(const QString &surname, const QString &firstName, const QString &secondName);
