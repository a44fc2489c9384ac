#pragma once

#include "print/forms/formpage.h"

class RegistrationPage;

/// A form that somebody registers with, or tells changes by. Each has one version, and a function for each page.
struct RegistrationForm {
    int kind; ///< of the printout
    const char *symbol;
    int version; ///< 0: the form tells its version and page in words of its own
    const char *file; ///< how the names of its pages' files begin
    const char *title; ///< see `FormLook`
    std::vector<void (*)(RegistrationPage &page)> pages;
};

/// A page of such a form. Its boxes are called by their numbers: a row of boxes names the first one, and the others
/// follow. What stands in them are values of the page's row, under the names that `registrationValues` gives them.
///
///     p.boxes(125, {{"firm.Imię os. reprez.", "Imię"}, {"firm.Nazwisko os. reprez.", "Nazwisko"}});
class RegistrationPage : public FormPage {
public:
    RegistrationPage(Printout &printout, int document, const RegistrationForm &form, int number, const Row &values);

    int document() const { return m_document; }
    bool isFilled() const { return isOn("filled"); }
    bool isOn(const QByteArray &name) const { return values()[name].asBoolean(); }

    RegistrationPage &height(int pixels)
    {
        FormPage::height(pixels);
        return *this;
    }

    // Rows of boxes. A label that is left out is the column's own name; a box without a name stays empty.
    void boxes(int first, std::vector<FormBox> boxes);
    void address(int first, const QByteArray &whose); ///< "seat", "place2": its ten boxes
    void address(int first, const std::array<QByteArray, 10> &parts); ///< from the country to the post office
    /// Seat of a firm or residence of a person, whichever pays the taxes.
    void subjectAddress(int first);
    /// A bank account ("account2") in four boxes, or in five with a check mark at the end.
    void account(int first, const QByteArray &which, const std::pair<QByteArray, Html> &mark = {},
                 const Html &bank = "Pełna nazwa banku (oddziału)");
    /// A place of business ("place2") in twelve: why it is told, its address, and what the address can't say.
    void place(int first, const QByteArray &which, const Html &reason, const Html &unusual, const Html &stop = {});
    void head(std::vector<FormBox> boxes); ///< the first ones, above the form's title
    /// Check marks of which the value marks one, as a whole row.
    void options(int number, const Html &label, const QByteArray &value, const std::vector<Html> &texts,
                 int blanks = 7);
    using Mark = std::pair<QByteArray, Html>; ///< set where the value is true
    /// A check mark with a number of its own in each row: "27. podatnik ...".
    void marks(int first, const std::vector<Mark> &marks);
    /// Check marks of one box, a line each.
    void markList(int number, const Html &label, const std::vector<Mark> &marks);
    void markList(int number, const Html &label, const std::vector<Html> &checks);

    // Contents of boxes
    FormBox office(const Html &label, int to = 0) const; ///< for the tax office to fill
    /// A check mark that is set where the value is true.
    FormBox mark(const QByteArray &value, const Html &label, int to = 0, const Html &text = {}) const;
    FormBox choiceBox(const QByteArray &value, const Html &label, const std::vector<Html> &texts, int to = 0,
                      int blanks = 5) const;
    static Html blackSquare() { return "&#9632;"; } ///< in texts that tell how to mark a box

    /// What the tax office writes: remarks in a box of that height, then the others in pairs.
    void officeSection(const Html &title, int first, int height, const std::vector<Html> &labels);
    void penalties(); ///< what a false or late form costs, below all others

private:
    int m_document;
};

Html struck(const Html &text, bool out); ///< crossed out when it doesn't hold

/// Writes all pages as the document of that number.
void writeForm(Printout &printout, int document, const RegistrationForm &form, const Row &values);
