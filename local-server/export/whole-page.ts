import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { unescape as decoded } from 'node:querystring'
import { defaultTreeAdapter as tree, html as names, parse, serialize } from 'parse5'
import type { DefaultTreeAdapterMap } from 'parse5'
import { inside, orIfMissing } from '../../node/files'
import { typeOfFile } from '../../node/http/send-file'

type Node = DefaultTreeAdapterMap['node']
type Element = DefaultTreeAdapterMap['element']

/** A page may be thousands of elements deep. */
export function elementsOf(node: Node): readonly Element[] {
  const found: Element[] = []
  const waiting = [node]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (tree.isElementNode(next)) found.push(next)
    if ('childNodes' in next) for (const child of next.childNodes.toReversed()) waiting.push(child)
  }
  return found
}

export const attribute = (element: Element, name: string) =>
  element.attrs.find((one) => one.name === name)

const isRelative = (address: string) => !/^(?:[a-z][a-z\d+.-]*:|\/|#|\?|$)/i.test(address.trim())

/** A page with all that lies beside it, in one file. */
export async function wholePage(file: string): Promise<{ html: string; omitted: number }> {
  const page = parse(await readFile(file, 'utf8'))
  let omitted = 0
  const read = async (path: string) => {
    const found = await inside(dirname(file), decoded(path)).catch(() => null)
    const bytes = found && (await orIfMissing(readFile(found), null))
    if (!bytes) omitted += 1
    return bytes
  }
  for (const element of elementsOf(page)) {
    const source = attribute(element, element.tagName === 'link' ? 'href' : 'src')
    if (!source || !isRelative(source.value)) continue
    const [path = ''] = source.value.split(/[?#]/)
    const bytes = await read(path)
    if (!bytes) continue
    // One that waits for the page's end does so only as long as it has an address.
    if (element.tagName === 'script' && !attribute(element, 'defer')) {
      element.attrs = element.attrs.filter((one) => one !== source)
      tree.insertText(element, bytes.toString().replaceAll('</script', '<\\/script'))
    } else if (element.tagName === 'link') {
      if (attribute(element, 'rel')?.value !== 'stylesheet') continue
      const style = tree.createElement('style', names.NS.HTML, [])
      tree.insertText(style, bytes.toString().replaceAll('</style', '<\\/style'))
      if (element.parentNode) tree.insertBefore(element.parentNode, style, element)
      tree.detachNode(element)
    } else {
      source.value = `data:${typeOfFile(path)};base64,${bytes.toString('base64')}`
    }
  }
  return { html: serialize(page), omitted }
}
