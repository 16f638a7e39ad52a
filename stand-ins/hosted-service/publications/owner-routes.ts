/*
 * Answers an account's own server about the pages it shares, what colleagues share with it, and
 * whom it can share with. Request bodies are turned into typed values here, and sharing with a
 * whole company is checked before anything is stored; the pages, comments, images and visits
 * themselves are kept by publications. A single page is looked up by account and artifact id
 * together, and one that is not found there is answered with not found. Letters are written last,
 * once the change is saved and the page's address is known.
 */
import { asRecord, asText, isRecord, recordsOf } from '../../../shared/json'
import { showImage, takeImage } from '../../../local-server/comments/images'
import { commentRoutes } from '../../../local-server/comments/routes'
import type { Call } from '../../../node/http/calls'
import { json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { asUuid, type Account, type Accounts } from '../accounts'
import { isAdmin, isColleague, teamsIn } from '../directory'
import { forSignedIn } from '../signed-in'
import type { Tokens } from '../tokens'
import { accessRecord, isMeantFor, readAccess, readLook, REVIEWER } from './publication'
import type { Access, Publication } from './publication'
import { openLetters } from './letters'
import type { Publications } from './store'
import { addressOf } from './websites'
import { statsOf, visitsOfViewer } from './visits'

const AT = '/v1/publications/{artifact}' as const

/**
 * The owner's view of a page. The current version is found by its md5 and not by its place in the
 * list, since a PATCH can point back to an older one.
 */
const record = (publication: Publication, host: string) => ({
  ...accessRecord(publication),
  url: addressOf(publication, host),
  artifactKey: `artifact/${asUuid(publication.artifact)}`,
  reportId: publication.id,
  tracking: publication.tracking,
  linkOwnerRecorded: true,
  versions: publication.versions.map((version) => ({
    ...version,
    isCurrent: version.md5 === publication.current,
  })),
})

/** Where a colleague's app reads it. An app runs at an address of its own. */
function draftOf({ artifact, look }: Publication) {
  // An empty extension marks a document, which gets a format in place of an address, and a
  // fullstack type gets neither. For the rest the file name is encoded as one path segment: "price
  // list.html" ends in price%20list.html.
  if (look.ext === '') return { format: 'doc' }
  if (look.type.startsWith('fullstack-')) return {}
  const draft = `/api/v1/artifacts/drafts/shared/${artifact}/${encodeURIComponent(look.primary)}`
  return { draftUrl: draft, serveUrl: draft }
}

/** An artifact of somebody else's, as lists show it. */
const colleagueRecord = (publication: Publication, host: string) => ({
  ...accessRecord(publication),
  ...draftOf(publication),
  id: publication.artifact,
  title: publication.title,
  ...readLook(publication.look, publication.entry),
  publishedUrl: addressOf(publication, host),
  mtime: Date.parse(publication.versions[0]?.publishedAt ?? ''),
  capabilities: { ...REVIEWER, ownerUserId: publication.owner },
})

/** What an account's own servers do with the pages that it shares. */
export function publicationRoutes(accounts: Accounts, tokens: Tokens, publications: Publications) {
  const letters = openLetters(accounts)
  const signedIn = forSignedIn(accounts, tokens)
  const hostOf = ({ headers }: Call) => headers.host ?? '127.0.0.1'
  // Wraps the handlers that need an existing page, so that act receives one already found for the
  // signed-in account. PUT does its own lookup, because there a missing page is a first
  // publication.
  const onPage = (
    act: (publication: Publication, call: Call, account: Account) => Promise<Reply> | Reply,
  ) =>
    signedIn((account, call) => {
      const publication = publications.find(account.id, call.params.artifact ?? '')
      return publication ? act(publication, call, account) : notFound('This page')
    })

  return [
    ...letters.routes,
    route(
      'GET /v1/publications',
      signedIn((account, call) =>
        json({
          pages: publications
            .all()
            .filter((publication) => isMeantFor(publication, account))
            .map((one) => colleagueRecord(one, hostOf(call))),
        }),
      ),
    ),
    route(
      `PUT ${AT}`,
      signedIn(async (account, call) => {
        // What is left of the body after the named fields goes to takeOver as it came, so a field
        // newly read here must be named here too, or it ends up there.
        const { title, entry, look, files, access, ...said } = await call.json()
        const artifact = call.params.artifact ?? ''
        const known = publications.find(account.id, artifact)
        // Publishing again without an access record keeps who may open the page. Only a first
        // publication has nothing to fall back on, and is refused below.
        const asked = isRecord(access) ? readAccess(access) : known?.access
        if (!asked) return refuse(400, 'Nobody said who may open the page.')
        // Stands before publish, so a refusal leaves an earlier publication as it was.
        if (isForAdmins(asked, account, known)) return FOR_ADMINS
        const page = {
          artifact,
          title: asText(title),
          entry: asText(entry),
          look: readLook(look, asText(entry)),
          access: asked,
        }
        // Comes before takeOver, which needs the stored publication to attach the rest to.
        const publication = await publications.publish(account, page, readFiles(files))
        await publications.takeOver(publication, said)
        const answer = record(publication, hostOf(call))
        // Takes the access record as it was sent: whom to notify is not part of what readAccess
        // returns.
        letters.tell(account, asRecord(access), { title: publication.title, link: answer.url })
        return json(answer)
      }),
    ),
    route(
      `GET ${AT}`,
      onPage((publication, call) => json(record(publication, hostOf(call)))),
    ),
    route(
      `PATCH ${AT}`,
      onPage(async (publication, call, account) => {
        const { access, current, tracking, ...said } = await call.json()
        const asked = isRecord(access) ? readAccess(access) : publication.access
        if (isForAdmins(asked, account, publication)) return FOR_ADMINS
        await publications.takeOver(publication, said)
        // Only a version that the page has can become current. Another md5, or none, is passed
        // over without an error, and the other changes are still saved.
        const isKnown = publication.versions.some(({ md5 }) => md5 === current)
        const changed = await publications.save({
          ...publication,
          access: asked,
          ...(isKnown && { current: asText(current) }),
          ...(typeof tracking === 'boolean' && { tracking }),
        })
        const answer = record(changed, hostOf(call))
        letters.tell(account, asRecord(access), { title: changed.title, link: answer.url })
        return json(answer)
      }),
    ),
    /** The comments go back to whoever had them before. */
    route(
      `DELETE ${AT}`,
      onPage(async (publication) => {
        // Must be read before the page is taken down, since the reply hands it back to the owner's
        // server.
        const said = await publications.said(publication)
        await publications.takeDown(publication)
        return json({ takenDown: true, ...said })
      }),
    ),
    route(
      `GET ${AT}/said`,
      onPage(async (publication) => json(await publications.said(publication))),
    ),
    route(
      `GET ${AT}/stats`,
      onPage((publication) => json(statsOf(publication, publications.visits(publication)))),
    ),
    route(
      `GET ${AT}/stats/viewers/{viewer}`,
      onPage((publication, { params: { viewer = '' } }) =>
        json(visitsOfViewer(publications.visits(publication), viewer)),
      ),
    ),
    route(
      `DELETE ${AT}/stats`,
      onPage(async (publication) => {
        await publications.forgetVisits(publication)
        return json({ status: 'deleted' })
      }),
    ),
    route(
      `POST ${AT}/images`,
      onPage((publication, call) =>
        takeImage(call, (id, bytes) => publications.saveImage(publication, id, bytes)),
      ),
    ),
    route(
      `GET ${AT}/images/{image}`,
      onPage((publication, call) => showImage(call, (id) => publications.image(publication, id))),
    ),
    ...commentRoutes(`${AT}/comments`, (call) => {
      // Finds account and page by itself, as commentRoutes wants a description of the reader and
      // not a handler. No valid sign-in and no such page give the same reply here.
      const account = accounts.get(tokens.accountOf(call.headers.authorization) ?? '')
      const publication = account && publications.find(account.id, call.params.artifact ?? '')
      if (!publication) return notFound('This page')
      return {
        author: { user_id: account.id, email: account.email },
        role: 'owner',
        threads: publications.comments(publication),
        canAddressWithAgent: true,
      }
    }),
    route(
      'GET /v1/directory/people',
      signedIn((account, { query }) => {
        const people = accounts
          .list()
          .filter((one) => isColleague(one, account.activeOrganization))
          .map(({ id, name, email }) => ({ id, name, email }))
        // Ids win over emails if both are given. Empty parts are dropped, so "a,,b" asks for two
        // people, and an empty ids= asks for nobody in particular and gets the general list.
        const wanted = (query.get('ids') ?? query.get('emails') ?? '').split(',').filter(Boolean)
        const found = people.filter(
          ({ id, email }) => wanted.includes(id) || wanted.includes(email),
        )
        // The general list leaves out the one who asks, while a lookup by id or email can find
        // them too.
        const others = people.filter(({ id }) => id !== account.id)
        return json({ reachable: true, people: wanted.length > 0 ? found : others })
      }),
    ),
    route(
      'GET /v1/directory/teams',
      signedIn((account) =>
        json({
          reachable: true,
          teams: accounts.companyOf(account) ? teamsIn(account.activeOrganization) : [],
        }),
      ),
    ),
  ]
}

/** Whether it would newly reach a whole company, which only its admins may do. */
const isForAdmins = (asked: Access, account: Account, known?: Publication): boolean =>
  asked.orgAllowed && !known?.access.orgAllowed && !isAdmin(account)

const FOR_ADMINS = refuse(
  403,
  'Your role can’t share with everyone in the organization.',
  'share_org_required',
)

/**
 * Files travel inside the JSON body as base64, which lets binary content through unchanged: "aGk="
 * becomes the two bytes of "hi".
 */
const readFiles = (files: unknown) =>
  recordsOf(files).map(({ path, content }) => ({
    path: asText(path),
    content: Buffer.from(asText(content), 'base64'),
  }))
