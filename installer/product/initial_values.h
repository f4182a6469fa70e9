#pragma once

#include "installer/product/product.h"

#include <set>

// The first values of all variables: from the description, the answers file and the command line, of which
// the last one counts.
int initDefaultValues(Product& product);
int readDefaultValues(Product& product, const PXML& tree);
// Those that files go to, and that an option, an answer or a page has given.
void completeGivenFolders(Product& product);
// Options such as -VARIABLE_DIR=/srv/ash. Returns the names.
std::set<std::string> applyCommandLineVariables(Product& product);
// What an answers file has a page's field say, whatever the page's triggers set; null without such an answer.
const std::string* answerFor(const Product& product, const char* variable);
