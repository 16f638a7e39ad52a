/*
 * Gives a publication shared as a website a host name of its own and answers the requests that
 * arrive there. addressOf builds the address, and answerOfWebsite finds the publication from the
 * Host header through the same nameOf, so the two have to change together. A null answer leaves
 * the request to the caller.
 */
import type { IncomingMessage } from 'node:http'
import { domainToASCII } from 'node:url'
import { isFile } from '../../../node/files'
import { notFound } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import type { Publication } from './publication'
import type { Publications } from './store'

const DOMAIN = 'sites.localhost'

/**
 * Other letters become the ASCII form that browsers send in Host: käse gives xn--kse-qla. An
 * invalid name gives an empty string, and addressOf then falls back to /pages.
 */
const nameOf = ({ slug }: Publication) => domainToASCII(slug)

/** Where others open it. A public website has a name of its own. */
export function addressOf(publication: Publication, host: string): string {
  const name = publication.access.mode === 'website' && nameOf(publication)
  if (!name) return `http://${host}/pages/${publication.slug}`
  const port = /:\d+$/.exec(host)?.[0] ?? ''
  return `http://${name}.${DOMAIN}${port}/`
}

/** The answer of a website that somebody shares, or null where the request is for none. */
export function answerOfWebsite(
  publications: Publications,
  { headers }: IncomingMessage,
  { pathname }: URL,
): Promise<Reply> | null {
  const [host = ''] = headers.host?.split(':') ?? []
  if (!host.endsWith(`.${DOMAIN}`)) return null
  const publication = publications
    .all()
    .find((one) => one.access.mode === 'website' && `${nameOf(one)}.${DOMAIN}` === host)
  return answer(publications, publication, pathname)
}

async function answer(
  publications: Publications,
  publication: Publication | undefined,
  pathname: string,
): Promise<Reply> {
  if (!publication) return notFound('This website')
  // The root path is empty once its slash is cut off, and so leads to the entry file.
  const file = await publications.file(
    publication,
    decodePath(pathname.slice(1)) || publication.entry,
  )
  return file && (await isFile(file)) ? { kind: 'file', path: file } : notFound('This page')
}

function decodePath(path: string): string {
  try {
    // Throws on a broken escape such as %E0%A; the path is then looked up as it came.
    return decodeURIComponent(path)
  } catch {
    return path
  }
}
