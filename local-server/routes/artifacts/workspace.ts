import { basename, join } from 'node:path'
import { asText, textOrNull } from '../../../shared/json'
import type { Call } from '../../../node/http/calls'
import { plainFileName } from '../../../node/files'
import { json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { typeOfFile } from '../../../node/http/send-file'
import { localeIn } from '../../agent/texts/texts'
import { hasModel } from '../../choose-agent'
import type { Turns } from '../../agent/turns'
import { exportFormatsOf } from './exports'
import { forArtifacts } from './on-artifact'
import { latestRepair } from './repairs'
import { asItWas, isBinary, textOf, versionOf } from './versions'
import type { Artifact, ArtifactChange, Revision } from '../../store/artifacts'
import type { Stores } from '../../stores'

/** Without a model, what is asked for beside an artifact goes to the chat. */
const capabilities = (stores: Stores, { file }: Artifact) => ({
  role: 'owner',
  canPreview: true,
  canComment: true,
  canEdit: true,
  canAddressWithAgent: true,
  canResolveComments: true,
  canPublish: true,
  canQuickEdit: true,
  quickEditDirect: hasModel(stores),
  exportFormats: exportFormatsOf(file),
})

/** The editable source of an artifact, with every version that was ever saved. */
export const workspaceRoutes = (stores: Stores, turns: Turns) => {
  const { artifacts } = stores
  const at = '/artifacts/workspace/{project}/{id}' as const
  const onArtifact = forArtifacts(stores)
  const onRevision = (
    act: (artifact: Artifact, revision: Revision, call: Call) => Promise<Reply>,
  ) =>
    onArtifact(async (artifact, call) => {
      const revision = artifact.revisions.find(({ id }) => id === call.params.revision)
      return revision ? act(artifact, revision, call) : notFound('This version')
    })

  /** The version that others see, where it is shared. */
  const visibleTo = ({ id }: Artifact) => {
    const page = stores.sharedPages.get(id)
    return page?.url ? page.revisionId : null
  }
  const source = async (artifact: Artifact, path: string, call: Call) => {
    const revisions = await artifacts.revisions(artifact, path)
    const [revision] = revisions
    if (!revision) return notFound('This file')
    const content = await textOf(stores, artifact, revision, localeIn(call))
    return json({
      artifactId: artifact.id,
      path,
      contentType: typeOfFile(path),
      binary: content === null,
      content: content ?? '',
      revision,
      revisions,
      publishedRevision: revisions.find(({ id }) => id === visibleTo(artifact)) ?? null,
      capabilities: capabilities(stores, artifact),
      repair: await latestRepair(stores, turns, artifact),
    })
  }
  const save = async (
    call: Call,
    artifact: Artifact,
    expected: unknown,
    change: ArtifactChange,
  ) => {
    const isSaved = await artifacts.save(artifact, change, textOrNull(expected))
    if (isSaved) return source(artifact, change.path, call)
    const [currentRevision] = await artifacts.revisions(artifact, change.path)
    const message = 'This artifact has a newer version.'
    return json({ detail: { message, code: 'revision_conflict', currentRevision } }, 409)
  }
  /** Callers name the main file in several ways, and its neighbours by their names. */
  const fileName = ({ folder, file }: Artifact, given: string | null) =>
    !given || given === join(folder, file) ? file : plainFileName(given)

  return [
    route(
      `GET ${at}`,
      onArtifact(async (artifact, call) =>
        source(artifact, fileName(artifact, call.query.get('path')), call),
      ),
    ),
    route(
      `PUT ${at}`,
      onArtifact(async (artifact, call) => {
        const body = await call.json()
        if (typeof body.content !== 'string') return refuse(400, 'The content is missing.')
        return save(call, artifact, body.expectedRevisionId, {
          path: fileName(artifact, asText(body.path)),
          content: body.content,
          summary: asText(body.summary) || 'Edited',
        })
      }),
    ),
    route(
      `GET ${at}/review`,
      onArtifact(async (artifact) => {
        const [currentRevision = null] = await artifacts.revisions(artifact)
        return json({ capabilities: capabilities(stores, artifact), currentRevision })
      }),
    ),
    route(
      `POST ${at}/comments-access`,
      onArtifact(async (artifact) => {
        const [currentRevision = null] = await artifacts.revisions(artifact)
        return json({
          enabled: true,
          capabilities: capabilities(stores, artifact),
          currentRevision,
        })
      }),
    ),
    route(
      `GET ${at}/page-content`,
      onArtifact(async ({ id }) => json({ content: [...artifacts.pageContent.read(id)] })),
    ),
    route(
      `GET ${at}/revisions/{revision}/page-content`,
      onRevision(async ({ id }, revision) =>
        json({ content: [...artifacts.pageContent.readOf(id, revision.id)] }),
      ),
    ),
    route(
      `PATCH ${at}/page-content`,
      onArtifact(async ({ id }, call) => {
        const { changes, isByPerson } = await call.json()
        const isKept = await artifacts.pageContent.change(id, changes, isByPerson === true)
        return isKept ? json({ status: 'ok' }) : refuse(413, 'This page keeps too much.')
      }),
    ),
    route(
      `GET ${at}/revisions`,
      onArtifact(async (artifact, { query }) => {
        const path = fileName(artifact, query.get('path'))
        return json({ revisions: await artifacts.revisions(artifact, path) })
      }),
    ),
    route(
      `GET ${at}/revisions/{revision}`,
      onRevision(async (artifact, revision, call) =>
        json(await versionOf(stores, artifact, revision, localeIn(call))),
      ),
    ),
    route(
      `GET ${at}/revisions/{revision}/content`,
      onRevision(async (artifact, revision) => {
        // A page would run as the server's own.
        if (!isBinary(revision.path)) return notFound('This file')
        const path = artifacts.fileOfRevision(artifact, revision)
        return { kind: 'file', path, name: basename(revision.path) }
      }),
    ),
    route(
      `POST ${at}/revisions/{revision}/restore`,
      onRevision(async (artifact, revision, call) =>
        save(
          call,
          artifact,
          (await call.json()).expectedRevisionId,
          await asItWas(stores, artifact, revision),
        ),
      ),
    ),
  ]
}
