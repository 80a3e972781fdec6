#include "game/creatures/actor_move.h"

CActorMove* g_pActorMove = nullptr;

CActorMove::CActorMove() {}
void CActorMove::Move(TActorMoveCmd* command) {}
