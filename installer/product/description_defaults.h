#pragma once

#include "installer/product/product.h"

// The first values of all variables: from the description, the answers file and the command line, of which
// the last one counts.
int initDefaultValues(Product& product);
int readDefaultValues(Product& product, const PXML& tree);
void applyCommandLineVariables(Product& product);
// What an answers file has a page's field say, whatever the page's triggers set; null without such an answer.
const std::string* answerFor(const Product& product, const char* variable);
