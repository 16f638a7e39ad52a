/** How people come to a task, and what they start it with. */
import type { JsonRecord } from '../../../../shared/json'
import { send } from './capture'

type Text = string | null | undefined

interface EntryAttribution {
  readonly entrySource: string
  readonly exampleId: string | null
  readonly placement: string | null
}

/**
 * Half an hour: 30 * 60,000 = 1,800,000 ms.
 */
const ENTRY_LIFE_MS = 30 * 60_000
const VIA_LIFE_MS = 60_000

interface Noted<Value> {
  readonly value: Value
  readonly at: number
}
/**
 * Both notes are shared by the whole module, and a new one replaces the one before it. `entry` is
 * emptied when a session start is told, `startVia` when a message is told or a start comes to
 * nothing.
 */
let entry: Noted<EntryAttribution> | null = null
let startVia: Noted<string> | null = null

/**
 * Reads without clearing. A note whose age equals the limit still counts: with a limit of 60,000
 * ms it is returned at 60,000 and null at 60,001.
 */
const fresh = <Value>(noted: Noted<Value> | null, lifeMs: number): Value | null =>
  noted && Date.now() - noted.at <= lifeMs ? noted.value : null

/** Where somebody came from, until they start a task. */
export function noteEntryAttribution(entrySource?: Text, exampleId?: Text, placement?: Text): void {
  // An absent or empty source also wipes an earlier note, so that an old origin is not credited
  // with a later task.
  const value = entrySource && {
    entrySource,
    exampleId: exampleId ?? null,
    placement: placement ?? null,
  }
  entry = value ? { value, at: Date.now() } : null
}

/**
 * Starts a task, and remembers by which way. Of a start that fails, or answers with nothing, nothing
 * is remembered.
 */
export async function withStartVia<Result>(
  via: string,
  start: () => Result | Promise<Result>,
): Promise<Result> {
  // Noted before `start` runs, so that a message told during the start can already read it.
  startVia = { value: via, at: Date.now() }
  let isStarted = false
  try {
    const result = await start()
    // A falsy answer such as null or false counts as no start, yet it is returned unchanged.
    isStarted = Boolean(result)
    return result
  } finally {
    // A throw comes through here too, with `isStarted` still false, and then goes on to the
    // caller.
    if (!isStarted) startVia = null
  }
}

export function trackAgentSessionStarted({ exampleId }: { readonly exampleId?: Text } = {}): void {
  const from = fresh(entry, ENTRY_LIFE_MS)
  // Used up at once, even when expired: a second session without a new note sends no properties. A
  // message that is to carry the origin has to be told before this.
  entry = null
  send(
    'agent_session_started',
    from
      ? {
          entry_source: from.entrySource,
          example_id: exampleId ?? from.exampleId,
          ...(from.placement && { entry_placement: from.placement }),
        }
      : {},
  )
}

export const trackComposerReady = ({
  entrySource,
  exampleId,
  prefilled,
  placement,
  blocked,
}: {
  readonly entrySource?: Text
  readonly exampleId?: Text
  readonly prefilled?: boolean
  readonly placement?: Text
  readonly blocked?: boolean
}): void =>
  send('composer_ready', {
    entry_source: entrySource,
    example_id: exampleId ?? null,
    prefilled: prefilled === true,
    composer_blocked: blocked === true,
    ...(placement && { entry_placement: placement }),
  })

const LINK = /\b(?:https?:\/\/|www\.)\S/i

/** The records come from the home screen's start kinds and task modes. */
export function trackNewTaskMessageSent({
  text,
  attachments = 0,
  start,
  taskMode,
  startVia: given,
}: {
  readonly text: string
  readonly attachments?: number
  readonly start?: JsonRecord | null
  readonly taskMode?: JsonRecord | null
  readonly startVia?: Text
}): void {
  // Only read here, since `trackAgentSessionStarted` is what uses the entry up.
  const from = fresh(entry, ENTRY_LIFE_MS)
  const marked = fresh(startVia, VIA_LIFE_MS)
  // The mark serves one message, even where the caller's own `startVia` wins over it.
  startVia = null
  const { start_kind, example_id, added_chars } = start ?? {}
  // `via` is the first of these that is there: the caller's word, the fresh mark, `console_link`
  // for an entry from `console`, and `composer`. Of the text itself, only its length and whether
  // it holds a link are sent.
  send('new_task_message_sent', {
    start_kind: start_kind ?? 'free_text',
    via: given || marked || (from?.entrySource === 'console' ? 'console_link' : 'composer'),
    attachments,
    has_link: LINK.test(text),
    chars: text.length,
    ...(example_id !== undefined && { example_id }),
    ...(added_chars !== undefined && { added_chars }),
    ...(taskMode && {
      task_mode: taskMode.task_mode,
      mode_line: taskMode.mode_line,
      example_placed: taskMode.example_placed,
    }),
    ...(from?.placement && { entry_placement: from.placement }),
  })
}

export const trackOnboardingRowClicked = (stepId: string): void =>
  send('onboarding_row_clicked', { step_id: stepId })
export const trackOnboardingStepCompleted = (stepId: string, via: string): void =>
  send('onboarding_step_completed', { step_id: stepId, via })

export const trackExamplePicked = (exampleId: string, list: string): void =>
  send('example_picked', { example_id: exampleId, list })

export const trackHomeGalleryShown = (how: string): void => send('home_gallery_shown', { how })
export const trackHomeGalleryClosed = (how: string): void => send('home_gallery_closed', { how })
export const trackHomeGalleryExampleOpened = (exampleId: string, from: string): void =>
  send('home_gallery_example_opened', { example_id: exampleId, from })
export const trackHomeGalleryExampleStarted = (exampleId: string, sendsAtOnce: boolean): void =>
  send('home_gallery_example_started', { example_id: exampleId, sends_at_once: sendsAtOnce })
export const trackHomeGallerySearched = (queryLength: number, results: number): void =>
  send('home_gallery_searched', { query_length: queryLength, results })
export const trackHomeGalleryUnavailable = (reason: string): void =>
  send('home_gallery_unavailable', { reason })

/**
 * Whatever is not exactly `desktop`, null included, is told as `web`.
 */
export const trackSignupLanded = (from?: Text): void =>
  send('signup_landed', { from: from === 'desktop' ? 'desktop' : 'web' })
