import type { List, ListItem, Parents, RootContent } from 'mdast'
import type {} from 'remark-parse'
import type { Processor } from 'unified'

const columnOf = ({ position }: ListItem): number => position?.start.column ?? 1

/**
 * Reads lists as they are meant. Markdown counts on from the first number, also where "12. March" follows "5. March",
 * takes the date in "- 5. March" for a list, and wants three blanks before an inner one where most write two.
 */
export function remarkLists(this: Processor): void {
  const numbers = new WeakMap<object, number>()
  const numberOf = (item: ListItem): number => numbers.get(item) ?? 1
  const begun = (list: List, item: ListItem): List => ({
    ...list,
    start: list.ordered ? numberOf(item) : null,
    children: [item],
  })

  /** Adds an item to what stands before it. */
  function add(before: RootContent[], list: List, item: ListItem): void {
    const open = before.at(-1)
    const last = open?.type === 'list' ? open.children.at(-1) : undefined
    if (open?.type !== 'list' || !last) before.push(begun(list, item))
    else if (columnOf(item) > columnOf(last) + 1) add(last.children, list, item)
    else {
      const step = numberOf(item) - numberOf(last)
      // Some number all items alike.
      const goesOn = !list.ordered || step === 1 || (step === 0 && list.children[0] !== item)
      if (open.ordered === list.ordered && goesOn) open.children.push(item)
      else before.push(begun(list, item))
    }
  }

  function settle(node: Parents): void {
    const settled: RootContent[] = []
    for (const child of node.children) {
      if ('children' in child) settle(child)
      if (child.type === 'list') for (const item of child.children) add(settled, child, item)
      else settled.push(child)
    }
    const [first, ...rest] = settled
    const [date, next] = node.type === 'listItem' && first?.type === 'list' ? first.children : []
    const [words, ...below] = date?.children ?? []
    if (first?.type === 'list' && first.ordered && date && !next && words?.type === 'paragraph') {
      words.children.unshift({ type: 'text', value: `${numberOf(date)}. ` })
      settled.splice(0, settled.length, words, ...below, ...rest)
    }
    node.children = settled
  }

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
