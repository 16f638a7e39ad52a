import type { Server } from 'node:http'
import { APP_ORIGIN } from '../../shared/app-origin'
import { inside, isFile } from '../../node/files'
import { notFound, refuse } from '../../node/http/replies'
import { methodOf, serve } from '../../node/http/serve'

/** What is published lies there as plain files: the page's bundles, and the feeds of the shell's updater. */
export const releaseHost = (folder: string): Server =>
  serve(async (request, { pathname }) => {
    if (methodOf(request) !== 'GET') return refuse(405, 'Releases can only be read.')
    // Package tools ask for a folder.
    const page = pathname.endsWith('/') ? `${pathname}index.html` : pathname
    const path = await inside(folder, decodeURIComponent(page))
    if (path === null || !(await isFile(path))) return notFound('This release')
    // The page asks by itself whether there is a newer shell.
    return { kind: 'file', path, headers: { 'Access-Control-Allow-Origin': APP_ORIGIN } }
  })
