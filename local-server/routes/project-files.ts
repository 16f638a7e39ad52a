import { rm, stat } from 'node:fs/promises'
import { relative, sep } from 'node:path'
import type { Call } from '../../node/http/calls'
import { inside, isFile, writeBeside, writeWhole } from '../../node/files'
import { json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { readUploads } from '../../node/http/uploads'
import { localeIn } from '../agent/texts/texts'
import { serveFile } from '../http/page'
import { withinReach } from '../http/within-reach'
import { asWrittenBefore, readWords } from '../reading/peoples-files'
import type { Stores } from '../stores'
import { listFolder } from '../store/folder-listing'
import { INSTRUCTIONS } from '../store/projects'
import { OWN } from './capabilities'

const MOST_TEXT_BYTES = 2 * 1024 * 1024

export const projectFileRoutes = ({ projects, artifacts }: Stores) => {
  /** Runs a handler with the file that the address means, if it lies in the project. */
  const onFile =
    (handler: (file: string, path: string, call: Call) => Promise<Reply>) => async (call: Call) => {
      const { id = '', path = '' } = call.params
      const project = projects.find(id)
      if (!project) return notFound('This project')
      const file = await inside(project.path, path)
      return file ? handler(file, path, call) : notFound('This file')
    }

  return [
    route('GET /projects/{id}/files', async ({ params: { id = '' } }) => {
      const project = projects.find(id)
      if (!project) return notFound('This project')
      return withinReach(project.path, async () => {
        // What the agent made has lists of its own, and ways to delete it that tell what goes along.
        const made = new Set((await artifacts.list(project.id)).map(({ folder }) => folder))
        const { files, truncated } = await listFolder(project.path, (path) => made.has(path))
        const written = files.some(({ path }) => path === INSTRUCTIONS)
        const invented = { ...emptyInstructions, synthetic: true }
        const listed = written ? files : [invented, ...files]
        return json({ files: listed.map((file) => ({ ...file, capabilities: OWN })), truncated })
      })
    }),
    route('POST /projects/{id}/files/upload', async (call) => {
      const project = projects.find(call.params.id ?? '')
      if (!project) return notFound('This project')
      const results = []
      const added: string[] = []
      for (const { name, bytes } of await readUploads(call)) {
        const file = await inside(project.path, name)
        const written = file && (await writeBeside(file, bytes).catch(() => null))
        if (written) added.push(written)
        const path = written ? relative(project.path, written).replaceAll(sep, '/') : name
        results.push({ path, name, ok: written !== null, size: bytes.length })
      }
      await projects.noteAdded(project, added)
      return json({ results })
    }),
    route(
      'GET /projects/{id}/files/{path*}',
      onFile(async (file, path, call) => {
        const info = await stat(file).catch(() => null)
        if (!info?.isFile()) {
          return path === INSTRUCTIONS ? json({ path, content: '' }) : notFound('This file')
        }
        if (info.size > MOST_TEXT_BYTES) return refuse(413, 'This file is too large to show.')
        const content = await readWords(file, localeIn(call))
        if (content === null) return refuse(415, 'This file is not valid UTF-8 text.')
        const modified = Math.round(info.mtimeMs / 1000)
        return json({ path, content, size: info.size, modified })
      }),
    ),
    route(
      'PUT /projects/{id}/files/{path*}',
      onFile(async (file, path, call) => {
        const { content } = await call.json()
        if (typeof content !== 'string') return refuse(400, 'The content is missing.')
        await writeWhole(file, await asWrittenBefore(file, content))
        return json({ path, content })
      }),
    ),
    route(
      'DELETE /projects/{id}/files/{path*}',
      onFile(async (file, path) => {
        if (!(await stat(file).catch(() => null))) return notFound('This file')
        await rm(file, { recursive: true })
        return json({ status: 'deleted', path })
      }),
    ),
    route(
      'GET /projects/{id}/files-raw/{path*}',
      onFile(async (file) => ((await isFile(file)) ? serveFile(file) : notFound('This file'))),
    ),
  ]
}

const emptyInstructions = {
  path: INSTRUCTIONS,
  name: 'vekko.md',
  is_dir: false,
  size: 0,
  modified: 0,
}
