#include "game/physics/shadows/following_shadow.h"

#include "engine/stream/media.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"

// The name may be its own, to read the values again.
void CFollowingShadow::SetTemplate(const char* name) {
	if (name != m_sTemplateName.text) {
		m_sTemplateName.Set(name);
	}
	m_Template = {};
	if (g_pPhysicThread && g_pPhysicThread->m_pSurfaces) {
		g_pPhysicThread->m_pSurfaces->FindCommonShadowTemplate(m_sTemplateName.text, m_Template);
	}
}

void CFollowingShadow::ArchiveTemplate(CMedia& media) {
	for (f32* value :
	     {&m_Template.angularcfm, &m_Template.angularerp, &m_Template.angularfmax, &m_Template.damagefactor, &m_Template.linearcfm,
	      &m_Template.linearerp, &m_Template.linearfmax, &m_Template.mass, &m_Template.speeddamagelimit}) {
		media.Archive(*value);
	}
	media.Archive(m_sTemplateName);
}
