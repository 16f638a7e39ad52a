import { randomUUID } from 'node:crypto'
import { asText, type JsonRecord } from '../../shared/json'
import type { DocumentDesk } from '../documents/desk'
import type { NewArtifact } from '../store/artifacts'
import { BROWSER_WORK } from './agent'
import type { Stage, Task, ToolRun, TurnEvent } from './agent'
import type { LiveTurn } from './live-turn'
import type { PageChecks } from './page-checks'
import { noticeIn } from './texts/texts'

/** Turns what an agent does into the events that the page draws. */
export function createStage(
  turn: LiveTurn,
  { locale, noticed }: Pick<Task, 'locale' | 'noticed'>,
  keepFile: (file: NewArtifact) => Promise<JsonRecord>,
  openDesk: (show: (card: JsonRecord) => void) => DocumentDesk,
  checks: PageChecks,
): Omit<Stage, 'browser'> {
  let written = ''
  let isAnswering = false
  /** Where the answer began that is being written. */
  let answerStart = 0
  const told = new Set(noticed)
  const showCard = (artifact: JsonRecord) =>
    turn.emit({ type: 'response.artifact_created', artifact })
  const write = (text: string) => {
    if (text === '') return
    written += text
    turn.emit({ type: 'response.output_text.delta', delta: text })
  }
  return {
    signal: turn.signal,
    emit: turn.emit,
    write,
    answer(text) {
      if (text === '') return
      // Said once: it also empties what the page holds of the answer. A tool makes a note of that.
      if (!isAnswering) {
        turn.emit({ type: 'response.answer_reset' })
        answerStart = written.length
      }
      isAnswering = true
      write(text)
    },
    takeBack(length) {
      if (length === 0) return
      const kept = written.slice(answerStart, written.length - length)
      written = written.slice(0, answerStart)
      turn.emit({ type: 'response.answer_reset' })
      write(kept)
    },
    notice(notice, names = []) {
      const mark = [notice, ...names].join(' ')
      if (told.has(mark)) return
      told.add(mark)
      // Set apart from what a model says.
      const content = `> ${noticeIn(locale, notice, names)}`
      turn.emit(progress('thought.tool_call.message', { content, notice: mark }))
    },
    think(text) {
      if (text !== '')
        turn.emit(progress('thought.progress', { subtype: 'reasoning', content: text }))
    },
    startTool({ name, args }) {
      const id = `tool_${randomUUID()}`
      const startedAt = Date.now()
      isAnswering = false
      if (name === BROWSER_WORK) return startBrowsing(id, turn.emit)
      turn.emit(progress('thought.tool_call.start', { tool_use_id: id, content: name, args }))
      return {
        id,
        progress(text) {
          const fields = { tool_use_id: id, tool_name: name, content: text }
          turn.emit(progress('thought.tool_call.progress', fields))
        },
        end(result, ok = true) {
          const seconds = (Date.now() - startedAt) / 1000
          turn.emit(
            progress('thought.tool_call.end', {
              tool_use_id: id,
              tool_name: name,
              content: result,
              ok,
              eta_seconds: seconds,
            }),
          )
        },
      }
    },
    ask: turn.ask,
    async createArtifact(file) {
      const artifact = await keepFile(file)
      showCard(artifact)
      return artifact
    },
    documents: openDesk(showCard),
    checkOnScreen: (slug) => checks.ask(slug, turn.emit),
    takeAddons: () => turn.addons.take().map(({ text }) => text),
    addonsRead: () => turn.addons.read().map(({ text }) => text),
    written: () => written,
    dropConnections: turn.dropListeners,
  }
}

/** Each event of this work is plain progress, told in JSON. */
function startBrowsing(id: string, emit: Stage['emit']): ToolRun {
  const tell = (fields: JsonRecord) =>
    emit(progress('thought.progress', { tool_use_id: id, ...fields }))
  tell({ content: BROWSER_WORK })
  return {
    id,
    progress: (content) => tell({ content }),
    end: () => tell({ phase: 'tool_done' }),
  }
}

const progress = (role: string, fields: JsonRecord): TurnEvent => ({
  type: 'response.in_progress',
  thought_role: role,
  ...fields,
})

const STARTS_WORK = ['thought.tool_call.start', 'thought.scratchpad.start']

const startsWork = ({ thought_role: role, content }: TurnEvent) =>
  STARTS_WORK.some((work) => work === role) ||
  (role === 'thought.progress' && content === BROWSER_WORK)

/** What was written before each tool, and after the last one. */
export function textsIn(events: readonly TurnEvent[]): readonly string[] {
  const texts: string[] = []
  let text = ''
  for (const event of events) {
    if (startsWork(event)) texts.push(text)
    if (startsWork(event) || event.type === 'response.answer_reset') text = ''
    if (event.type === 'response.output_text.delta') text += asText(event.delta)
    if (event.type === 'response.answer_restore') text = asText(event.text) + text
  }
  return [...texts, text]
}

/** The answer is what was written since it began anew, or since the last tool did: the rest were notes. */
export const answerOf = (events: readonly TurnEvent[]): string => textsIn(events).at(-1) ?? ''
