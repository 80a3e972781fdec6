#include "host/game_import.h"

#include "engine/client_effects.h"
#include "host/format.h"
#include "host/host.h"
#include "host/show.h"

#include <algorithm>

void HostImport::Printf(const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	host.recorder.Add(LogKind::Print, 0, std::move(text));
}

void HostImport::DPrintf(const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	host.recorder.Add(LogKind::Developer, 0, std::move(text));
}

void HostImport::Warning(i32 category, const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	host.recorder.Add(LogKind::Warning, category, std::move(text));
}

void HostImport::Error(i32 level, const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	host.recorder.Add(LogKind::Error, level, std::move(text));
}

void HostImport::PrintNotice(i32 level, const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	host.recorder.Add(LogKind::Notice, level, std::move(text));
}

void HostImport::ProfileBegin(const char* label) {
	host.recorder.Call("GameImport::ProfileBegin", label);
	host.profiler.Begin(label);
}

void HostImport::ProfileEnd() {
	host.recorder.Call("GameImport::ProfileEnd");
	if (!host.profiler.End()) {
		host.recorder.Add(LogKind::Error, 0, "Profile: a section is ended that was not begun");
	}
}

static const char* EffectName(i32 type) {
	for (const NamedValue& effect : CLIENT_EFFECT_CONSTANTS) {
		if (effect.value == type) {
			return effect.name;
		}
	}
	return "unknown";
}

static std::string EffectText(i32 client, const ClientFXRecord& fx) {
	std::string text = Format("%s type=%d originator=%d", EffectName(fx.type), fx.type, fx.originator);
	if (fx.flags & FXF_ORIGIN) {
		text += Format(" origin=%g,%g,%g", fx.origin.x, fx.origin.y, fx.origin.z);
	}
	if (fx.flags & FXF_INFO) {
		text += Format(" info=%d", fx.info);
	}
	if (fx.flags & FXF_ENTITY) {
		text += Format(" entity=%d", fx.entity);
	}
	if (fx.flags & FXF_TEXT) {
		text += Format(" text=%.*s", std::clamp(fx.textLength, 0, i32(sizeof fx.text)), fx.text);
	}
	if (fx.flags & FXF_AUXPOS) {
		text += Format(" auxpos=%g,%g,%g", fx.auxpos.x, fx.auxpos.y, fx.auxpos.z);
	}
	if (fx.flags & FXF_EXTRA) {
		text += Format(" extra=%g,%g,%g", fx.extra[0], fx.extra[1], fx.extra[2]);
	}
	text += Format(" flags=0x%x", fx.flags);
	return text + (client < 0 ? " to=all" : Format(" to=%d", client));
}

void HostImport::SendEffect(i32 client, const ClientFXRecord* fx) {
	host.recorder.effects.push_back({client, host.recorder.frame, *fx});
	host.recorder.Add(LogKind::Effect, 0, EffectText(client, *fx));
}

void HostImport::SendClientFX(const ClientFXRecord* fx) {
	SendEffect(-1, fx);
}

void HostImport::SendUniClientFX(i32 client, const ClientFXRecord* fx) {
	if (host.IsClientConnected(client)) {
		SendEffect(client, fx);
	}
}

void HostImport::WriteEventMessage(i32 a, i32 b, i32 c, i32 d, i32 e) {
	host.recorder.Call("GameImport::WriteEventMessage", a, b, c, d, e);
	message = {};
	message.form = SentMessage::Event;
	std::copy_n(std::initializer_list<i32>{a, b, c, d, e}.begin(), 5, message.values);
}

void HostImport::WriteFormMessage(const char* form, const char* command, const char* text) {
	host.recorder.Call("GameImport::WriteFormMessage", form, command, text);
	message = {};
	message.form = SentMessage::Form;
	message.texts[0] = form ? form : "";
	message.texts[1] = command ? command : "";
	message.texts[2] = text ? text : "";
}

void HostImport::WriteHudMessage(i32 client, const char* a, const char* b, const char* c) {
	host.recorder.Call("GameImport::WriteHudMessage", client, a, b, c);
	message = {};
	message.form = SentMessage::Hud;
	message.values[0] = client;
	message.texts[0] = a ? a : "";
	message.texts[1] = b ? b : "";
	message.texts[2] = c ? c : "";
}

void HostImport::Multicast(i32 mode, const QVec3* origin) {
	host.recorder.Call("GameImport::Multicast", mode, origin);
	message.mode = mode & 0x7F;
	message.reliable = mode & 0x80;
	message.client = -1;
	Send();
}

void HostImport::Unicast(i32 client, bool reliable) {
	host.recorder.Call("GameImport::Unicast", client, reliable);
	if (host.IsClientConnected(client)) {
		message.client = client;
		message.reliable = reliable;
		Send();
	}
	message = {};
}

// Event messages of kind 3 start sounds: (3, 2, entity, channel, sound) and (3, 4, sound, 0, 0). Those of kind 2 are
// effects of an entity: (2, entity, code, value, 0).
void HostImport::Send() {
	message.frame = host.recorder.frame;
	const i32* v = message.values;
	std::string to = message.client < 0 ? "all" : std::to_string(message.client);
	if (message.form == SentMessage::Event && v[0] == 3) {
		bool ofEntity = v[1] == 2;
		StartedSound sound{ofEntity ? v[2] : NO_ENTITY, ofEntity ? v[3] : 0, host.sounds.Name(ofEntity ? v[4] : v[2]), message.frame};
		host.recorder.Add(LogKind::Sound, 0,
		                  Format("name=%s entity=%s channel=%d to=%s", sound.name.c_str(), EntityName(host, sound.entity).c_str(),
		                         sound.channel, to.c_str()));
		host.recorder.sounds.push_back(std::move(sound));
	} else if (message.form == SentMessage::Event && v[0] == 2) {
		host.recorder.Add(LogKind::Message, 0,
		                  Format("event entity=%s code=%d value=%d to=%s", EntityName(host, v[1]).c_str(), v[2], v[3], to.c_str()));
	} else if (message.form == SentMessage::Event) {
		host.recorder.Add(LogKind::Message, 0, Format("event values=%d,%d,%d,%d,%d to=%s", v[0], v[1], v[2], v[3], v[4], to.c_str()));
	} else {
		host.recorder.Add(LogKind::Message, 0,
		                  Format("%s \"%s\" \"%s\" \"%s\" to=%s", message.form == SentMessage::Form ? "form" : "hud",
		                         message.texts[0].c_str(), message.texts[1].c_str(), message.texts[2].c_str(), to.c_str()));
	}
	host.recorder.messages.push_back(std::move(message));
	message = {};
}

i32 HostImport::GetServerState() {
	return host.recorder.Answer("GameImport::GetServerState", host.serverState);
}

GameExport* HostImport::GetGameExports() {
	return &host.exports;
}

LevelInfo* HostImport::GetLevelInfo() {
	return &host.levelInfo;
}

ITextDatabase* HostImport::GetTextDatabase() {
	return &host.texts;
}

HostServices* HostImport::GetHostServices() {
	return &host.services;
}

i32 HostImport::GetCommandClient() {
	return host.recorder.Answer("GameImport::GetCommandClient", host.commands.CommandClient());
}

bool HostImport::IsClientAdmin(i32 client) {
	return host.recorder.Answer("GameImport::IsClientAdmin", host.IsAdmin(client) || host.commands.IsRunningWaiting(), client);
}

void HostImport::KickClient(i32 client) {
	host.recorder.Call("GameImport::KickClient", client);
	host.QueueKick(client);
}

bool HostImport::CanAddClient() {
	return host.recorder.Answer("GameImport::CanAddClient", host.FindFreeClient() >= 0);
}

void HostImport::AddBotClient(i32 entity, const char* name, const char* bot) {
	host.recorder.Call("GameImport::AddBotClient", entity, name, bot);
	host.QueueBot(entity, name ? name : "", bot ? bot : "");
}

void HostImport::BeginTemplateScript() {
	host.recorder.Call("GameImport::BeginTemplateScript");
	templateScripts++;
}

void HostImport::EndTemplateScript() {
	host.recorder.Call("GameImport::EndTemplateScript");
	templateScripts--;
}

void HostImport::BeginEditorInput() {
	host.recorder.Call("GameImport::BeginEditorInput");
	host.input.editorInput = true;
}

void HostImport::EndEditorInput() {
	host.recorder.Call("GameImport::EndEditorInput");
	host.input.editorInput = false;
}

bool HostImport::IsToolMode() {
	return host.recorder.Answer("GameImport::IsToolMode", host.toolMode);
}

void HostImport::CheckBalance() {
	for (const std::string& label : host.profiler.CloseOpen()) {
		host.recorder.Add(LogKind::Error, 0, "Profile: the section \"" + label + "\" is not ended");
	}
	if (templateScripts != 0) {
		host.recorder.Add(LogKind::Error, 0, Format("Template scripts: %d more begun than ended", templateScripts));
		templateScripts = 0;
	}
}
