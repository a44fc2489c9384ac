#pragma once

#include "print/forms/formpage.h"

// PIT-28, the annual return of the lump-sum tax on recorded revenue, in its variants 12 to 18.

/// Its four pages. The first one warns of rental revenue at 20 % and of a taxpayer without a number; it is written all
/// the same.
std::vector<FormPageWriter *> pit28Pages(const Declaration &print);

// Its attachments.

/// PIT-28/A for the own businesses, and another one for rental. Throws for an owner without either.
void printPit28A(Printout &printout, const Declaration &print);
/// As many PIT-28/B as the return says, each of two pages with two partnerships.
void printPit28B(Printout &printout, const Declaration &print);

/// The label of the box for the number that identifies a taxpayer, with the kind struck out that doesn't apply.
Html taxpayerNumberLabel(const Declaration &print);
/// NIP, or PESEL of a person without NIP.
QString taxpayerNumber(const Taxpayer &taxpayer);

/// The rates of the lump sum as forms write them: "3,0%", the first to the sixth.
extern const std::array<Html, 6> lumpSumRates;

/// The titles of the columns for the rates, each with the mark of a footnote.
std::vector<GridTitle> rateTitles(const Html &mark);
/// A page of an attachment up to section A.
void pit28AttachmentHead(FormPage &p, const Html &number, const std::vector<Html> &title);

// Inside, by page
void pit28Taxpayer(FormPage &p, const Declaration &print); ///< the head, A and B
using Pit28Section = void(FormPage &p);
Pit28Section pit28Revenue; ///< C
Pit28Section pit28Deductions; ///< D
Pit28Section pit28Base; ///< E and F
Pit28Section pit28Tax; ///< G and H
Pit28Section pit28Settlement; ///< I to K
Pit28Section pit28Months; ///< L
Pit28Section pit28Attachments; ///< M to R: what is attached or added, signatures

/// The footnotes of a page, 1 to 4.
void pit28Notes(FormPage &p, int page);
Html pit28Unit(const FormPage &p); ///< "zł, gr"
Html pit28Note(const FormPage &p, const char *name); ///< its mark, "4)"; see pit28_notes.cpp
