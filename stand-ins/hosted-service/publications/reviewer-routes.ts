import { showImage, takeImage } from '../../../local-server/comments/images'
import { commentRoutes } from '../../../local-server/comments/routes'
import { servePreview } from '../../../local-server/http/page'
import { isFile } from '../../../node/files'
import { json, notFound, refuse } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import type { Account } from '../accounts'
import { isMeantFor, REVIEWER } from './publication'
import type { Publication } from './publication'
import type { Publications } from './store'

const WORKSPACE = '/artifacts/workspace/{project}/{id}' as const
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
  const id = NAMES_ONE.exec(path)?.[1]?.replaceAll('-', '').toLowerCase()
  const publication = publications
    .all()
    .find((one) => one.artifact === id && isMeantFor(one, account))
  return publication ? routesFor(publications, account, publication) : []
}

const routesFor = (
  publications: Publications,
  account: Account,
  publication: Publication,
): readonly Route[] => [
  route(`GET ${WORKSPACE}`, () => refuse(403, 'Only its owner can change it.')),
  route(`GET ${WORKSPACE}/review`, () =>
    json({ capabilities: REVIEWER, currentRevision: { id: publication.current } }),
  ),
  /** As its owner last published it. */
  route('GET /artifacts/drafts/{project}/{id}/{path*}', async ({ query, params }) => {
    const file = await publications.file(publication, params.path ?? '')
    return file && (await isFile(file)) ? servePreview(file, query) : notFound('This file')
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
