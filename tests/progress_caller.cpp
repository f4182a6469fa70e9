// Calls a progress object by the places of its operations, as libraries do that were built long before it.

namespace {

template <class Result, class... Arguments>
Result call(void* callback, int place, Arguments... arguments)
{
    using Operation = Result (*)(void*, Arguments...);
    void* const* operations = *static_cast<void***>(callback);
    return reinterpret_cast<Operation>(operations[place])(callback, arguments...);
}

} // namespace

extern "C" int report_progress(void* callback)
{
    call<int>(callback, 6);        // reset
    call<void>(callback, 13, 200); // setTotal
    call<void>(callback, 11, 50);  // setProgress
    call<void>(callback, 14, "Unpacking");
    using Print = void (*)(void*, int, const char*, ...);
    reinterpret_cast<Print>((*static_cast<void***>(callback))[25])(callback, 7, "%s %d", "file", 3);
    call<void>(callback, 23, 5);    // setAbort
    return call<int>(callback, 15); // checkAbort
}
