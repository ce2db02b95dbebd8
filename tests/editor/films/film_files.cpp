// The films that the reader's tests make serve here too.
#include "instrument/media/film_files.cpp"
