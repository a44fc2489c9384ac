#pragma once

#include "ui/windows/tlprform.h"

/// A list of the library of texts, as the window asks for it that has the field.
struct TextList {
    int category = 0; ///< "@Owner"; 0 shows all texts
    QString title; ///< of the column
    int width = 0; ///< of the column, in pixels at 96 dpi; 0 takes the usual one
    int length = 0; ///< characters that new texts may have; 0: as long as the table takes
};

/// Lets the user choose a text for a field of the current row: a memo gets the long form of it, another field the short
/// one. With `startOnText` the list stands on the text that the field has already.
void ChooseTextFromLibrary(Dataset &row, const QString &field, const TextList &list, bool startOnText = true);

/// The same where the caller writes the text himself; "" when the user chose none, or the one he started on.
QString chooseText(const TextList &list, const QString &current = {});

/// "Biblioteka": short texts, typed in the list.
class TTrescF : public TLForm {
public:
    explicit TTrescF(const TextList &list, QWidget *parent = nullptr);

protected:
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    TextList m_list;
};

/// The same for memos: a short form to choose by, and the long one.
class TMTrescF : public TLPRForm {
public:
    explicit TMTrescF(const TextList &list, QWidget *parent = nullptr);

protected:
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    int m_category;
};
