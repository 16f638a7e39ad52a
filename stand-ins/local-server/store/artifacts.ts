import { randomBytes, randomUUID } from 'node:crypto'
import { readFile, rm, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { NewArtifact } from '../agent/agent'
import { list, text } from '../../http/calls'
import type { Fields } from '../../http/calls'
import { openCollection } from './collection'
import type { Item } from './collection'
import type { Conversation } from './conversations'
import { inside, writeWhole } from './files'
import { slugOf } from './projects'
import type { Projects } from './projects'

export interface Revision {
  readonly id: string
  readonly number: number
  readonly summary: string
  readonly createdAt: string
  readonly path: string
}

export interface Artifacts {
  list(projectId?: string): Promise<readonly Fields[]>
  find(idOrSlug: string): Item | undefined
  findByPath(path: string): Item | undefined
  create(conversation: Conversation, file: NewArtifact): Promise<Fields>
  remove(id: string): Promise<boolean>
  /** Where a file of the artifact lies, or null when it has none of that path. */
  fileOf(artifact: Item, path: string): Promise<string | null>
  revisions(artifact: Item): readonly Revision[]
  readRevision(artifact: Item, revision: Revision): Promise<Buffer>
  save(artifact: Item, change: ArtifactChange): Promise<Revision>
  record(artifact: Item): Promise<Fields>
}

export interface ArtifactChange {
  readonly path: string
  readonly content: string | Buffer
  readonly summary: string
}

export async function openArtifacts(root: string, projects: Projects): Promise<Artifacts> {
  const collection = await openCollection(root, 'artifacts')
  const revisionFile = (artifact: Item, id: string) => join(root, 'revisions', artifact.id, id)

  async function save(artifact: Item, { path, content, summary }: ArtifactChange) {
    const target = await inside(text(artifact.folder), path)
    if (!target) throw new Error(`An artifact cannot hold the file ${path}`)
    const older = revisionsOf(artifact)
    const revision: Revision = {
      id: randomUUID(),
      number: (older[0]?.number ?? 0) + 1,
      summary,
      createdAt: new Date().toISOString(),
      path,
    }
    await writeWhole(revisionFile(artifact, revision.id), content)
    await writeWhole(target, content)
    await collection.put({ ...artifact, revisions: [revision, ...older] })
    return revision
  }

  async function record(artifact: Item): Promise<Fields> {
    const folder = text(artifact.folder)
    const file = text(artifact.file)
    const path = join(folder, file)
    const changed = await stat(path).catch(() => null)
    const projectId = text(artifact.projectId)
    const draft = `/api/v1/artifacts/drafts/${projectId || 'local'}/${artifact.id}/`
    const address = `${draft}${encodeURIComponent(file)}`
    const revision = revisionsOf(artifact)[0]
    return {
      id: artifact.id,
      stableId: artifact.id,
      slug: artifact.slug,
      title: artifact.title,
      type: artifact.type,
      kind: artifact.type,
      ...(artifact.display ? { display: artifact.display } : {}),
      ext: extname(file).toLowerCase(),
      path,
      file_path: path,
      canonicalPath: path,
      folder,
      primary: file,
      displayPath: join(text(artifact.projectName), 'artifacts', text(artifact.slug), file),
      projectId,
      projectName: artifact.projectName,
      serveUrl: address,
      draftUrl: address,
      publishedUrl: '',
      revisionId: revision?.id ?? null,
      originConversationId: artifact.originConversationId,
      createdAt: artifact.createdAt,
      mtime: Math.round(changed?.mtimeMs ?? 0),
      updated: changed?.mtime.toISOString() ?? artifact.createdAt,
      capabilities: { role: 'owner', canEdit: true, canDelete: true },
    }
  }

  return {
    async list(projectId) {
      const items = collection
        .all()
        .filter((item) => projectId === undefined || item.projectId === projectId)
      const records = await Promise.all(items.map(record))
      // What was deleted outside the app is gone; its record must not pretend otherwise.
      return records
        .filter(({ mtime }) => Number(mtime) > 0)
        .sort((a, b) => Number(b.mtime) - Number(a.mtime))
    },
    find: (key) =>
      collection.get(key.replaceAll('-', '').toLowerCase()) ??
      collection.all().find(({ slug }) => slug === key),
    findByPath: (path) =>
      collection
        .all()
        .find((item) => path === item.folder || path === join(text(item.folder), text(item.file))),
    async create(conversation, file) {
      const project = projects.find(conversation.projectId ?? conversation.project)
      const home = project?.path ?? join(root, 'loose')
      const slug = freeSlug(slugOf(file.title) || 'artifact', collection.all())
      const artifact = await collection.put({
        id: randomBytes(16).toString('hex'),
        slug,
        title: file.title,
        type: file.type ?? 'document',
        display: file.display ?? null,
        folder: join(home, 'artifacts', slug),
        file: basename(file.file),
        projectId: project?.id ?? '',
        projectName: project?.name ?? '',
        originConversationId: conversation.id,
        createdAt: new Date().toISOString(),
        revisions: [],
      })
      const change = { path: text(artifact.file), content: file.content, summary: 'Created' }
      await save(artifact, change)
      return record(collection.get(artifact.id) ?? artifact)
    },
    async remove(id) {
      const artifact = collection.get(id)
      if (!artifact) return false
      await rm(text(artifact.folder), { recursive: true, force: true })
      await rm(join(root, 'revisions', id), { recursive: true, force: true })
      return (await collection.remove((item) => item.id === id)) > 0
    },
    fileOf: (artifact, path) => inside(text(artifact.folder), path),
    revisions: revisionsOf,
    readRevision: (artifact, revision) => readFile(revisionFile(artifact, revision.id)),
    save,
    record,
  }
}

const revisionsOf = (artifact: Item) => list(artifact.revisions) as readonly Revision[]

function freeSlug(slug: string, others: readonly Item[]) {
  const taken = new Set(others.map((item) => item.slug))
  let n = 1
  const numbered = () => (n === 1 ? slug : `${slug}-${n}`)
  while (taken.has(numbered())) n += 1
  return numbered()
}
