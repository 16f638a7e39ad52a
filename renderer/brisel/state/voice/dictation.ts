/** Turns what people say into text, as long as they want. */
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { changerOf, createStore, type Readable } from '../../../lib/store'
import { createLine, OUTSIDE, type Line } from './line'
import { openingError } from './opening-error'

/**
 * How long stop() leaves the line open for the last words if the service doesn't close the session
 * sooner.
 */
const LAST_WORDS_MS = 3000
const PHRASE_GAP_MS = 1200

export interface DictationState {
  readonly phase: 'idle' | 'starting' | 'listening' | 'finishing'
  /** Why it could not start, or go on. */
  readonly error: string
}

export interface Dictation {
  readonly state: Readable<DictationState>
  readonly start: () => Promise<void>
  readonly stop: () => void
  readonly toggle: () => void
  /** Stops, and resolves once the last words have come. Null where nothing goes on. */
  readonly finish: () => Promise<void> | null
  /** Nobody wants its words any more. */
  readonly leave: () => void
}

const lostText = (): string => sharedTranslator('chat')('composer.dictation.lost')

/** @param onText hears each piece, and whether it begins a new phrase */
export function createDictation(
  onText: (piece: string, startsPhrase: boolean) => void,
  outside = OUTSIDE,
): Dictation {
  const state = createStore<DictationState>({ phase: 'idle', error: '' })
  const change = changerOf(state)
  // The line in use, or null. Each callback compares its own line with it, so a line that was left
  // can't touch the dictation that came after it.
  let current: Line | null = null
  let lastWordAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function leave(): void {
    // A timer left over from stop() would otherwise cut off the next dictation.
    clearTimeout(timer)
    current?.close()
    current = null
    change({ phase: 'idle' })
  }

  function hear(piece: string): void {
    // An empty piece returns before the clock is touched, so it neither begins a phrase nor
    // shortens the pause before the next one.
    if (piece === '') return
    const now = Date.now()
    // After a piece at 5000 ms, one at 6200 continues the phrase, since the gap of 1200 isn't
    // above the limit; one at 6201 begins a new phrase. The first piece after start() begins one
    // too, as lastWordAt is 0.
    const startsPhrase = now - lastWordAt > PHRASE_GAP_MS
    lastWordAt = now
    onText(piece, startsPhrase)
  }

  async function start(): Promise<void> {
    if (current) return
    lastWordAt = 0
    let hasBegun = false
    const line: Line = createLine(
      { mode: 'dictation' },
      {
        event(event) {
          if (current !== line) return
          switch (event['type']) {
            case 'session.started':
              hasBegun = true
              // A session that starts late must not turn 'finishing' back into 'listening'.
              if (state.get().phase === 'starting') change({ phase: 'listening' })
              return
            case 'session.input_transcript.delta':
              return hear(textOf(event['delta']))
            case 'session.closed':
              return leave()
            case 'error':
              console.warn('[dictation] error', event['error'])
          }
        },
        lost(error) {
          if (current !== line) return
          // Read before leave(), which sets the phase to 'idle'. Once the person has stopped,
          // losing the line is no error to show.
          const isWanted = state.get().phase !== 'finishing'
          leave()
          if (isWanted) change({ error: error ? openingError(error) : lostText() })
        },
        interrupted(isInterrupted) {
          // Until then it starts anyway.
          if (current !== line || !hasBegun) return
          const { phase } = state.get()
          if (phase !== 'finishing') change({ phase: isInterrupted ? 'starting' : 'listening' })
        },
      },
      outside,
    )
    // Set before opening, so that leave() can close a line that still opens and its events aren't
    // dropped.
    current = line
    state.set({ phase: 'starting', error: '' })
    try {
      await line.open()
    } catch (error) {
      if (current !== line) return
      leave()
      change({ error: openingError(error) })
    }
  }

  /** The last words are still on their way. */
  function stop(): void {
    if (!current || state.get().phase === 'finishing') return
    // Silences the microphone but keeps the line, over which the rest of the transcript still
    // arrives.
    current.listen(false)
    // If the event can't leave, as while the line is still opening, there are no last words to
    // wait for.
    if (!current.send({ type: 'session.close' })) return leave()
    change({ phase: 'finishing' })
    timer = setTimeout(leave, LAST_WORDS_MS)
  }

  return {
    state,
    start,
    stop,
    toggle: () => (current ? stop() : void start()),
    finish() {
      if (!current) return null
      stop()
      return new Promise((resolve) => {
        const look = () => {
          if (state.get().phase !== 'idle') return
          endWatch()
          resolve()
        }
        const endWatch = state.subscribe(look)
        // stop() may have gone to 'idle' already, and then no further change would resolve this.
        // If it was finishing before, this waits for that same end.
        look()
      })
    },
    leave,
  }
}
