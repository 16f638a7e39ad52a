/** Reads what tools and pieces of code gave back. It may be cut short in the middle of its JSON. */
import { asRecord, isRecord, type JsonRecord, parseJson, textOf } from '../../../../../shared/json'
import { lastPart } from '../../../../lib/last-part'
import type { CellStatus, GeneratedImage, TurnStreamEvent } from '../types'

export const parseJsonText = (text: unknown): unknown =>
  typeof text === 'string' ? (parseJson(text) ?? null) : null

/** The first text with this name in JSON that may be incomplete. */
export function extractJsonString(text: unknown, key: string): string | null {
  const pair = new RegExp(`"${key}"\\s*:\\s*"([^"\\\\]*(?:\\\\.[^"\\\\]*)*)"`, 's')
  const raw = pair.exec(textOf(text))?.[1]
  if (raw === undefined) return null
  const decoded = parseJson(`"${raw}"`)
  return typeof decoded === 'string' ? decoded : raw
}

/** A field of a result that was parsed before, else what can be read of it in its text. */
export function readResultField(text: unknown, parsed: unknown, key: string): unknown {
  const value = isRecord(parsed) ? parsed[key] : null
  return value ?? extractJsonString(text, key)
}

const TIMEOUT = /timed out|of inactivity|cell killed/i

export function cellStatusOf(status: unknown, parsed: unknown): CellStatus {
  if (status === 'ok' || status === 'timeout' || status === 'error') return status
  const error = isRecord(parsed) ? textOf(parsed.error) : ''
  if (error === '') return 'ok'
  return TIMEOUT.test(error) ? 'timeout' : 'error'
}

const sizeOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isInteger(value) && value > 0 ? value : null

const nameOfPath = (path: string): string => lastPart(path) || path

const isImageType = (mime: unknown): boolean => /^image\//i.test(textOf(mime))

/** The image that a tool made, or null when its result tells of none. */
export function parseImageResult(content: unknown): GeneratedImage | null {
  const result = isRecord(content) ? content : parseJsonText(content)
  return isRecord(result) && !result.error ? readImage(result, result) : null
}

function readImage(entry: JsonRecord, result: JsonRecord): GeneratedImage | null {
  const path = textOf(entry.path).trim()
  const mimeType = textOf(entry.mime_type) || textOf(result.mime_type)
  if (path === '' || (mimeType !== '' && !isImageType(mimeType))) return null
  return {
    path,
    name: nameOfPath(path),
    width: sizeOf(entry.width) ?? sizeOf(result.width),
    height: sizeOf(entry.height) ?? sizeOf(result.height),
    mimeType,
    model: textOf(result.model),
    prompt: textOf(result.prompt),
  }
}

/** All images that one call of a tool made. */
export function generatedImages(event: TurnStreamEvent): readonly GeneratedImage[] {
  if (event.ok === false) return []
  if (!Array.isArray(event.generated_images)) return [parseImageResult(event.content) ?? []].flat()
  const parsed = isRecord(event.content) ? event.content : parseJsonText(event.content)
  const result = asRecord(parsed)
  return event.generated_images.flatMap((entry) => {
    const image = isRecord(entry) ? readImage(entry, result) : null
    return image && isImageType(image.mimeType) ? [image] : []
  })
}

/** The path of a made file within its project, or null when it lies outside. */
export function resolveArtifactPath(path: unknown, root: unknown): string | null {
  let inside = textOf(path).trim().replaceAll('\\', '/')
  if (/^(?:\/|[A-Za-z]:\/)/.test(inside)) {
    const folder = textOf(root).trim().replaceAll('\\', '/').replace(/\/+$/, '')
    if (folder === '' || !inside.startsWith(`${folder}/`)) return null
    inside = inside.slice(folder.length + 1)
  }
  const segments = inside.split('/').filter((segment) => segment !== '' && segment !== '.')
  return segments.length === 0 || segments.includes('..') ? null : segments.join('/')
}
