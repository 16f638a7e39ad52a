/*
 * Opens the accounts, tokens, publications and trial once and hands them to groups of routes, then
 * returns a server that the caller still has to set listening. A request is told apart first by
 * its host, then by its path: practice sites and published websites come first, then whatever the
 * trial wishes, then the routes, and at last a console page or a 404. Given a built page, the
 * hosted deployment is put in front and works on the same stores, so a sign-in at the services
 * counts there too.
 */
import { mkdtemp } from 'node:fs/promises'
import type { Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { empty, refuse } from '../../node/http/replies'
import { findRoute } from '../../node/http/router'
import { callOf, methodOf, serve } from '../../node/http/serve'
import type { Answer } from '../../node/http/serve'
import { accountServiceRoutes } from './account-service'
import { openAccounts } from './accounts'
import { brandingRoutes } from './branding'
import { consolePage, isForPerson } from './console-pages'
import { inBrowsersLanguage } from '../../local-server/speak'
import { galleryRoutes } from './gallery/routes'
import { identityRoutes } from './identity'
import { organizationIconRoutes } from './organization-icons/icons'
import { otherServiceRoutes } from './other-services/routes'
import { publicationRoutes } from './publications/owner-routes'
import { openPublications } from './publications/store'
import { visitorRoutes } from './publications/visitor-routes'
import { answerOfWebsite } from './publications/websites'
import { answerOfSite } from './sites/sites'
import { keptKey, openTokens } from './tokens'
import { openTrial, TRIAL_PATH } from './trial'

/** A web page whose name leads to this machine once it has loaded still asks by that name. */
const IS_OWN_NAME = /^(?:127\.0\.0\.1|\[::1\]|(?:[\w-]+\.)*localhost)(?::\d+)?$/i

/** The hosted service on one port: identity, accounts and the gateway, told apart by their paths. */
export async function createHostedService({
  folder,
  page,
}: {
  readonly folder: string | null
  /** A build of the hosted page, served under a name of its own. */
  readonly page?: string
}): Promise<Server> {
  const trial = openTrial()
  // The wishes are read when the callback is asked, not now, so a trial set later still decides
  // who has left. The trial has to be open before the accounts for this.
  const accounts = await openAccounts(folder, ({ email }) => trial.wishes().left.includes(email))
  // Without a folder the tokens are signed with a random key, and none of them outlives this
  // process.
  const tokens = openTokens(folder ? await keptKey(folder) : undefined)
  const publications = await openPublications(folder, accounts)
  const routes = [
    ...trial.routes,
    ...identityRoutes(accounts, tokens, trial),
    ...accountServiceRoutes(accounts, tokens, trial),
    ...organizationIconRoutes(accounts, tokens),
    ...brandingRoutes(accounts, tokens, folder),
    ...otherServiceRoutes(folder),
    ...galleryRoutes,
    ...publicationRoutes(accounts, tokens, publications),
    ...visitorRoutes(accounts, publications),
  ]
  const services: Answer = async (request, url) => {
    // A missing Host header counts as an empty name and is refused as well. With a port,
    // "halm-mill.localhost:4000" passes and "example.com:4000" does not.
    if (!IS_OWN_NAME.test(request.headers.host ?? '')) {
      return refuse(421, 'This service has other names.', 'wrong_host')
    }
    const site = answerOfSite(request, url) ?? answerOfWebsite(publications, request, url)
    if (site) return site
    // The trial's own path is spared, or a service wished away could never be wished back.
    const met = url.pathname === TRIAL_PATH ? null : await trial.meet(url.pathname)
    if (met === 'cut') request.socket.destroy()
    if (met) return met === 'cut' ? empty : met
    const found = findRoute(routes, methodOf(request), url.pathname)
    if (found) return found.handler(callOf(request, url, found.params))
    return isForPerson(request)
      ? inBrowsersLanguage(request, consolePage(url.pathname))
      : refuse(404, 'This service has no such address.', 'not_found')
  }
  if (!page) return serve(services)
  // Brings whole local servers along: far more than all the rest.
  const { greetPage, isForPage, webDeployment } = await import('./web-deployment')
  const data = join(folder ?? (await mkdtemp(join(tmpdir(), 'brisel-web-'))), 'people')
  const deployment = webDeployment({ accounts, tokens, publications, trial, page, data })
  const server = serve(async (request, url) => {
    if (isForPage(request)) return deployment(request, url)
    return request.method === 'OPTIONS' ? empty : services(request, url)
  })
  // Put before the listener that answers, because headers can no longer be set once an answer has
  // been sent.
  return server.prependListener('request', greetPage)
}
