// Plays the game many times in parallel, and shows what the plays report. For the programs that judge how people behave.
//
// A play has the members name, seed and report, and Run, which plays and returns the report. That has the moments that are worth
// telling, and Archive, which hands each of its values to a stream.
#pragma once

#include "engine/types.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace plays {

struct Tally {
	f64 amount = 0, base = 0;

	void operator+=(const Tally& other) {
		amount += other.amount;
		base += other.base;
	}
};

struct Moment {
	i32 count;      // what the program counts, by number
	f32 time;       // seconds after the play's beginning
	f32 size;       // how bad it was, mostly in seconds
	char text[200]; // who, where, and what he did
};

// --- Running them, each in a process of its own

class ReportFile {
public:
	ReportFile(std::FILE* file, bool isWriting) : m_File(file), m_IsWriting(isWriting) {}

	template <class Value>
	void operator()(Value& value) {
		Transfer(&value, sizeof value);
	}
	template <class Value>
	void operator()(std::vector<Value>& values) {
		size_t count = values.size();
		(*this)(count);
		values.resize(m_IsGood ? count : 0);
		Transfer(values.data(), sizeof(Value) * values.size());
	}
	bool IsGood() const { return m_IsGood; }

private:
	void Transfer(void* data, size_t size) {
		m_IsGood = m_IsGood && (m_IsWriting ? std::fwrite(data, 1, size, m_File) : std::fread(data, 1, size, m_File)) == size;
	}

	std::FILE* m_File;
	bool m_IsWriting, m_IsGood = true;
};

template <class Play>
void RunAll(std::vector<Play>& plays) {
	const size_t most = std::max(std::thread::hardware_concurrency(), 1u);
	std::map<pid_t, std::pair<Play*, std::FILE*>> running;
	const auto waitForOne = [&] {
		const auto ended = running.extract(wait(nullptr));
		const auto [play, answer] = ended.mapped();
		std::rewind(answer);
		ReportFile file(answer, false);
		play->report.Archive(file);
		if (!file.IsGood()) {
			play->report = {};
			std::printf("the play %s %d broke off\n", play->name, play->seed);
		}
		std::fclose(answer);
	};
	for (Play& play : plays) {
		if (running.size() >= most) {
			waitForOne();
		}
		std::FILE* answer = std::tmpfile();
		std::fflush(stdout);
		const pid_t child = answer ? fork() : -1;
		if (child == 0) {
			play.report = play.Run();
			ReportFile file(answer, true);
			play.report.Archive(file);
			std::fclose(answer);
			std::fflush(stdout);
			_exit(0);
		}
		if (child < 0) {
			std::puts("no process can be started");
			std::exit(1);
		}
		running[child] = {&play, answer};
	}
	while (!running.empty()) {
		waitForOne();
	}
}

// --- The worst moments of each count, one of each play

template <class Play, class CountRow, size_t COUNTS>
void PrintWorst(const std::vector<Play>& plays, const CountRow (&counts)[COUNTS], size_t shown) {
	for (size_t count = 0; count < COUNTS; count++) {
		std::vector<std::pair<const Play*, const Moment*>> moments;
		for (const Play& play : plays) {
			const Moment* worst = nullptr;
			for (const Moment& moment : play.report.moments) {
				worst = size_t(moment.count) == count && (!worst || moment.size > worst->size) ? &moment : worst;
			}
			if (worst) {
				moments.push_back({&play, worst});
			}
		}
		std::stable_sort(moments.begin(), moments.end(), [](const auto& a, const auto& b) { return a.second->size > b.second->size; });
		if (!moments.empty()) {
			std::printf("%s:\n", counts[count].what);
		}
		for (size_t i = 0; i < std::min(moments.size(), shown); i++) {
			const auto& [play, moment] = moments[i];
			std::printf("  %s %d at %.1f s: %s; %.1f\n", play->name, play->seed, moment->time, moment->text, moment->size);
		}
	}
}

} // namespace plays
