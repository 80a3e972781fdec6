#include "game/scripting/statemachine/sm_vars.h"

CSMVars* g_pSMVars = nullptr;

CSMVars::CSMVars() {}
CSMVars::~CSMVars() {}
void CSMVars::AddVar(const char* name, i32 entity) {}

bool CSMVars::VarExists(const char* name) {
	return false;
}

bool CSMVars::HasNumber(const char* name) {
	return false;
}

i32 CSMVars::GetVarN(const char* name) {
	return 0;
}

f32 CSMVars::GetVarF(const char* name) {
	return 0.0f;
}

void CSMVars::GetVarS(const char* name, const char** out) {}
void CSMVars::SetVar(const char* name, i32 value) {}
void CSMVars::SetVar(const char* name, f32 value) {}
void CSMVars::SetVar(const char* name, const char* value) {}
void CSMVars::ListVars() {}
void CSMVars::Archive(CMedia& media) {}
