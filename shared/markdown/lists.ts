import type { List, ListItem, Parents, RootContent } from 'mdast'
import type {} from 'remark-parse'
import type { Processor } from 'unified'

const columnOf = ({ position }: ListItem): number => position?.start.column ?? 1

const numbers = new WeakMap<object, number>()
const numberOf = (item: ListItem): number => numbers.get(item) ?? 1

/** Adds an item of a list to what stands before it. */
function add(before: RootContent[], list: List, item: ListItem): void {
  const open = before.at(-1)
  const last = open?.type === 'list' ? open.children.at(-1) : undefined
  if (last && columnOf(item) > columnOf(last) + 1) {
    add(last.children, list, item)
    return
  }
  const step = last ? numberOf(item) - numberOf(last) : 0
  // Some number all items alike.
  const goesOn = !list.ordered || step === 0 || step === 1
  if (open?.type === 'list' && open.ordered === list.ordered && goesOn) open.children.push(item)
  else before.push({ ...list, start: list.ordered ? numberOf(item) : null, children: [item] })
}

/** Lists side by side, as they are meant: one that counts on is one, and one that doesn't is several. */
export function settledLists(nodes: readonly RootContent[]): RootContent[] {
  const settled: RootContent[] = []
  for (const node of nodes) {
    if (node.type === 'list') for (const item of node.children) add(settled, node, item)
    else settled.push(node)
  }
  return settled
}

function settle(node: Parents): void {
  for (const child of node.children) if ('children' in child) settle(child)
  const settled = settledLists(node.children)
  const [first, ...rest] = settled
  const [date, next] = node.type === 'listItem' && first?.type === 'list' ? first.children : []
  const [words, ...below] = date?.children ?? []
  if (first?.type === 'list' && first.ordered && date && !next && words?.type === 'paragraph') {
    words.children.unshift({ type: 'text', value: `${numberOf(date)}. ` })
    settled.splice(0, settled.length, words, ...below, ...rest)
  }
  node.children = settled
}

/**
 * Reads lists as they are meant. Markdown counts on from the first number, also where "12. March" follows "5. March",
 * takes the date in "- 5. March" for a list, and wants three blanks before an inner one where most write two.
 */
export function remarkLists(this: Processor): void {
  const data = this.data()
  data.fromMarkdownExtensions = [
    ...(data.fromMarkdownExtensions ?? []),
    {
      enter: {
        listItemValue(token) {
          const item = this.stack.at(-1)
          if (item) numbers.set(item, Number.parseInt(this.sliceSerialize(token), 10))
        },
      },
      transforms: [settle],
    },
  ]
}
