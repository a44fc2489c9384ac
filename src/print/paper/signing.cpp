/*
 * Keeps one function for the whole program, handed out by reference for filling.
 */
#include "print/paper/signing.h"

std::function<PdfSigner(QWidget *window)> &askForPdfSigner()
{
    static std::function<PdfSigner(QWidget *)> ask;
    return ask;
}
