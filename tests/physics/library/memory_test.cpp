#include <doctest/doctest.h>

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/error.h"
#include "game/physics/library/obstack.h"
#include "tests/physics/library/physics_world.h"

using namespace physics;

// Runs the action in a process and folder of its own, because it ends the process. Returns the log that it leaves.
template <class Action>
static std::string log_of_abort(Action action) {
	std::filesystem::path folder = std::filesystem::temp_directory_path() / ("physics_" + std::to_string(getpid()));
	std::filesystem::create_directories(folder);
	std::fflush(nullptr);
	pid_t child = fork();
	if (child == 0) {
		std::signal(SIGABRT, SIG_DFL);
		if (chdir(folder.c_str()) == 0 && std::freopen("/dev/null", "w", stderr))
			action();
		_exit(0);
	}
	int status = 0;
	waitpid(child, &status, 0);
	CHECK(WIFSIGNALED(status));
	CHECK(WTERMSIG(status) == SIGABRT);
	std::ostringstream text;
	text << std::ifstream(folder / "ode.log").rdbuf();
	std::filesystem::remove_all(folder);
	return text.str();
}

TEST_CASE("exhausted memory ends the process with a report") {
	CHECK(log_of_abort([] {
			  dInitPhysicsMemory(1 << 20, 1 << 20);
			  dWorldAlloc(1 << 20);
			  dLog("full");
			  dWorldAlloc(1048577);
		  }) == "full\nODE INTERNAL ERROR 0: Not enough memory 1048577, 1048576\n");
	CHECK(log_of_abort([] {
			  dInitPhysicsMemory(1 << 20, 1 << 20);
			  dObStack stack(false);
			  stack.alloc(16361);
			  stack.alloc(16362);
		  }) == "ODE INTERNAL ERROR 0: num_bytes too large 16362 > 16361\n");
}

TEST_CASE("blocks are aligned and temporary ones are rewound") {
	PhysicsMemory memory;
	auto* first = static_cast<char*>(dTempAlloc(1));
	CHECK(reinterpret_cast<uintptr_t>(first) % 32 == 0);
	CHECK(static_cast<char*>(dTempAlloc(1)) == first + 32);
	CHECK(dTempAlloc(0) == dTempAlloc(0));
	dTempRewind();
	CHECK(dTempAlloc(1) == first);
	CHECK(dGetMemoryCurrent(1) == 32);
	CHECK(dGetMemoryPeak(1) == 64);
	CHECK(dGetMemoryCurrent(2) == -1);
	dResizeTempMemory(4096);
	CHECK(dGetMemoryCurrent(1) == 0);
}

TEST_CASE_FIXTURE(PhysicsWorld, "memory of destroyed bodies serves new ones, after a rest") {
	dxBody* gone = dBodyCreate(world);
	dBodySetName(gone, "a name that is longer than one block of memory");
	dBodyDestroy(gone);
	CHECK(dBodyGetWorld(gone) == nullptr);
	CHECK(!dBodiesInWorld(gone, nullptr));
	PassTime(1.9f);
	CHECK(dBodyCreate(world) != gone);
	CHECK(dBodyGetWorld(gone) == nullptr);
	PassTime(0.2f);
	CHECK(dBodyCreate(world) == gone);

	// Far more than the world's memory could hold at once.
	int used = 0;
	for (int i = 0; i < 20000; i++) {
		dxBody* body = dBodyCreate(world);
		dBodySetName(body, "x");
		dBodyDestroy(body);
		PassTime(0.01f);
		if (i == 1000)
			used = dGetMemoryCurrent(0);
	}
	CHECK(dGetMemoryCurrent(0) == used);
}

TEST_CASE("an object stack is walked in order and used again") {
	PhysicsMemory memory;
	dObStack stack(false);
	CHECK(stack.rewind() == nullptr);
	const int sizes[] = {100, 9000, 7000, 16361, 1};
	for (int round = 0; round < 2; round++) {
		void* objects[5];
		for (int i = 0; i < 5; i++)
			objects[i] = stack.alloc(sizes[i]);
		int used = dGetMemoryCurrent(0);
		void* object = stack.rewind();
		for (int i = 0; i < 5; i++) {
			CHECK(object == objects[i]);
			object = stack.next(sizes[i]);
		}
		CHECK(object == nullptr);
		stack.freeAll();
		CHECK(dGetMemoryCurrent(0) == used);
	}
}
