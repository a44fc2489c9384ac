#pragma once

#include "print/pin/pinpage.h"
#include "print/printout.h"
#include <functional>
#include <span>

/// What stands above and below the sheets.
struct PinFrame {
    QString header;
    QString label = "Strona "; ///< before the number of the page
    QString footer;
};

/// A printer gets all sheets at once, or each as a job of its own: then others may print in between.
enum class PinJobs { One, OfEachSheet };

/// What a printer is sent for each of these sheets. They are numbered from 1; each begins where the paper begins.
QByteArrayList pinBytes(std::span<const PinSheet> sheets, const PinFrame &frame, const PinSettings &settings,
                        const PinPrintCodes &codes, PinJobs jobs = PinJobs::One);

/// The jobs that such a printer gets for a document of a printout, or for all of them for -1. A page that can't be
/// printed as text is left out, and `onProblem` hears each reason once, with the pages. The user sees how a long one
/// goes on, and can stop it.
QByteArrayList pinPrintout(const Printout &printout, int document, const QString &footer, const PinSettings &settings,
                           const PinPrintCodes &codes, PinJobs jobs,
                           const std::function<void(const QString &why)> &onProblem);
