/** What a turn's pieces of code and tool calls did, as the scratchpad shows them. */
import { asRecord, isText, type JsonRecord, parseJson, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import type { ScriptStep, ToolStep, TurnStep } from '../../lib/turn/types'

/** A piece of code that the agent ran, or a tool that it called. */
export type Cell = ScriptStep | ToolStep

/** The cells that the agent ran in one place. */
export interface ScratchpadTab {
  readonly id: string
  readonly name: string
  readonly cells: readonly Cell[]
}

const UNNAMED = '__unnamed__'

export const isCell = (step: TurnStep): step is Cell =>
  step._isScratchpad === true || step._isToolCall === true

const isToolCall = (cell: Cell): cell is ToolStep => cell._isToolCall === true

/** Tabs in the order of their first cells. */
export function scratchpadTabs(steps: readonly TurnStep[]): readonly ScratchpadTab[] {
  const tabs = new Map<string, Cell[]>()
  for (const cell of steps.filter(isCell)) {
    const id = cell._scratchpadTabId?.trim() || UNNAMED
    const cells = tabs.get(id)
    if (cells) cells.push(cell)
    else tabs.set(id, [cell])
  }
  return [...tabs].map(([id, cells]) => ({ id, name: nameOf(id, cells[0]), cells }))
}

function nameOf(id: string, first: Cell | undefined): string {
  if (id === UNNAMED) return sharedTranslator('chat')('scratchpad.untitled')
  return (first && isToolCall(first) && first.label) || id
}

export function scratchpadTitle(tab: ScratchpadTab | undefined): string {
  const t = sharedTranslator('chat')
  if (!tab?.cells.every(isToolCall)) return t('scratchpad.title')
  return tab.id === UNNAMED ? t('scratchpad.toolCall') : tab.name
}

/** Times are in milliseconds, and null where nobody measured them. */
export interface ShownCell {
  readonly isToolCall: boolean
  readonly title: string
  /** The code that ran, or the arguments of the call. */
  readonly source: string
  readonly packages: string
  readonly output: string
  readonly outputLanguage: 'json' | null
  readonly errors: string
  readonly reasoningMs: number | null
  readonly runMs: number | null
}

const indented = (value: unknown): string => JSON.stringify(value, null, 2)

export function showCell(cell: Cell): ShownCell {
  const data = cell.data ?? {}
  const result = asRecord(cell.result)
  const { text, language } = outputOf(cell, result)
  return {
    isToolCall: isToolCall(cell),
    title:
      textOf(data['one_line_description']) ||
      cell.label ||
      sharedTranslator('chat')('scratchpad.untitled'),
    source: isToolCall(cell) ? argumentsOf(data) : codeOf(data, result),
    packages: Array.isArray(data['packages'])
      ? data['packages'].filter(isText).join(', ')
      : textOf(data['packages']),
    output: text,
    outputLanguage: language,
    errors: cell.stderr || textOf(result['stderr']),
    reasoningMs: between(cell.reasoningStartedAt, cell.executionStartedAt),
    runMs: Number.isFinite(cell.executionDurationMs)
      ? (cell.executionDurationMs ?? null)
      : between(cell.executionStartedAt, cell.executionCompletedAt),
  }
}

function argumentsOf(data: JsonRecord): string {
  const { one_line_description: _, ...args } = data
  return Object.keys(args).length > 0 ? indented(args) : ''
}

function codeOf(data: JsonRecord, result: JsonRecord): string {
  const input = asRecord(result['input'])
  return textOf(data['code']) || textOf(result['code']) || textOf(input['code'])
}

/** What a tool answers is often JSON without a single line break. */
function outputOf(cell: Cell, result: JsonRecord) {
  const text = cell.output || textOf(result['stdout'])
  const json = isToolCall(cell) ? parseJson(text) : undefined
  return typeof json === 'object' && json !== null
    ? { text: indented(json), language: 'json' as const }
    : { text, language: null }
}

const between = (from?: number | null, to?: number | null): number | null =>
  typeof from === 'number' && typeof to === 'number' ? to - from : null
