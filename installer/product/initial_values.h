#pragma once

#include "installer/product/product.h"

// The first values of all variables: from the description, the answers file and the command line, of which
// the last one counts.
int initDefaultValues(Product& product);
int readDefaultValues(Product& product, const PXML& tree);
// Those that files go to, and that an option, an answer or a page has given.
void completeGivenFolders(Product& product);
// Looks up again what may depend on an answers file or on options such as -VARIABLE_DIR. Those of a suite may
// be meant for the product inside it.
void settleAnswers(Product& product, const Product& suite);
// What an answers file has a page's field say, whatever the page's triggers set; null without such an answer.
const std::string* answerFor(const Product& product, const char* variable);
