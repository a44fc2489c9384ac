#include "core/exceptions.h"
#include "support/scripted_messages.h"

TEST(Exceptions, AreToldInPolish)
{
    struct Case {
        const char *message;
        const char *text;
        Translation::Outcome outcome = Translation::Shown;
    };
    for (const auto &[message, text, outcome] : std::initializer_list<Case>{
             {"Key violation.\r\nTable: KSIEGA", "Taka pozycja już istnieje"},
             {"Cannot focus a disabled or invisible window", "", Translation::Ignored},
             {"Field 'Nr dowodu' must have a value", "Nieokreślone pole NR DOWODU"},
             {"must have a value", "Nieokreślone pole "},
             {"Field value required.\r\nField: Miejscowość", "Nieokreślone pole MIEJSCOWOŚĆ"},
             {"'abc' is not a valid integer value for field 'Kwota'",
              "Źle wprowadzona lub zbyt duża liczba całkowita (abc) w polu KWOTA"},
             {"'abc' is not a valid integer value", "'abc' is not a valid integer value"},
             {"'12-13-2012' is not a valid date", "Źle wprowadzona data: '12-13-2012' "},
             {"Record locked by another user.\r\nTable: /b/DANE.1/KSIEGA\r\nUser: EWA",
              "Pozycja zablokowana przez innego użytkownika\rTabela: KSIĘGA\rUżytkownik: EWA\r"},
             {"Table does not exist.\r\nFile: /b/DANE.1/Ksiega.db", "Brak zbioru: /B/DANE.1/KSIEGA.DB",
              Translation::Abandoned},
             {"'25:00' is not a valid time", "Źle wprowadzona godzina: '25:00' "},
             {"PKCS#11 error code is 164", "Zablokowany PIN użytkownika"},
             {"Faktura LABORATORIUM ORANGE już istnieje", "Faktura LABORATORIUM ORANGE już istnieje"},
             {"426 ABOR command", "Operacja przerwana"},
             {"Nieokreślony użytkownik", "Nieokreślony użytkownik", Translation::Fatal},
             {"Nie ma takiej firmy", "Nie ma takiej firmy"}}) {
        const auto told = translateError(Error(message), [](const QString &path) {
            return path == "/b/DANE.1/KSIEGA" ? QString("KSIĘGA") : QString();
        });
        EXPECT_EQ(told.text, text);
        EXPECT_EQ(told.outcome, outcome) << message;
    }
    EXPECT_TRUE(
        translateError(Error("'1O' is not a valid floating point value")).text.startsWith("Niedozwolona liczba"));
    EXPECT_TRUE(translateError(Error("Table does not exist. File or directory does not exist."))
                    .text.startsWith("Wystąpił nieznany"));
}

// A write to a read-only disk must not pass for success, though typing into a read-only table is ignored.
TEST(Exceptions, AFailedWriteIsAlwaysTold)
{
    EXPECT_EQ(translateError(Error("Table is read only")).outcome, Translation::Ignored);
    EXPECT_EQ(translateError(Error(ErrorKind::ReadOnlyFile, "Table is read only")).outcome, Translation::Shown);
}

// What rules and files say is written for the user already, whatever words stand in it.
TEST(Exceptions, OwnTextsAreToldAsTheyAre)
{
    for (const auto &error : {Error(ErrorKind::InvalidValue, "Nieokreślony kurs waluty"),
                              Error(ErrorKind::FileError, "Błąd otwarcia zbioru: a (No such file or directory)")})
        EXPECT_EQ(translateError(error).text, error.message);
    EXPECT_TRUE(translateError(Error(ErrorKind::IndexOutOfDate, "Index is out of date")).text.startsWith("Wystąpił"));
    Error typed(ErrorKind::InvalidValue, "Invalid value for field 'Kwota': x");
    typed.field = "Kwota";
    EXPECT_EQ(translateError(typed).text, "Niedozwolona wartość w polu KWOTA");
}

TEST(Exceptions, AreShownOnceAndAbortsNever)
{
    ScriptedMessages user;
    HandleException(AbortError());
    HandleException(Error(""));
    EXPECT_EQ(user.take(), "");
    HandleException(Error("Key violation"));
    EXPECT_EQ(user.take(), "E Taka pozycja już istnieje");
    EXPECT_THROW(HandleException(Error("Table does not exist\r\nFile: a")), AbortError);
    EXPECT_EQ(user.take(), "E Brak zbioru: A");
    try {
        throw std::out_of_range("vector");
    } catch (...) {
        handleCurrentException();
    }
    EXPECT_TRUE(user.take().startsWith("E Wystąpił nieznany błąd"));
}
