// Optional results and settings.
#pragma once

template <class T>
void Give(T* out, const T& value) {
	if (out) {
		*out = value;
	}
}

template <class T>
void Take(T& value, const T* in) {
	if (in) {
		value = *in;
	}
}
