import { basename, join } from 'node:path'
import { text } from '../../http/calls'
import type { Call } from '../../http/calls'
import { json, notFound } from '../../http/replies'
import type { Reply } from '../../http/replies'
import { route } from '../../http/router'
import { typeOfFile } from '../../http/send-file'
import type { Stores } from '../store/stores'
import type { ArtifactChange, Revision } from '../store/artifacts'
import type { Item } from '../store/collection'

const CAPABILITIES = {
  role: 'owner',
  canPreview: true,
  canComment: false,
  canEdit: true,
  canAddressWithAgent: false,
  canResolveComments: false,
  canPublish: false,
  canQuickEdit: false,
  exportFormats: [],
}
const BINARY = /\.(pdf|docx|xlsx|pptx|png|jpe?g|gif|webp)$/i

/** The editable source of an artifact, with every version that was ever saved. */
export const workspaceRoutes = ({ artifacts }: Stores) => {
  const at = '/artifacts/workspace/{project}/{id}' as const
  const onArtifact =
    (act: (artifact: Item, call: Call) => Reply | Promise<Reply>) => (call: Call) => {
      const artifact = artifacts.find(call.params.id ?? '')
      return artifact ? act(artifact, call) : notFound('This artifact')
    }

  /** Other files than the main one are there once they were saved, as a widget's state is. */
  const source = async (artifact: Item, path = text(artifact.file)) => {
    const revisions = artifacts.revisions(artifact)
    const revision = revisions.find((candidate) => candidate.path === path)
    if (!revision) return notFound('This file')
    const binary = BINARY.test(path)
    return json({
      artifactId: artifact.id,
      path,
      contentType: typeOfFile(path),
      binary,
      content: binary ? '' : String(await artifacts.readRevision(artifact, revision)),
      revision,
      revisions,
      capabilities: CAPABILITIES,
      repair: null,
    })
  }
  const fileName = (artifact: Item, given: unknown) => {
    const path = text(given)
    return path === '' || path === join(text(artifact.folder), text(artifact.file))
      ? text(artifact.file)
      : basename(path)
  }
  const conflict = (current: Revision | undefined) =>
    json(
      {
        detail: {
          message: 'This artifact has a newer version.',
          code: 'revision_conflict',
          currentRevision: current ?? null,
        },
      },
      409,
    )

  const save = async (artifact: Item, expected: unknown, change: ArtifactChange) => {
    const [current] = artifacts.revisions(artifact)
    if (text(expected) !== '' && expected !== current?.id) return conflict(current)
    await artifacts.save(artifact, change)
    return source(artifacts.find(artifact.id) ?? artifact, change.path)
  }

  return [
    route(
      `GET ${at}`,
      onArtifact((artifact, { query }) => source(artifact, fileName(artifact, query.get('path')))),
    ),
    route(
      `PUT ${at}`,
      onArtifact(async (artifact, call) => {
        const body = await call.json()
        return save(artifact, body.expectedRevisionId, {
          path: fileName(artifact, body.path),
          content: text(body.content),
          summary: text(body.summary) || 'Edited',
        })
      }),
    ),
    route(
      `GET ${at}/review`,
      onArtifact((artifact) =>
        json({
          capabilities: CAPABILITIES,
          currentRevision: artifacts.revisions(artifact)[0] ?? null,
        }),
      ),
    ),
    route(
      `GET ${at}/revisions`,
      onArtifact((artifact) => json({ revisions: artifacts.revisions(artifact) })),
    ),
    route(
      `GET ${at}/revisions/{revision}`,
      onArtifact(async (artifact, { params }) => {
        const revision = artifacts.revisions(artifact).find(({ id }) => id === params.revision)
        if (!revision) return notFound('This version')
        const content = String(await artifacts.readRevision(artifact, revision))
        return json({ ...revision, content })
      }),
    ),
    route(
      `POST ${at}/revisions/{revision}/restore`,
      onArtifact(async (artifact, { params, json: body }) => {
        const revision = artifacts.revisions(artifact).find(({ id }) => id === params.revision)
        if (!revision) return notFound('This version')
        return save(artifact, (await body()).expectedRevisionId, {
          path: revision.path,
          content: await artifacts.readRevision(artifact, revision),
          summary: `Restored version ${revision.number}`,
        })
      }),
    ),
  ]
}
