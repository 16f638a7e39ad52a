import type { IncomingMessage } from 'node:http'
import { notFound } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { findRoute, type Route } from '../../../node/http/router'
import { callOf, methodOf } from '../../../node/http/serve'
import { grainReport } from './grain-report'
import { halmMill } from './halm-mill'
import { koppelMill } from './koppel-mill'

/** Each has a name of its own, so that browsers keep their cookies apart. */
const SITES: Readonly<Record<string, readonly Route[]>> = {
  'grain-report': grainReport,
  'halm-mill': halmMill,
  'koppel-mill': koppelMill,
}

/** The answer of a site to practise browsing on, or null where the request is for none. */
export function answerOfSite(request: IncomingMessage, url: URL): Reply | Promise<Reply> | null {
  const [, name = ''] = /^([\w-]+)\.localhost(?::\d+)?$/.exec(request.headers.host ?? '') ?? []
  const routes = Object.hasOwn(SITES, name) ? SITES[name] : undefined
  if (!routes) return null
  const found = findRoute(routes, methodOf(request), url.pathname)
  return found ? found.handler(callOf(request, url, found.params)) : notFound('This page')
}
