/** Puts a text on the clipboard: the one way to do so. Answers whether it got there. */
export async function copyTextToClipboard(
  value: string | number | null | undefined,
): Promise<boolean> {
  const text = `${value ?? ''}`
  if (text === '') return false
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    // No permission, or none to ask in this page.
  }
  try {
    return copyThroughField(text)
  } catch {
    return false
  }
}

const FIELD_STYLE = 'position:fixed;top:0;left:0;opacity:0;pointer-events:none'

/** Leaves focus and selection as they were. */
function copyThroughField(text: string): boolean {
  const focused = document.activeElement instanceof HTMLElement ? document.activeElement : null
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null

  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.style.cssText = FIELD_STYLE
  // A dialog keeps the focus among its own elements: the field stands within it.
  if (focused && focused !== document.body && focused.parentNode) focused.after(field)
  else document.body.append(field)
  try {
    field.focus({ preventScroll: true })
    field.select()
    return document.execCommand('copy')
  } finally {
    field.remove()
    focused?.focus({ preventScroll: true })
    // A text field keeps its own selection; the page's would move its caret.
    const isField = focused?.matches('input, textarea')
    if (range && !isField) {
      selection?.removeAllRanges()
      selection?.addRange(range)
    }
  }
}

const LAYOUT_ONLY: ReadonlySet<string> = new Set(['DIV', 'SPAN'])

/** What a range holds, within the lists, tables and emphasis around it, without the app's styles. */
export function rangeWithAncestors(range: Range, container: Element): DocumentFragment {
  const result = document.createDocumentFragment()
  result.append(range.cloneContents())
  const { commonAncestorContainer: common } = range
  let node = common instanceof Element ? common : common.parentElement
  for (; node && node !== container && container.contains(node); node = node.parentElement) {
    if (LAYOUT_ONLY.has(node.tagName)) continue
    const copy = node.cloneNode(false) as Element
    for (const name of ['class', 'style', 'id']) copy.removeAttribute(name)
    copy.append(result)
    result.append(copy)
  }
  return result
}

/** A triple click selects a line break too: this copies the words without it, and their looks. */
export function trimmedRichCopy(event: {
  readonly currentTarget: Element
  readonly clipboardData: DataTransfer | null
  readonly preventDefault: () => void
}): void {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || !event.clipboardData) return
  const text = selection.toString()
  const trimmed = text.trimEnd()
  if (trimmed === '' || trimmed === text) return

  const holder = document.createElement('div')
  for (let index = 0; index < selection.rangeCount; index += 1) {
    holder.append(rangeWithAncestors(selection.getRangeAt(index), event.currentTarget))
  }
  event.preventDefault()
  event.clipboardData.setData('text/plain', trimmed)
  event.clipboardData.setData('text/html', holder.innerHTML)
}
