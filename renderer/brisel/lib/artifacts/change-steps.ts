/** The keys that lead from one change to the next, and how a change reads in one line. */

const isField = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable ||
    target.matches(
      'textarea, select, input:not([type=radio], [type=checkbox], [type=button], [type=submit])',
    ))

type Key = Pick<KeyboardEvent, 'key' | 'altKey' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'target'>

/** 1 for the next change, -1 for the one before, 0 for any other key. */
export function changeStepFromKey(event: Key): -1 | 0 | 1 {
  const { key, target, altKey, metaKey, ctrlKey, shiftKey } = event
  if (!altKey || metaKey || ctrlKey || shiftKey || isField(target)) return 0
  return key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
}

const LONGEST_EXCERPT = 180

/** Empty where there is nothing to read. */
export function shortenChangeText(text: string): string {
  const trimmed = text.trim()
  return trimmed.length > LONGEST_EXCERPT
    ? `${trimmed.slice(0, LONGEST_EXCERPT - 1).trimEnd()}…`
    : trimmed
}
