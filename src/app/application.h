#pragma once

#include <QApplication>

/// The event loop of the program. Errors that nobody caught end the operation in progress and go to the one exception
/// handler, which tells the user.
class Application : public QApplication {
    Q_OBJECT

public:
    Application(int &argc, char **argv);
    bool notify(QObject *receiver, QEvent *event) override;

Q_SIGNALS:
    void closeAsked(); ///< the desktop's session ends, or the system asks the program to end

private:
    void hearSignals();
};
