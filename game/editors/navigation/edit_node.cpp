#include "game/editors/navigation/edit_node.h"

#include "game/core/tagged_memory.h"
#include "game/editors/navigation/node_editor.h"

TEditLink* TEditNode::AddLink() {
	TEditLink* link = MakeObject<TEditLink>(TAG_NAVIGATION_TEMP);
	if (link) {
		link->next = linkHead;
		(linkHead ? linkHead->prev : linkTail) = link;
		linkHead = link;
		linkCount++;
	}
	return link;
}

TEditLink* TEditNode::InsertLinkAfter(TEditLink& before) {
	TEditLink* link = MakeObject<TEditLink>(TAG_NAVIGATION_TEMP);
	if (link) {
		link->prev = &before;
		link->next = before.next;
		(before.next ? before.next->prev : linkTail) = link;
		before.next = link;
		linkCount++;
	}
	return link;
}

void TEditNode::RemoveLink(TEditLink* link) {
	(link->prev ? link->prev->next : linkHead) = link->next;
	(link->next ? link->next->prev : linkTail) = link->prev;
	linkCount--;
	DeleteObject(link);
}

TEditLink* TEditNode::FindLink(const TEditNode& target, i32 flagMask) const {
	TEditLink* link = linkHead;
	while (link && !(link->target == target.id && (flagMask == ANY_LINK || (link->flags & flagMask)))) {
		link = link->next;
	}
	return link;
}

i32 TEditNode::DeleteLink(const TEditNode& target, u16 flagMask) {
	i32 deleted = 0;
	for (TEditLink *link = linkHead, *next; link; link = next) {
		next = link->next;
		if (link->target == target.id && (flagMask == ALL_LINKS || (link->flags & flagMask))) {
			CNodeEditor::Log("Delete link from node %d to node %d", id, target.id);
			RemoveLink(link);
			deleted++;
		}
	}
	return deleted;
}

void TEditNode::DeleteLinksByFlags(u16 flagMask) {
	for (TEditLink *link = linkHead, *next; link; link = next) {
		next = link->next;
		if (link->flags & flagMask) {
			RemoveLink(link);
		}
	}
}

void TEditNode::DeleteLastLinkByFlags(u16 flagMask) {
	TEditLink* link = linkTail;
	while (link && !(link->flags & flagMask)) {
		link = link->prev;
	}
	if (link) {
		RemoveLink(link);
	}
}

void TEditNode::DeleteAllLinks() {
	while (linkHead) {
		RemoveLink(linkHead);
	}
}

void TEditNode::Render(u32 colour, f32 size, IScreenText* text) const {
	TNavNode shown;
	shown.LoadFromFile(*this, nullptr);
	shown.height = ToSize(height + upperDistance);
	shown.Render(colour, size, text);
}

// Makes a new link for each one that moves. Without memory for it, the old one stays where it is.
void TEditNode::SortLinks() {
	for (TEditLink *link = linkHead, *next; link; link = next) {
		next = link->next;
		if (!link->prev || link->length >= link->prev->length) {
			continue;
		}
		TEditLink* shorter = link->prev->prev;
		while (shorter && shorter->length >= link->length) {
			shorter = shorter->prev;
		}
		if (TEditLink* moved = shorter ? InsertLinkAfter(*shorter) : AddLink()) {
			static_cast<TNavLink&>(*moved) = *link;
			RemoveLink(link);
		}
	}
}
