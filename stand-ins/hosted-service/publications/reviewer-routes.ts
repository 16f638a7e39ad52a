/*
 * Answers requests for things that belong to a colleague, after checking that the person asking is
 * meant to see them. For an artifact it picks the publication from the request's path and builds
 * routes bound to it, which show the published files and take comments as a reviewer. A document
 * is instead read live from its owner through a callback, and the reply is cut down to what a
 * reader may have. Both ways use the same lookup, which compares ids without hyphens and in lower
 * case.
 */
import { localeIn } from '../../../local-server/agent/texts/texts'
import { showImage, takeImage } from '../../../local-server/comments/images'
import { commentRoutes } from '../../../local-server/comments/routes'
import { servePreview } from '../../../local-server/http/page'
import { isFile } from '../../../node/files'
import { json, notFound, refuse } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import type { Account, Accounts } from '../accounts'
import type { Reply } from '../../../node/http/replies'
import { asRecord } from '../../../shared/json'
import { isMeantFor, REVIEWER } from './publication'
import type { Publication } from './publication'
import type { Publications } from './store'

const WORKSPACE = '/artifacts/workspace/{project}/{id}' as const
/**
 * Takes the id out of the path: '/artifacts/drafts/general/1a-2b/x.html' and
 * '/artifact-comments/artifact/1a-2b' both give '1a-2b'. Artifact addresses have a project before
 * the id, comment addresses do not.
 */
const NAMES_ONE =
  /^\/(?:artifacts\/(?:workspace|drafts)\/[^/]+|artifact-comments\/artifact)\/([\da-f-]+)/i

/**
 * What somebody sees and says in the app of a thing that a colleague shares with them. None for the
 * person's own.
 */
export function reviewerRoutes(
  publications: Publications,
  account: Account,
  path: string,
): readonly Route[] {
  const publication = sharedWith(publications, account, NAMES_ONE.exec(path)?.[1])
  return publication ? routesFor(publications, account, publication) : []
}

const sharedWith = (publications: Publications, account: Account, named = '') => {
  // Brings the id into the stored form, so '1A-2B' finds the artifact '1a2b'.
  const id = named.replaceAll('-', '').toLowerCase()
  return publications.all().find((one) => one.artifact === id && isMeantFor(one, account))
}

const NAMES_DOCUMENT = /^\/docs\/[^/]+\/([\da-f-]+)(\/.*)?$/i
const READ_BY_COLLEAGUES = ['', '/events', '/export']

/** Reads a colleague's document where its owner writes it. Null for any other request. */
export async function readSharedDocument(
  publications: Publications,
  accounts: Accounts,
  reader: string,
  { method, path }: { readonly method: string; readonly path: string },
  askOwner: (owner: string) => Promise<Reply>,
): Promise<Reply | null> {
  // '/docs/local/1a2b/events' gives the id '1a2b' and the part '/events'. The document itself has
  // no part, which is why the list above holds an empty one.
  const [, id, part = ''] = NAMES_DOCUMENT.exec(path) ?? []
  // They may leave the company while they follow it.
  const shared = () => {
    const account = accounts.get(reader)
    return account && sharedWith(publications, account, id)
  }
  const publication = shared()
  if (!publication) return null
  // Null would hand the request on as if nothing were shared. Here the document is known to be a
  // colleague's, so anything but reading is refused.
  if (method !== 'GET' || !READ_BY_COLLEAGUES.includes(part)) return NOT_YOURS
  const reply = await askOwner(publication.owner)
  if (reply.kind === 'events') {
    return whileAllowed(reply, () => shared() !== undefined)
  }
  if (part !== '' || reply.kind !== 'json' || reply.status !== 200) return reply
  // Picks the fields to pass on, so whatever else the owner's reply holds stays behind. The
  // owner's capabilities are replaced by a reviewer's, except for the export formats.
  const { doc, capabilities, card } = asRecord(reply.body)
  const { exportFormats } = asRecord(capabilities)
  return json({
    doc,
    card,
    capabilities: { ...REVIEWER, canAddressWithAgent: false, exportFormats },
  })
}

/** Who may not read it any more hears of no further change. */
const whileAllowed = (
  { open }: Extract<Reply, { readonly kind: 'events' }>,
  isAllowed: () => boolean,
): Reply => ({
  kind: 'events',
  open: (channel) =>
    open({
      ...channel,
      // Checked as each event is sent: who loses access keeps an open stream until the next event,
      // which then ends it undelivered.
      send: (event, name) => (isAllowed() ? channel.send(event, name) : channel.end()),
    }),
})

const NOT_YOURS = refuse(403, 'Only its owner can change it.')

const routesFor = (
  publications: Publications,
  account: Account,
  publication: Publication,
): readonly Route[] => [
  route(`GET ${WORKSPACE}`, () => NOT_YOURS),
  route(`GET ${WORKSPACE}/review`, () =>
    json({ capabilities: REVIEWER, currentRevision: { id: publication.current } }),
  ),
  /** As its owner last published it. */
  route('GET /artifacts/drafts/{project}/{id}/{path*}', async (call) => {
    // Reads from the current published version, so later edits by the owner do not show until they
    // publish again.
    const file = await publications.file(publication, call.params.path ?? '')
    if (!file || !(await isFile(file))) return notFound('This file')
    return servePreview(file, call.query, localeIn(call))
  }),
  route(`POST ${WORKSPACE}/comment-images`, (call) =>
    takeImage(call, (name, bytes) => publications.saveImage(publication, name, bytes)),
  ),
  route(`GET ${WORKSPACE}/comment-images/{image}`, (call) =>
    showImage(call, (name) => publications.image(publication, name)),
  ),
  ...commentRoutes('/artifact-comments/{kind}/{id}', () => ({
    author: { user_id: account.id, email: account.email },
    role: 'reviewer',
    threads: publications.comments(publication, account),
    canAddressWithAgent: false,
  })),
]
