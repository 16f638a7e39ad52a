import { isFields } from '../http/calls'
import { json, refuse } from '../http/replies'
import { route } from '../http/router'
import type { Stores } from '../server'
import { CREDENTIAL_KEYS, isKnownSetting } from '../store/settings'

export const settingsRoutes = ({ settings }: Stores) => [
  route('GET /settings', () => json(settings.rows())),
  route('PUT /settings', async (call) => {
    const { values } = await call.json()
    if (!isFields(values)) return refuse(400, 'Settings to change are missing.')
    const unknown = Object.keys(values).filter((key) => !isKnownSetting(key))
    if (unknown.length > 0) return refuse(422, `There is no setting named ${unknown.join(', ')}.`)
    const changes = Object.entries(values).map(([key, value]) => [key, String(value)])
    await settings.write(Object.fromEntries(changes))
    return json({ updated: Object.keys(values) })
  }),
  route('POST /settings/validate', () =>
    json({
      status: 'ok',
      configReady: true,
      configError: '',
      provider: settings.value('planning_provider'),
    }),
  ),
  route('POST /settings/logout', async () => {
    await settings.clear(CREDENTIAL_KEYS)
    return json({ status: 'ok' })
  }),
  route('PUT /settings/{key}', async ({ params: { key = '' }, ...call }) => {
    const { value } = await call.json()
    if (!isKnownSetting(key)) return refuse(422, `There is no setting named ${key}.`)
    if (value === undefined) return refuse(400, 'The value is missing.')
    await settings.write({ [key]: String(value) })
    return json({ updated: [key] })
  }),
  route('DELETE /settings/{key}', async ({ params: { key = '' } }) => {
    if (!isKnownSetting(key)) return refuse(404, `There is no setting named ${key}.`)
    await settings.clear([key])
    return json({ status: 'deleted', key })
  }),
]
