import { attribute, childOf, childrenOf, isOn, numberOf, within } from '../xml'

const textBeside = (element: Element, text: string): Element => {
  const made = element.ownerDocument.createElementNS(element.namespaceURI, 'w:t')
  made.textContent = text
  return made
}

/** What somebody chose in a form. Programs write no text for that. */
function chosenIn(field: Element): string {
  const data = childOf(field, 'ffData')
  const box = childOf(data, 'checkBox')
  if (box) return isOn(childOf(box, 'checked') ?? childOf(box, 'default')) ? '☒' : '☐'
  const list = childOf(data, 'ddList')
  const chosen = numberOf(childOf(list, 'result') ?? childOf(list, 'default'), 'val') || 0
  return attribute(childrenOf(list, 'listEntry')[chosen], 'val')
}

/**
 * A field is told in pieces: what it is made from, then what came out. Only the latter stays, as plain
 * text.
 */
function resolveIn(paragraph: Element): void {
  const open: ('recipe' | 'result')[] = []
  for (const run of within(paragraph, 'r')) {
    for (const part of childrenOf(run)) {
      const type = attribute(part, 'fldCharType')
      if (type === 'begin') {
        const chosen = open.includes('recipe') ? '' : chosenIn(part)
        open.push('recipe')
        if (chosen) part.before(textBeside(part, chosen))
      } else if (type === 'separate') {
        open.splice(-1, 1, 'result')
      } else if (type === 'end') {
        open.pop()
      }
      const isRecipe = part.localName !== 'rPr' && open.includes('recipe')
      if (type || part.localName === 'instrText' || isRecipe) part.remove()
    }
  }
}

export function resolveFields(paragraphs: readonly Element[]): void {
  for (const paragraph of paragraphs) resolveIn(paragraph)
}
