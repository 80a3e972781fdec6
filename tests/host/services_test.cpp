#include <doctest/doctest.h>

#include "host/utf16.h"
#include "tests/support/test_host.h"

TEST_CASE("Texts for the players") {
	TestHost test;
	TextDatabase texts(test.recorder);
	texts.Load("# comment\nhello  Grüße, %s\r\nspoken [2.5] Go!\nempty\n");
	i32 kind = 6;
	CHECK(Utf16ToUtf8(texts.GetText("hello", &kind)) == "Grüße, %s");
	CHECK(Utf16ToUtf8(texts.GetText("spoken", &kind)) == "Go!");
	CHECK(texts.GetNumber("spoken", &kind) == 2.5f);
	CHECK(texts.GetNumber("hello", &kind) == 0);
	CHECK(!texts.HasEntry("none%s", &kind));
	CHECK(Utf16ToUtf8(texts.GetText("none%s", &kind)) == "nones");
}

namespace {
std::vector<std::string> s_menuCalls;

i32 Chosen(i32 item, intptr_t user) {
	s_menuCalls.push_back("chosen " + std::to_string(item) + " of " + std::to_string(user));
	if (user == 1) {
		const char* items[] = {"next"};
		PopupMenuRecord next;
		next.items = items;
		next.count = 1;
		next.user = 2;
		next.callback = Chosen;
		gm->GetHostServices()->pPopupMenu->Show(&next);
	}
	return 0;
}

void Released(intptr_t user) {
	s_menuCalls.push_back("released " + std::to_string(user));
}
} // namespace

TEST_CASE("A menu tells one choice, then goes; its callback may show the next") {
	TestHost test;
	s_menuCalls.clear();
	Menu& menu = test.host.services.menu;
	const char* items[] = {"a", "b"};
	PopupMenuRecord record;
	record.items = items;
	record.count = 2;
	record.user = 1;
	record.callback = Chosen;
	record.release = Released;
	IPopupMenu* popup = gm->GetHostServices()->pPopupMenu;

	menu.refuse = true;
	CHECK(!popup->Show(&record));
	menu.refuse = false;
	CHECK(popup->Show(&record));
	CHECK(popup->Show(&record));
	CHECK(s_menuCalls == std::vector<std::string>{"released 1"});
	CHECK(!menu.Choose(2));
	CHECK(menu.Choose(1));
	CHECK(s_menuCalls == std::vector<std::string>{"released 1", "chosen 1 of 1", "released 1"});
	CHECK(menu.Items() == std::vector<std::string>{"next"});
	PopupMenuRecord empty;
	CHECK(popup->Show(&empty));
	CHECK(!menu.IsOpen());
}

TEST_CASE("Debug fields take 16-bit texts with their values") {
	TestHost test;
	IDebugDisplay& display = *gm->GetHostServices()->pDebugDisplay;
	i32 field = display.FindField("actorcount");
	CHECK(display.FindField("none") == -1);
	display.SetFieldText(field, u"%d of %S at %.1f%%", 3, u"Köln", 99.5);
	CHECK(test.host.services.debugDisplay.fields[size_t(field)].text == "3 of Köln at 99.5%");
}

TEST_CASE("Keys and mouse last for the frame") {
	TestHost test;
	Input& input = test.host.input;
	input.Press(13);
	input.MoveMouse(5, -2);
	CHECK(gm->pInput->IsKeyPressed(13));
	CHECK(gm->pInput->IsKeyPressed(13));
	CHECK(gm->pInput->GetMouseX() == 0);
	gm->BeginEditorInput();
	CHECK(gm->pInput->GetMouseX() == 5);
	gm->EndEditorInput();
	test.host.RunFrame();
	CHECK(!gm->pInput->IsKeyPressed(13));
	CHECK(gm->pInput->IsKeyDown(13));
	input.Release(13);
	CHECK(!gm->pInput->IsKeyDown(13));
}

TEST_CASE("Reports return, and unbalanced sections are told") {
	TestHost test;
	gm->Error(2, "bad %s", "%n%s");
	gm->Warning(0x10, "careful");
	CHECK(test.Printed("bad %n%s"));
	gm->ProfileBegin("forgotten");
	gm->BeginTemplateScript();
	test.host.RunFrame();
	CHECK(test.Printed("\"forgotten\" is not ended"));
	CHECK(test.Printed("Template scripts: 1"));
	test.recorder.Clear();
	test.host.RunFrame();
	CHECK(test.Lines() == "");
}
