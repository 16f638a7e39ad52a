/** A model server of one's own that was moved, or replaced by another, may have other models. */
import { fetchRecommendedModels } from '../../../api/settings'
import { mergeModelCatalog } from '../../../lib/models/model-catalog'
import { CUSTOM, MODEL_ROLES, roleSettings } from '../../../lib/settings/provider-entries'
import { roleModel, roleProvider } from '../../../lib/settings/provider-roles'
import { firstModelOf } from '../../../lib/settings/role-rows'
import type { SettingsPatch } from '../../../lib/settings/settings-model'
import { changeSettings, saveSettings, settings } from '../../../state/data/settings'

/** @param saved what was just saved. A model that was chosen with it stays, listed or not. */
export async function adoptModelsOfMovedServer(saved: SettingsPatch): Promise<void> {
  if (!saved['openaiBaseUrl']) return
  const answer = await fetchRecommendedModels({ refresh: true })
  changeSettings({ ...mergeModelCatalog(settings.get(), answer) })
  const now = settings.get()
  const offered = now.recommendedModels?.[CUSTOM] ?? []
  const lost = MODEL_ROLES.filter((role) => {
    const model = roleModel(now, role)
    const isChosen = typeof saved[`${role}Model`] === 'string'
    const isGone = model !== '' && offered.length > 0 && !offered.includes(model)
    return roleProvider(now, role) === CUSTOM && isGone && !isChosen
  })
  const patches = lost.map((role) => roleSettings(role, CUSTOM, firstModelOf(now, role, CUSTOM)))
  if (patches.length > 0) await saveSettings(Object.assign({}, ...patches))
}
