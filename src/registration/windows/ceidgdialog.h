#pragma once

#include "print/forms/registration/registrant.h"

class QWidget;

/// The firm that an owner runs alone, 0 without one. Says which one was taken when he has several.
int ownBusinessOf(int owner);

struct Ceidg1Application {
    Registrant registrant;
    Row answers;
};
/// Asks what an owner tells the register of businesses; nothing when the user gives up. The answers of the last time
/// stand there.
std::optional<Ceidg1Application> askCeidg1(const Row &owner, QWidget *parent);
