import { access, copyFile, mkdir } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Call } from '../../http/calls'
import { json, notFound, refuse } from '../../http/replies'
import { route } from '../../http/router'
import { readUploads } from '../../http/uploads'
import type { Stores } from '../store/stores'
import { inside, isSafeName } from '../store/files'

export const attachmentRoutes = ({ attachments, projects }: Stores) => {
  const remove = async (conversation: string, id: string) =>
    (await attachments.remove(conversation, id))
      ? json({ status: 'deleted', id })
      : notFound('This file')

  return [
    route('POST /attachments/{project}/{task}/upload', async (call) => {
      const { task = '' } = call.params
      if (!isSafeName(task)) return refuse(400, 'This is no id of a task.')
      const uploads = await readUploads(call)
      const added = []
      for (const upload of uploads) added.push(await attachments.add(task, upload))
      return json(added)
    }),
    route('GET /attachments/{project}/{task}', async ({ params: { task = '' }, query }) => {
      const wanted = query.getAll('ids').filter((id) => id !== '')
      const all = await attachments.list(task)
      return json(wanted.length > 0 ? all.filter(({ id }) => wanted.includes(id)) : all)
    }),
    route('GET /attachments/{project}/{task}/{id}/raw', async ({ params }) => {
      const { task = '', id = '' } = params
      const found = await attachments.get(task, id)
      if (!found) return notFound('This file')
      return { kind: 'file', path: attachments.fileOf(task, id), name: found.name }
    }),
    route('POST /attachments/{project}/{task}/{id}/move-to-project', async ({ params }: Call) => {
      const { project = '', task = '', id = '' } = params
      const found = await attachments.get(task, id)
      const home = projects.find(project)?.path
      if (!found || !home) return notFound(found ? 'This project' : 'This file')
      const name = await freeName(home, found.name)
      if (!name) return refuse(400, 'This file’s name cannot be used in the project.')
      await copyFile(attachments.fileOf(task, id), join(home, name))
      await attachments.remove(task, id)
      return json({ status: 'moved', path: name })
    }),
    route('DELETE /attachments/{project}/{task}/{id}', ({ params: { task = '', id = '' } }) =>
      remove(task, id),
    ),
    route('DELETE /attachments/{id}', async ({ params: { id = '' } }) =>
      remove((await attachments.ownerOf(id)) ?? '', id),
    ),
  ]
}

/** A name that no file of the project has yet: notes.md, notes 2.md, ... */
async function freeName(folder: string, name: string) {
  const ending = extname(name)
  const stem = name.slice(0, name.length - ending.length)
  await mkdir(folder, { recursive: true })
  for (let n = 1; ; n += 1) {
    const candidate = n === 1 ? name : `${stem} ${n}${ending}`
    const path = await inside(folder, candidate)
    if (!path) return null
    const taken = await access(path).then(
      () => true,
      () => false,
    )
    if (!taken) return candidate
  }
}
