/*
 * Lets members of an organisation use each other's work through two sets of routes: apps that may
 * be copied and projects that may be read. Both look through the stores of the other members at
 * each request, so a share that was taken back is missing from the next answer. An app is copied
 * into the asker's own stores, while the files of a project are read through routes built over its
 * owner's stores.
 */
import { join, relative } from 'node:path'
import { asRecord, asText, type JsonRecord, recordsOf } from '../../shared/json'
import { oneAtATime } from '../../shared/queues'
import { projectFileRoutes } from '../../local-server/routes/project-files'
import { isLiveApp } from '../../local-server/store/artifacts'
import type { Project } from '../../local-server/store/projects'
import type { Stores } from '../../local-server/stores'
import { leadsInside } from '../../node/files'
import type { Call } from '../../node/http/calls'
import { json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { findRoute, route } from '../../node/http/router'
import type { Route } from '../../node/http/router'
import type { Account } from './accounts'

/** Somebody's work in an organisation. */
export interface Workplace {
  readonly account: Account
  readonly stores: Stores
}

interface Shared {
  /** All others in the organisation that have worked there. */
  readonly others: () => Promise<readonly Workplace[]>
  /** The names of projects that everybody may read. */
  readonly openProjects: () => readonly string[]
}

/** Somebody may press in two windows at once. */
const inTurn = oneAtATime()

/** The apps of others that somebody may have a copy of. */
export function sharedAppRoutes({ account, stores }: Workplace, { others }: Shared) {
  const { artifacts, projects } = stores
  // A copy holds the id of the app that it came from, which is how the listing and the duplicating
  // both recognise it.
  const copyOf = (app: string) =>
    artifacts.all().find(({ receivedFrom }) => receivedFrom?.artifact === app)
  const offers = async () =>
    (await others()).flatMap((owner) =>
      owner.stores.liveAppShares.all().flatMap((share) => {
        const app = owner.stores.artifacts.find(share.app)
        // Case does not count in the address. A share that is neither for everyone nor has an
        // address is meant for nobody.
        const isMeant = share.everyone || share.email?.toLowerCase() === account.email.toLowerCase()
        return app && isLiveApp(app) && isMeant ? [{ share, app, email: owner.account.email }] : []
      }),
    )

  return [
    route('GET /artifacts/shared-live-apps', async () =>
      json(
        (await offers()).map(({ share, app, email }) => {
          const copy = copyOf(app.id)
          return {
            shareId: share.id,
            slug: app.slug,
            name: app.title,
            description: '',
            ownerEmail: email,
            everyone: share.everyone,
            sharedAt: share.sharedAt,
            yourCopy: copy ? { projectId: copy.projectId, slug: copy.slug } : null,
          }
        }),
      ),
    ),
    route('POST /artifacts/live-app-duplicate', async (call) => {
      const { shareId, projectId, confirmed } = await call.json()
      // The offers are gathered afresh, so an id from an earlier listing counts only while the
      // share still stands and is meant for this account.
      const offer = (await offers()).find(({ share }) => share.id === shareId)
      const project = projects.find(asText(projectId))
      if (!offer) return refuse(404, 'Its owner no longer lets you duplicate this app.')
      if (!project) return notFound('This project')
      if (confirmed !== true) return refuse(400, 'Nobody has confirmed it.')
      return inTurn(async () => {
        // The look for a copy and the making of it belong in the same turn. Outside it, two
        // presses could both find no copy and both make one.
        if (copyOf(offer.app.id)) return refuse(409, 'You have a copy of this app.')
        const copy = await artifacts.receive(project, offer.app, offer.email)
        return json(await artifacts.record(copy))
      })
    }),
  ]
}

/** The projects of others, to be read and nothing else. */
export function sharedProjectRoutes(
  { others, openProjects }: Shared,
  ownProjects: () => Promise<Reply>,
): readonly Route[] {
  // Projects are opened by name and not by id, so projects of two owners that bear the same open
  // name are both found.
  const open = async () =>
    (await others()).flatMap(({ account, stores }) =>
      stores.projects
        .list()
        .filter(({ name }) => openProjects().includes(name))
        .map((project) => ({ account, stores, project })),
    )
  // Makes the handler for one of the two file routes. A project that is not open is not found
  // here, and gets the same answer as one that does not exist.
  const read = (of: 'files' | 'files-raw') => async (call: Call) => {
    const { id = '', path = '' } = call.params
    const shared = (await open()).find(({ project }) => project.id === id)
    // What the agent made there is shared apart, or not at all.
    const isMade = shared?.stores.artifacts
      .all()
      .some(({ folder }) => leadsInside(relative(folder, join(shared.project.path, path))))
    // With an artifact in '/work/shop/site' and a project in '/work/shop', the path
    // 'site/index.html' becomes 'index.html', inside the artifact, and is refused. 'notes.md'
    // becomes '../notes.md', outside it, and goes on to be read.
    if (isMade) return notFound('This file')
    // The inner route is found by an address, so the parts are encoded again. Each is encoded by
    // itself, so that the slashes between them stay while a '?' or '#' in a name does not cut the
    // path short.
    const address = `/projects/${id}/${of}/${path.split('/').map(encodeURIComponent).join('/')}`
    const found = shared && findRoute(projectFileRoutes(shared.stores), 'GET', address)
    // The params of the inner route take the place of the outer ones, and the rest of the call
    // goes along as it came.
    return found ? found.handler({ ...call, params: found.params }) : notFound('This project')
  }

  return [
    route('GET /projects', async () => {
      const own = await ownProjects()
      // Without a proper list of one's own there is nothing to add to, so such an answer is passed
      // on as it is.
      if (own.kind !== 'json' || own.status !== 200) return own
      const shared = (await open()).map(({ account, project }) => sharedProject(project, account))
      const projects = [...recordsOf(asRecord(own.body).projects), ...shared]
      return json({ projects })
    }),
    route('GET /shared-projects/{id}/files', async (call) => {
      const listing = await read('files')(call)
      if (listing.kind !== 'json' || listing.status !== 200) return listing
      const { files, truncated } = asRecord(listing.body)
      // Folders and synthetic entries are left out. The capabilities are set after the spread, so
      // they replace what the owner's listing may say of the file.
      const written = recordsOf(files).filter((file) => !file.is_dir && !file.synthetic)
      const shown = written.map((file) => ({ ...file, capabilities: READ_ONLY }))
      return json({ files: shown, truncated })
    }),
    route('GET /shared-projects/{id}/files/{path*}', read('files')),
    route('GET /shared-projects/{id}/files-raw/{path*}', read('files-raw')),
  ]
}

/**
 * Told of each shared project and of each file in its listing. The flags inform the page, and the
 * routes here offer GET alone.
 */
const READ_ONLY = {
  role: 'reviewer',
  canEdit: false,
  canRename: false,
  canDelete: false,
  canRun: false,
  canShare: false,
}

/**
 * Names the owner by address and leaves out the path of the project on disk.
 */
const sharedProject = ({ id, name, updatedAt }: Project, { email }: Account): JsonRecord => ({
  id,
  name,
  shared: true,
  modified_at: updatedAt,
  attribution: { createdBy: { email } },
  capabilities: READ_ONLY,
})
