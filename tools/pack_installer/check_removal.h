#pragma once

class DescriptionReader;

// Refuses a product that enters the list of installed ones, but lacks what takes it off again. It warns of
// others.
void checkRemoval(DescriptionReader& reader);
