import { randomUUID } from 'node:crypto'
import { asText } from '../../../shared/json'
import { json, notFound, refuse } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { RunningApps } from '../../publishing/running-apps'
import { isLiveApp } from '../../store/artifacts'
import type { LiveAppShare } from '../../store/live-app-shares'
import type { Stores } from '../../stores'

/** Apps that run, and who may have a copy. Nobody else is on this server, so nobody takes one. */
export function liveAppRoutes({ artifacts, liveAppShares: shares }: Stores, running: RunningApps) {
  const appOf = (slug: string) => {
    const artifact = artifacts.find(slug)
    return artifact && isLiveApp(artifact) ? artifact : undefined
  }
  const shown = ({ id, ...share }: LiveAppShare) => ({ shareId: id, ...share })

  return [
    route('GET /live-apps/mine', async () => {
      const listed = await artifacts.list()
      const apps = listed
        .flatMap(({ slug }) => appOf(asText(slug)) ?? [])
        .filter(({ awaitsLaunch }) => !awaitsLaunch)
      return json(
        await Promise.all(
          apps.map(async (app) => ({
            projectId: app.projectId,
            slug: app.slug,
            slot: 0,
            launchId: app.id,
            state: 'running',
            address: await running.addressOf(app),
          })),
        ),
      )
    }),
    route('GET /artifacts/shared-live-apps', () => json([])),
    route('GET /artifacts/live-app-shares', ({ query }) => {
      const app = appOf(query.get('slug') ?? '')
      return json(
        shares
          .all()
          .filter((share) => share.app === app?.id)
          .map(shown),
      )
    }),
    route('POST /artifacts/live-app-share', async (call) => {
      const { slug, email, everyone } = await call.json()
      const app = appOf(asText(slug))
      if (!app) return notFound('This app')
      const isForAll = everyone === true
      if (!isForAll && !asText(email).includes('@'))
        return refuse(400, 'That isn’t an email address.')
      const recipient = isForAll ? null : asText(email)
      const known = shares.all().find((one) => one.app === app.id && one.email === recipient)
      const share = known ?? {
        id: randomUUID(),
        app: app.id,
        slug: app.slug,
        email: recipient,
        everyone: isForAll,
        sharedAt: new Date().toISOString(),
      }
      return json(shown(await shares.put(share)))
    }),
    route('DELETE /artifacts/live-app-share/{id}', async ({ params: { id = '' } }) => {
      const count = await shares.remove((share) => share.id === id)
      return count > 0 ? json({ status: 'deleted' }) : notFound('This permission')
    }),
  ]
}
