// The same screen as in the tests of windows.
#include "../../framework/window/x_server.cpp"
