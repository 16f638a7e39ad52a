import { readFile, stat } from 'node:fs/promises'
import { basename, dirname, relative } from 'node:path'
import { text } from '../../http/calls'
import { serveArtifactFile } from '../http/page'
import { json, notFound, refuse } from '../../http/replies'
import { route } from '../../http/router'
import { typeOfFile } from '../../http/send-file'
import { openOnDesktop, showOnDesktop } from '../desktop'
import type { Stores } from '../store/stores'
import { inside } from '../store/files'
import type { Previews } from '../store/previews'

const PREVIEW_CHARACTERS = 200_000

export const artifactRoutes = (stores: Stores, previews: Previews) => {
  const { artifacts, projects } = stores

  /** A path from outside counts only where it lies in an artifact's or a project's folder. */
  const known = async (path: string) => {
    const homes = [text(artifacts.findByPath(path)?.folder), ...projects.list().map((p) => p.path)]
    for (const home of homes) {
      const file = home === '' ? null : await inside(home, relative(home, path))
      if (file) return file
    }
    return null
  }
  const hand = (act: (path: string) => Promise<boolean>) =>
    route(
      act === openOnDesktop ? 'POST /artifacts/open' : 'POST /artifacts/reveal',
      async (call) => {
        const path = await known(text((await call.json()).path))
        if (!path) return notFound('This file')
        return (await act(path))
          ? json({ status: 'ok' })
          : refuse(501, 'This machine offers no program to show files with.')
      },
    )

  return [
    route('GET /artifacts', async ({ query }) => {
      const path = query.get('project_path')
      const project = query.get('project_id') ?? projects.list().find((p) => p.path === path)?.id
      return json(await artifacts.list(project ?? (path === null ? undefined : '')))
    }),
    route('GET /artifacts/status', ({ query }) =>
      artifacts.findByPath(query.get('path') ?? '')
        ? json({ publishedUrl: '', modified: false, accessMode: null })
        : notFound('This artifact'),
    ),
    route('GET /artifacts/preview', async ({ query }) => {
      const path = await known(query.get('path') ?? '')
      if (!path || !(await isFile(path))) return notFound('This file')
      const content = await readFile(path, 'utf8')
      return json({
        content: content.slice(0, PREVIEW_CHARACTERS),
        truncated: content.length > PREVIEW_CHARACTERS,
        mime: typeOfFile(path),
        ...(path.endsWith('.csv') ? { total_rows: content.trimEnd().split('\n').length } : {}),
      })
    }),
    route('POST /artifacts/preview-mount', async (call) => {
      const asked = text((await call.json()).path)
      const artifact = artifacts.findByPath(asked)
      const file = artifact
        ? await artifacts.fileOf(artifact, text(artifact.file))
        : await known(asked)
      if (!file || !(await isFile(file))) return notFound('This artifact')
      const token = previews.mount(dirname(file))
      const entry = basename(file)
      const serveUrl = `/preview/${token}/${encodeURIComponent(entry)}`
      return json({ kind: 'static', token, entry, serveUrl, artifactDir: dirname(file) })
    }),
    route('GET /artifacts/drafts/{project}/{id}/{path*}', async ({ params }) => {
      const artifact = artifacts.find(params.id ?? '')
      const file = artifact && (await artifacts.fileOf(artifact, params.path ?? ''))
      return file && (await isFile(file)) ? serveArtifactFile(file) : notFound('This file')
    }),
    hand(openOnDesktop),
    hand(showOnDesktop),
    route('POST /artifacts/checks/{id}', () => json({ status: 'ok' })),
    route('DELETE /artifacts', async ({ query }) => {
      const artifact = artifacts.findByPath(query.get('path') ?? '')
      if (!artifact) return notFound('This artifact')
      await artifacts.remove(artifact.id)
      return json({ status: 'deleted' })
    }),
    route('DELETE /artifacts/{id}', async ({ params: { id = '' } }) => {
      const artifact = artifacts.find(id)
      if (!artifact) return notFound('This artifact')
      await artifacts.remove(artifact.id)
      return json({ status: 'deleted' })
    }),
    route('POST /projects/preview-mount-file', async (call) => {
      const { name, path } = await call.json()
      const project = projects.find(text(name))
      const file = project && (await inside(project.path, text(path)))
      if (!file || !(await isFile(file))) return notFound('This file')
      const token = previews.mount(dirname(file))
      return json({ relUrl: `/previews/${token}/${encodeURIComponent(basename(file))}` })
    }),
  ]
}

const isFile = (path: string) =>
  stat(path).then(
    (info) => info.isFile(),
    () => false,
  )

/** Served without the server's key, since a sandboxed frame cannot send one. */
export const previewRoutes = (previews: Previews) => {
  const serve = (pattern: '/preview' | '/previews') =>
    route(`GET ${pattern}/{token}/{path*}`, async ({ params: { token = '', path = '' } }) => {
      const file = await previews.resolve(token, path)
      return file && (await isFile(file)) ? serveArtifactFile(file) : notFound('This file')
    })
  return { root: [serve('/preview')], api: [serve('/previews')] }
}
