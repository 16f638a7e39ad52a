import { parseLoosely } from './begun-object'
import { isRecord, type JsonRecord } from '../../shared/json'

const BEGINNING = /^(?:print\()?(?:\w+\.)?(\w+)\((?=\s*(?:\)|[a-z_]\w*\s*=[^=]))/i
const BEGUN = /^(?:\[|print\()?(?:default_api\.)?(\w*)(\((?:$|\)|[a-z_]\w*(?:$|\s*=)))?/i

/** Whether a text may begin with a call of one of these. */
export function beginsInPython(start: string, names: readonly string[]): boolean {
  const [begun = '', name = '', args] = BEGUN.exec(start) ?? []
  if (args !== undefined) return names.includes(name)
  return begun === start && names.some((one) => one.startsWith(name))
}

/** Texts as a whole, so that no bracket within them counts. */
const PART =
  /("""|''')([^]*?)(?:\1|$)|"([^"\\]*(?:\\[^][^"\\]*)*)(?:"|\\?$)|'([^'\\]*(?:\\[^][^'\\]*)*)(?:'|\\?$)|\b(True|False|None)\b|\b([a-z_]\w*)\s*=|[()[\]{}]/gi
const NAMES: Readonly<Record<string, string>> = { True: 'true', False: 'false', None: 'null' }

/** A call as some models write it: `make(name="a", size=2)`. One without an end takes all of the text. */
export interface PythonCall {
  readonly text: string
  readonly name: string
  /** Null where it broke off. */
  readonly args: JsonRecord | null
}

export function readPythonCall(written: string): PythonCall | null {
  const [begun, name = ''] = BEGINNING.exec(written) ?? []
  if (begun === undefined) return null
  let json = ''
  let depth = 0
  let from = begun.length
  for (const part of written.slice(begun.length).matchAll(PART)) {
    const [sign, , long, double, single, value, field] = part
    const at = begun.length + part.index
    if (sign === ')' && depth === 0) {
      const args = parseLoosely(`{${json}${written.slice(from, at)}}`)
      const end = at + 1 + (begun.startsWith('print(') && written[at + 1] === ')' ? 1 : 0)
      return isRecord(args) ? { text: written.slice(0, end), name, args } : null
    }
    if (/^[([{]$/.test(sign)) depth += 1
    else if (/^[)\]}]$/.test(sign)) depth -= 1
    const text = long ?? double ?? single
    const meant =
      text === undefined ? (NAMES[value ?? ''] ?? (field && `"${field}":`) ?? sign) : quoted(text)
    json += written.slice(from, at) + meant
    from = at + sign.length
  }
  return { text: written, name, args: null }
}

const quoted = (text: string) =>
  `"${text.replaceAll(/\\[^]|"/g, (sign) => (sign === '"' ? String.raw`\"` : sign))}"`
