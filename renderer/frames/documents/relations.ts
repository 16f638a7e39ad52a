import type { Parts } from './archive'
import { attribute, childrenOf, parseXml } from './xml'

export interface Relation {
  readonly id: string
  /** The last word of its type's address, such as "worksheet" or "image". */
  readonly type: string
  /** Path of the part, or an address outside the document. */
  readonly target: string
  readonly isOutside: boolean
}

function resolvePath(from: string, target: string): string {
  if (target.startsWith('/')) return target.slice(1)
  const steps = from.split('/').slice(0, -1)
  for (const step of target.split('/')) {
    if (step === '..') steps.pop()
    else if (step !== '.') steps.push(step)
  }
  return steps.join('/')
}

/** What a part of the document refers to. */
export function relationsOf(parts: Parts, path: string): readonly Relation[] {
  const slash = path.lastIndexOf('/') + 1
  const bytes = parts.get(`${path.slice(0, slash)}_rels/${path.slice(slash)}.rels`)
  return childrenOf(bytes && parseXml(bytes), 'Relationship').map((element) => {
    const isOutside = attribute(element, 'TargetMode') === 'External'
    const target = attribute(element, 'Target')
    return {
      id: attribute(element, 'Id'),
      type: attribute(element, 'Type').split('/').at(-1) ?? '',
      target: isOutside ? target : resolvePath(path, target),
      isOutside,
    }
  })
}

/** The document's own main part, and its path. */
export function mainPart(parts: Parts, usual: string): string {
  return relationsOf(parts, '').find(({ type }) => type === 'officeDocument')?.target ?? usual
}
