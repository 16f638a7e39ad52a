import { readFileSync } from 'node:fs'

/** A file's text, or none where it can't be read. */
export function readIfPresent(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}
