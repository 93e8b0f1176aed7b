// Lets a program end while a daemon thread is in a call of ours that runs Python code.
//
// Up to Python 3.13 the interpreter ends such a thread as soon as it asks for the lock:
// pthread_exit unwinds its stack. Our frames do not stand that. Their destructors would drop
// references without the lock, and an unwinding that meets `noexcept` or a `catch (...)` aborts the
// process. So the thread stops for good before the first of them, with its stack intact, as it does
// by itself from Python 3.14 on.
//
// No lock of ours may therefore be held while Python code runs: the main thread, which can still
// make calls while it ends the program, would wait for it for ever.

#include <unistd.h>
#include <unwind.h>

// Whatever unwinds a C++ frame first asks the language's personality routine what to do there. The
// linker puts this one in its place for the whole module (`--wrap` in CMakeLists.txt).
// NOLINTBEGIN(bugprone-reserved-identifier)
extern "C" _Unwind_Reason_Code __real___gxx_personality_v0(int version, _Unwind_Action actions,
                                                           _Unwind_Exception_Class kind,
                                                           _Unwind_Exception* exception,
                                                           _Unwind_Context* frame);

extern "C" _Unwind_Reason_Code __wrap___gxx_personality_v0(int version, _Unwind_Action actions,
                                                           _Unwind_Exception_Class kind,
                                                           _Unwind_Exception* exception,
                                                           _Unwind_Context* frame) {
  while (actions & _UA_FORCE_UNWIND) pause();
  return __real___gxx_personality_v0(version, actions, kind, exception, frame);
}
// NOLINTEND(bugprone-reserved-identifier)
