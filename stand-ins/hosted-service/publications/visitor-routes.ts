/*
 * Serves shared pages to visitors and takes in what they send back. A browser is known by a random
 * cookie, under which the account it chose and the passwords it typed are held in memory. Opening
 * a page gives its frame a ticket for fetching files, while visits, pictures and comments arrive
 * under the page's own address with the cookie. The routes behind the page ask admission again on
 * each request, so a change to the sharing counts from the next one on. Pictures and comments need
 * an account as well.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { asText } from '../../../shared/json'
import { showImage, takeImage } from '../../../local-server/comments/images'
import { commentRoutes } from '../../../local-server/comments/routes'
import { isFile } from '../../../node/files'
import { PAGE_APART, STORAGE_SCRIPT } from '../../../node/frame-scripts'
import type { Call } from '../../../node/http/calls'
import { json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { COMMENT_LAYER } from '../../../local-server/http/preview-script'
import { serveFile, withScript } from '../../../local-server/http/page'
import { inBrowsersLanguage } from '../../../local-server/speak'
import type { Accounts } from '../accounts'
import { admission } from './publication'
import type { Admission, Publication, Visitor } from './publication'
import reading from './reading.js?raw'
import type { Publications } from './store'
import { gonePage, passwordPage, refusedPage, visitorPage, whoPage } from './visitor-page'
import { machineOf, readTime } from './visits'

const COOKIE = 'visitor'
const AT = '/pages/{slug}' as const

interface Known {
  readonly account: string
  /** By the slug of the page that each was typed for. */
  readonly passwords: ReadonlyMap<string, string>
}
const NOBODY: Known = { account: '', passwords: new Map() }

/** Pages that were shared, for whoever has their address. Each request is judged anew. */
export function visitorRoutes(accounts: Accounts, publications: Publications) {
  const browsers = new Map<string, Known>()
  /** A frame has no cookie: its address says that somebody was let in. */
  const tickets = new Map<string, { readonly slug: string; readonly browser: string }>()

  // Matches the name at the start of the header or after '; ', so a cookie whose name merely ends
  // in the same word is passed over. Without a match the result is empty.
  const browserOf = ({ headers }: Call) =>
    new RegExp(`(?:^|; )${COOKIE}=([\\w-]+)`).exec(headers.cookie ?? '')?.[1] ?? ''
  // Joins what the browser told earlier with the present accounts: an id that is unknown there
  // becomes null, and of the passwords just the one typed for this slug is given.
  const visitorIn = (browser: string, slug: string): Visitor => {
    const known = browsers.get(browser) ?? NOBODY
    return {
      account: accounts.get(known.account) ?? null,
      password: known.passwords.get(slug) ?? '',
    }
  }
  const visitorOf = (call: Call) => visitorIn(browserOf(call), call.params.slug ?? '')
  const pageOf = ({ params: { slug = '' } }: Call) => publications.bySlug(slug)
  // Null for an unknown slug as well as for a visitor who isn't let in, so the callers answer both
  // alike.
  const letIn = (call: Call) => {
    const publication = pageOf(call)
    const visitor = visitorOf(call)
    const isLetIn = publication && admission(publication, visitor) === 'open'
    return isLetIn ? { publication, visitor } : null
  }

  // A refusal names the account if there is one. Without an account there is nobody to refuse, so
  // the list of accounts is shown instead.
  const gate = (how: Exclude<Admission, 'open'>, { account }: Visitor, isWrong: boolean) => {
    if (how === 'password') return html(passwordPage(isWrong))
    return html(how === 'refused' && account ? refusedPage(account) : whoPage(accounts.list()))
  }
  // The frame's address carries a new ticket because the cookie is bound to /pages and isn't sent
  // to /page-files. The ticket stands for a browser and a slug, not for a permission: each file
  // request judges the two again.
  const open = (publication: Publication, browser: string, { account }: Visitor) => {
    const ticket = randomBytes(18).toString('base64url')
    tickets.set(ticket, { slug: publication.slug, browser })
    const frame = `/page-files/${ticket}/${encodeURIComponent(publication.entry)}`
    return html(visitorPage(publication, account, frame))
  }

  const answer = (call: Call) => {
    const publication = pageOf(call)
    if (!publication) return html(gonePage(), 404)
    const visitor = visitorOf(call)
    // Comes before admission, so somebody who is already let in can change accounts too.
    if (call.query.has('who')) return html(whoPage(accounts.list()))
    const how = admission(publication, visitor)
    return how === 'open'
      ? open(publication, browserOf(call), visitor)
      : gate(how, visitor, call.query.has('wrong'))
  }

  return [
    route(`GET ${AT}`, (call) => inBrowsersLanguage(call, answer(call))),
    route(`POST ${AT}`, async (call) => {
      const { slug = '' } = call.params
      const form = new URLSearchParams((await call.bytes()).toString('utf8'))
      // A browser without a cookie gets its name here; later forms keep that name and add to what
      // is known.
      const browser = browserOf(call) || randomBytes(18).toString('base64url')
      const known = browsers.get(browser) ?? NOBODY
      const password = form.get('password')
      // A form brings an account or a password, and the other is kept as it was. A browser known
      // as mira that sends a password for one slug stays mira and keeps its passwords for other
      // slugs.
      browsers.set(browser, {
        account: form.get('account') ?? known.account,
        passwords: new Map([...known.passwords, ...(password ? [[slug, password] as const] : [])]),
      })
      const cookie = `${COOKIE}=${browser}; Path=/pages; HttpOnly; SameSite=Lax`
      const access = publications.bySlug(slug)?.access
      // Choosing an account sends no password field, which gives null and so doesn't count as a
      // wrong one.
      const isWrong = password !== null && access?.password !== password
      const Location = `/pages/${slug}${isWrong ? '?wrong' : ''}`
      return html('', 303, { Location, 'Set-Cookie': cookie })
    }),
    route('GET /page-files/{ticket}/{path*}', async ({ params, query }) => {
      const { ticket = '', path = '' } = params
      const { slug = '', browser = '' } = tickets.get(ticket) ?? {}
      const publication = publications.bySlug(slug)
      const isLetIn = publication && admission(publication, visitorIn(browser, slug)) === 'open'
      const file = isLetIn ? await publications.file(publication, path) : null
      if (!file || !(await isFile(file))) return notFound('This file')
      if (!/\.html?$/i.test(file)) {
        const kept = query.has('download') ? { 'Content-Disposition': 'attachment' } : {}
        return serveFile(file, undefined, { ...FOR_FRAMES, ...kept })
      }
      return withScript(
        await readFile(file, 'utf8'),
        `${STORAGE_SCRIPT};${COMMENT_LAYER}\n;${reading}`,
        KEEPS_FILES,
      )
    }),
    route(`POST ${AT}/visits`, async (call) => {
      const met = letIn(call)
      if (!met) return notFound('This page')
      const { publication, visitor } = met
      // Its owner knows that they were there.
      if (visitor.account?.id === publication.owner) return json({ id: '' })
      const body = await call.json()
      const known = publications.visit(asText(body.visit))
      const isOwn = known?.publication === publication.id
      // The id that a browser names is taken up if that visit belongs to this publication;
      // otherwise a new visit begins.
      const id = isOwn ? known.id : randomUUID()
      // The order of the spreads matters. Fields of the known visit replace the fresh ones above
      // them, so start, viewer and machine stay as first written. The reading time below then
      // replaces the old one instead of adding to it, because the browser sends totals.
      await publications.saveVisit({
        publication: publication.id,
        startedAt: new Date().toISOString(),
        isTracked: publication.tracking,
        viewer: visitor.account?.id ?? (browserOf(call) || id),
        email: visitor.account?.email ?? '',
        ...machineOf(call.headers['user-agent']),
        ...(isOwn && known),
        ...(publication.tracking ? readTime(body) : { seconds: 0, sections: [] }),
        id,
      })
      return json({ id })
    }),
    route(`POST ${AT}/images`, async (call) => {
      const met = letIn(call)
      return met?.visitor.account
        ? takeImage(call, (id, bytes) => publications.saveImage(met.publication, id, bytes))
        : refuse(403, 'Sign in to comment.')
    }),
    route(`GET ${AT}/images/{image}`, async (call) => {
      const met = letIn(call)
      return met?.visitor.account
        ? showImage(call, (id) => publications.image(met.publication, id))
        : notFound('This image')
    }),
    ...commentRoutes(`${AT}/comments`, (call) => {
      const met = letIn(call)
      const account = met?.visitor.account
      if (!met || !account) return refuse(403, 'Sign in to comment.')
      return {
        author: { user_id: account.id, email: account.email },
        role: account.id === met.publication.owner ? 'owner' : 'reviewer',
        threads: publications.comments(met.publication, account),
        canAddressWithAgent: false,
      }
    }),
  ]
}

/** A page may lead to the file that was shared. */
const KEEPS_FILES = { 'Content-Security-Policy': `${PAGE_APART} allow-downloads` }

/** The frame has an origin of its own, so that its page asks as a stranger would. */
const FOR_FRAMES = { 'Access-Control-Allow-Origin': '*' }

/**
 * Kept out of caches, as one address may show a page, a question or a refusal depending on who
 * asks. Headers from the caller win over this default.
 */
const html = (
  body: string,
  status = 200,
  headers: Readonly<Record<string, string>> = {},
): Reply => ({
  kind: 'bytes',
  status,
  body,
  type: 'text/html; charset=utf-8',
  headers: { 'Cache-Control': 'no-store', ...headers },
})
