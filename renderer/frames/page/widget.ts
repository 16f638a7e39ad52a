import { isRecord } from '../../../shared/json'
import { pathOf, elementAt } from './elements'
import type { Tell } from './tell'

const SNAPSHOT_AFTER_MS = 300
const LONGEST_TEXT = 2000

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** What the person has set in the page. Secrets stay there. */
const fields = (): readonly Field[] => [
  ...document.querySelectorAll<Field>(
    'input:not([type=password], [type=file], [type=hidden]), textarea, select',
  ),
]
const isTicked = (field: Field): field is HTMLInputElement =>
  field instanceof HTMLInputElement && /^(?:checkbox|radio)$/.test(field.type)

const snapshot = () => ({
  controls: fields().map((field) => ({
    path: pathOf(field),
    name: field.name || field.id,
    value: isTicked(field) ? field.checked : field.value,
  })),
  text: document.body.innerText.slice(0, LONGEST_TEXT),
})

function takeSnapshot(value: unknown): void {
  const controls: unknown = isRecord(value) ? value['controls'] : null
  if (!Array.isArray(controls)) return
  for (const control of controls as readonly unknown[]) {
    if (!isRecord(control) || typeof control['path'] !== 'string') continue
    const field = elementAt(control['path']) as Field | null
    if (!field || !fields().includes(field)) continue
    const { value: wanted } = control
    if (isTicked(field) ? field.checked === wanted : field.value === wanted) continue
    if (isTicked(field)) field.checked = wanted === true
    else field.value = String(wanted)
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
  }
}

/** What a page can say by itself: `brisel.state = {…}`, `brisel.submit('Done')`. */
interface PageState {
  state: unknown
  /** Called when the state comes from elsewhere: from the last visit, or from the agent. */
  onstate: ((state: unknown) => void) | null
  submit(message?: string): void
}

/** Gives a page that is compared, or written in, its state to read. Nothing that it sets there is kept. */
export function showState(): void {
  const app = parent
  const take = keepState(
    () => {},
    () => true,
  )
  addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
    if (source !== app || !isRecord(data) || data['source'] !== 'vekko-preview-parent') return
    if (data['type'] === 'state') take('state', data)
  })
}

/**
 * Keeps what a small app in an answer shows in step with the task that it stands in.
 * @param isPaused while it answers true, what changes is not the person's doing: to keep that would undo theirs
 */
export function keepState(
  tell: Tell,
  isPaused: () => boolean,
): (type: unknown, message: Record<string, unknown>) => void {
  let state: unknown = null
  let isHanded = false
  const page: PageState = {
    get state() {
      return state
    },
    set state(value) {
      state = value
      if (!isPaused()) tell('state', { state, handed: isHanded })
    },
    onstate: null,
    submit: (message = '') => tell('submit', { state, message }),
  }
  Object.defineProperty(window, 'brisel', { value: page })

  let timer = 0
  const changed = ({ isTrusted }: Event) => {
    // A click that is repeated changes its field as a person would.
    if (!isTrusted || isPaused()) return
    clearTimeout(timer)
    timer = window.setTimeout(() => tell('snapshot', { snapshot: snapshot() }), SNAPSHOT_AFTER_MS)
  }
  for (const type of ['input', 'change', 'click']) addEventListener(type, changed, true)
  return (type, message) => {
    if (type === 'snapshot') takeSnapshot(message['snapshot'])
    if (type !== 'state') return
    isHanded = true
    state = message['state']
    page.onstate?.(state)
  }
}
