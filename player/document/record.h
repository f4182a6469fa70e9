#pragma once

// How a type is stored: a version, and write(to, from), which hands one field after another with its name to
// a sink. Compositions are stored as packed archives and as XML; each has its sink, and the fields stand in
// one place.
template <class T>
struct record;

template <class T>
concept has_record = requires
{
    record<T>::version;
};
