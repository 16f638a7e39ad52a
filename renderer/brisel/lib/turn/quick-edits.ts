/**
 * Edits that a person made to an artifact from its viewer. The server records each as a message; the
 * chat shows those of one artifact that follow each other as one card.
 */
import { isRecord, type JsonRecord, textOrNull, textsOf } from '../../../../shared/json'
import { parseTime } from './parse-time'
import type { DisplayMessage } from './types'

export interface QuickEdit {
  /**
   * The stored id, or else `edit-` with the place in its own message's list. Two messages can both
   * yield `edit-0`, so this fallback alone does not tell the edits of a merged group apart.
   */
  readonly editId: string
  readonly messageId: string | null
  readonly request: string
  readonly summary: string
  readonly changed: readonly string[]
  readonly revisionId: string | null
  /**
   * Kept as stored, without a check that it is a time; the merge parses it later.
   */
  readonly at: string | null
  readonly model: string | null
  readonly undone: boolean
}

export interface QuickEditGroup {
  readonly artifactId: string | null
  readonly artifactSlug: string | null
  readonly artifactTitle: string | null
  readonly edits: readonly QuickEdit[]
  /** Read from messages of older servers, which knew no groups. */
  readonly legacy?: boolean
}

const isGroupRecord = (value: unknown): value is JsonRecord =>
  isRecord(value) && value.type === 'response.quick_edit_group' && value.kind === 'quick_edit_group'

/**
 * Looks at the field first and then among the events, so it finds the group both before and after
 * quickEditMessage has lifted it out.
 */
const groupRecordOf = ({ quickEditGroup, events }: DisplayMessage): JsonRecord | null =>
  isGroupRecord(quickEditGroup) ? quickEditGroup : (events?.find(isGroupRecord) ?? null)

/** A stored message of quick edits as the chat keeps it, or null for any other message. */
export function quickEditMessage(message: DisplayMessage): DisplayMessage | null {
  const quickEditGroup = message.role === 'assistant' ? groupRecordOf(message) : null
  if (!quickEditGroup) return null
  // The group now has a field of its own, so the events can go. `_turnComplete` keeps
  // normalizeHistory from adding remembered steps to this row.
  const { events: _events, ...kept } = message
  return { ...kept, quickEditGroup, _turnComplete: true }
}

function readGroup(message: DisplayMessage): QuickEditGroup | null {
  const record = message.role === 'assistant' ? groupRecordOf(message) : null
  if (!record || !Array.isArray(record.edits)) return null
  // The index counts entries that are dropped too: a record that follows one unusable entry falls
  // back to `edit-1`, not `edit-0`.
  const edits = record.edits.flatMap((edit, index) =>
    isRecord(edit) ? [readEdit(edit, index, message.id ?? null)] : [],
  )
  // Without a usable edit there is no group, so quickEditCards never gets a card with nothing in
  // it.
  if (edits.length === 0) return null
  return {
    artifactId: textOrNull(record.artifactId),
    artifactSlug: textOrNull(record.artifactSlug),
    artifactTitle: textOrNull(record.artifactTitle),
    edits,
  }
}

const readEdit = (edit: JsonRecord, index: number, messageId: string | null): QuickEdit => ({
  editId: textOrNull(edit.editId) ?? `edit-${index}`,
  messageId,
  request: textOrNull(edit.request) ?? '',
  summary: textOrNull(edit.summary) ?? '',
  changed: textsOf(edit.changed),
  revisionId: textOrNull(edit.revisionId),
  at: textOrNull(edit.at),
  model: textOrNull(edit.model),
  undone: edit.undone === true,
})

// --- Messages of older servers --------------------------------------------------------------

const LEGACY_OPENING = 'I edited this artifact directly from its viewer (quick edit): '

export interface LegacyQuickEdit {
  readonly summary: string
  readonly changed: readonly string[]
  readonly revision: number | null
}

/**
 * The rest of the opening line is the summary. The later lines are searched for two fixed
 * sentences in whatever order they come, and a missing one leaves an empty list or null rather
 * than failing the whole message.
 */
export function parseQuickEditMessage(message: DisplayMessage | undefined): LegacyQuickEdit | null {
  const content = message?.role === 'assistant' ? message.content : null
  if (!content?.startsWith(LEGACY_OPENING)) return null
  const [summary = '', ...lines] = content.slice(LEGACY_OPENING.length).split('\n')
  const told = (pattern: RegExp): string | undefined =>
    lines.map((line) => pattern.exec(line.trim())?.[1]).find((found) => found !== undefined)
  // The lazy group leaves the count and the full stop to the optional parts: `Files changed:
  // a.html, b.css and 3 more.` gives `a.html, b.css`, and the 3 is not kept.
  const files = told(/^Files changed: (.+?)(?: and \d+ more)?\.?$/)
  const revision = told(/^Saved as draft revision (\d+); not published\.$/)
  return {
    summary: summary.trim(),
    changed: files?.split(', ') ?? [],
    revision: revision === undefined ? null : Number(revision),
  }
}

/**
 * The report holds no request, so that comes from the message directly before it, if a person
 * wrote that one. The artifact stays unknown, which lets the group join a neighbour that names it.
 */
export function legacyQuickEditGroup(
  message: DisplayMessage,
  previous: DisplayMessage | undefined,
): QuickEditGroup | null {
  const told = parseQuickEditMessage(message)
  if (!told) return null
  const at = message.created_at ?? message.createdAt
  return {
    artifactId: null,
    artifactSlug: null,
    artifactTitle: null,
    legacy: true,
    edits: [
      {
        editId: message.id ?? 'legacy',
        messageId: message.id ?? null,
        request: previous?.role === 'user' ? (previous.content ?? '') : '',
        summary: told.summary,
        changed: told.changed,
        revisionId: null,
        at: typeof at === 'number' ? new Date(at).toISOString() : (at ?? null),
        model: null,
        undone: false,
      },
    ],
  }
}

// --- Cards ----------------------------------------------------------------------------------

const identityOf = ({ artifactId, artifactSlug }: QuickEditGroup): string | null =>
  artifactId ?? artifactSlug

/**
 * An unknown artifact fits every other. This does not carry over: an unknown group fits both `x`
 * and `y`, though these two do not fit each other.
 */
function areCompatible(one: QuickEditGroup, other: QuickEditGroup): boolean {
  const [id, otherId] = [identityOf(one), identityOf(other)]
  return id === null || otherId === null || id === otherId
}

/** One group of several: named by the last that knows its artifact, with the edits by their time. */
export function mergeQuickEditGroup(groups: readonly QuickEditGroup[]): QuickEditGroup {
  const named = groups.findLast((group) => identityOf(group) !== null)
  const edits = groups.flatMap((group) => group.edits)
  // Edits are sorted only if all of them have a readable time. A single one without it leaves the
  // whole list in message order, since it would have no place among the others. Edits with equal
  // times keep their order too.
  const timed = edits.flatMap((edit) => {
    const time = parseTime(edit.at)
    return time === null ? [] : [{ edit, time }]
  })
  return {
    artifactId: named?.artifactId ?? null,
    artifactSlug: named?.artifactSlug ?? null,
    artifactTitle: named?.artifactTitle ?? null,
    legacy: groups.every(({ legacy }) => legacy === true),
    edits:
      timed.length === edits.length
        ? timed.toSorted((a, b) => a.time - b.time).map(({ edit }) => edit)
        : edits,
  }
}

export interface QuickEditCards {
  /** By the index of the message in whose place the card stands. */
  readonly cards: ReadonlyMap<number, QuickEditGroup>
  /** The messages that a card stands for as well. */
  readonly hidden: ReadonlySet<number>
}

export function quickEditCards(messages: readonly DisplayMessage[]): QuickEditCards {
  const cards = new Map<number, QuickEditGroup>()
  const hidden = new Set<number>()
  // The run still open: the index of its first message, where the card will stand, and the groups
  // gathered so far. A card is stored only when the run closes.
  let run: { readonly at: number; readonly groups: readonly QuickEditGroup[] } | null = null
  const close = (): void => {
    if (run) cards.set(run.at, mergeQuickEditGroup(run.groups))
    run = null
  }

  for (const [index, message] of messages.entries()) {
    // The prompt before a report is hidden because its text becomes the request of that edit.
    // Skipping it here, before the run can be closed, lets several pairs of prompt and report
    // share one card.
    if (message.role === 'user' && parseQuickEditMessage(messages[index + 1])) {
      hidden.add(index)
      continue
    }
    const group = readGroup(message) ?? legacyQuickEditGroup(message, messages[index - 1])
    // The new group must fit each member, not just the last; otherwise `x`, unknown, `y` would end
    // up as one card.
    if (group && run?.groups.every((other) => areCompatible(other, group))) {
      hidden.add(index)
      run = { at: run.at, groups: [...run.groups, group] }
      continue
    }
    // Reached by an ordinary message and by a group that does not fit; both end the run, and only
    // the group starts another.
    close()
    if (group) run = { at: index, groups: [group] }
  }
  // A run that reaches the end of the list has no later message to close it.
  close()
  return { cards, hidden }
}
