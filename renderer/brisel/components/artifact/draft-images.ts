import { useMemo } from 'react'
import { host } from '../../../platform/host'
import { fetchAuthBlob } from '../../state/auth-files'

/** Answers nothing for an address that it does not serve. */
export type DraftImageLoader = (src: string) => Promise<Blob> | undefined

/** How the server names what lies beside a document: up to its id, then the file. */
const DRAFT = /^\/api\/v1\/artifacts\/drafts\/[^/]+\/[^/]+\//

function isSafeSegment(segment: string): boolean {
  try {
    const name = decodeURIComponent(segment)
    return name !== '' && name !== '.' && name !== '..' && !/[\\/]/.test(name)
  } catch {
    return false
  }
}

/** Where a picture of a draft lies. None for whatever is no file of the very draft. */
export function resolveDraftImage(src: string, draftUrl: string, origin: string): string | null {
  const base = URL.canParse(draftUrl, origin) ? new URL(draftUrl, origin) : null
  const folder = base && DRAFT.exec(base.pathname)?.[0]
  if (src.trim() === '' || !folder || !URL.canParse(src, base)) return null
  const address = new URL(src, base)
  const isOfDraft =
    base.origin === new URL(origin).origin &&
    address.origin === base.origin &&
    address.pathname !== base.pathname &&
    address.pathname.startsWith(folder) &&
    address.pathname.slice(folder.length).split('/').every(isSafeSegment)
  if (!isOfDraft) return null
  address.hash = ''
  return address.href
}

async function fetchImage(address: string): Promise<Blob> {
  const file = await fetchAuthBlob(address)
  if (!file.type.startsWith('image/')) throw new Error('Not an image')
  return file
}

/** Fetches the pictures that lie beside a document, each once. */
function createDraftImageLoader(draftUrl: string, version: string): DraftImageLoader {
  const fetched = new Map<string, Promise<Blob>>()
  return (src) => {
    const origin = new URL(host.getApiOrigin(), location.href).origin
    const address = draftUrl ? resolveDraftImage(src, draftUrl, origin) : null
    if (!address) return undefined
    const known = fetched.get(address) ?? fetchImage(versioned(address, version))
    fetched.set(address, known)
    // Another look may find what was not there yet.
    known.catch(() => fetched.delete(address))
    return known
  }
}

function versioned(address: string, version: string): string {
  const url = new URL(address)
  if (version) url.searchParams.set('v', version)
  return url.href
}

/** @param version with another one, pictures are fetched anew */
export const useDraftImageLoader = (draftUrl = '', version = ''): DraftImageLoader =>
  useMemo(() => createDraftImageLoader(draftUrl, version), [draftUrl, version])
