#pragma once

#include "registration/windows/questions.h"

// What each form asks. The names of the answers are those that its pages read.

const std::vector<QuestionPage> &nip1Questions();
const std::vector<QuestionPage> &nip2Questions();
const std::vector<QuestionPage> &vatRQuestions();
const std::vector<QuestionPage> &vatZQuestions();
const std::vector<QuestionPage> &attorneyQuestions(bool revoked); ///< UPL-1, and OPL-1 that takes it back
const std::vector<QuestionPage> &ceidg1Questions();
