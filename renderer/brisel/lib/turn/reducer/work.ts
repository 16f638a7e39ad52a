/** What the agent does between its words: tools, pieces of code, thoughts and waits. */
import { asRecord, isRecord, textOf } from '../../../../../shared/json'
import { sharedTranslator } from '../../../../lib/i18n'
import type {
  BrowserActionStep,
  ImageStep,
  MessageStep,
  ScriptStep,
  ToolProgressStep,
  ToolStep,
  TurnActivity,
  TurnStep,
  TurnStreamEvent,
} from '../types'
import { addStep, appendStep, change, withSteps } from './activity'
import { foldBodyBeforeTool } from './body'
import { browserStepLabel, toolStepLabel } from './labels'
import { cellStatusOf, generatedImages, parseJsonText, readResultField } from './results'
import {
  isScript,
  isToolOf,
  nextStepNumber,
  patchStep,
  settleSteps,
  settleToolProgress,
} from './steps'

/**
 * The most characters of a tool's output that `endTool` keeps on its step. What a piece of code
 * printed is not cut by it.
 */
const OUTPUT_KEPT = 2048

/** Servers send the id of the tool call that an event belongs to, or none. */
const toolIdOf = (event: TurnStreamEvent): string | null => textOf(event.tool_use_id) || null

/** Spread it last: adding fields after a spread takes many times as long. */
const newStep = (steps: readonly TurnStep[], at: number) => ({
  id: `step-${nextStepNumber(steps)}`,
  status: 'in_progress' as const,
  startedAt: at,
  completedAt: null,
  output: null,
  result: null,
})

/** `response.in_progress`: what is going on is told by its role. */
export function applyWork(
  activity: TurnActivity,
  event: TurnStreamEvent,
  at: number,
): TurnActivity {
  // Each role leads to one handler, and an unknown role returns the same activity. Results count
  // for images in both families; any other tool result is ignored here, since `endTool` takes the
  // output from the end event, while any other scratchpad result ends its cell.
  switch (event.thought_role) {
    case 'thought.tool_call.message':
      return tellMessage(activity, event, at)
    case 'thought.tool_call.start':
      return startTool(activity, event, at)
    case 'thought.tool_call.progress':
      return tellToolProgress(activity, event, at)
    case 'thought.tool_call.end':
      return endTool(activity, event, at)
    case 'thought.tool_call.result':
      return event.tool_name === 'generate_image' ? showImages(activity, event, at) : activity
    case 'thought.scratchpad.start':
      return startCell(activity, toolIdOf(event), at)
    case 'thought.scratchpad.end':
      return showCell(activity, event, at)
    case 'thought.scratchpad.result':
      return event.tool_name === 'generate_image'
        ? showImages(activity, event, at)
        : endCell(activity, event, at)
    case 'thought.progress':
      return event.subtype === 'reasoning' || event.subtype === 'thinking'
        ? think(activity, event, at)
        : progress(activity, event, at)
    default:
      return activity
  }
}

function tellMessage(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const markdown = textOf(event.content)
  // A blank message adds no step and leaves the tool's progress lines running.
  if (markdown.trim() === '') return activity
  const toolId = toolIdOf(event)
  const steps = toolId ? settleToolProgress(activity.steps, at, toolId) : activity.steps
  // A message is complete as soon as it is told, so the running state from `newStep` is replaced
  // below the spread.
  const step: MessageStep = {
    ...newStep(steps, at),
    label: '',
    badge: 'Message',
    icon: null,
    status: 'completed',
    completedAt: at,
    data: { markdown },
  }
  return change(activity, { steps: appendStep(steps, step) })
}

function showImages(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const toolId = toolIdOf(event)
  // An image counts as shown only for the same path and the same tool call, so another call that
  // writes the same path gets its own step. A missing tool id on the step is read as null, to
  // match an event without one.
  const isShown = (path: string): boolean =>
    activity.steps.some(
      (step) =>
        step.badge === 'Image' && step.data.path === path && (step._toolUseId ?? null) === toolId,
    )
  const images = generatedImages(event).filter(({ path }) => !isShown(path))
  if (images.length === 0) return activity
  const settled = toolId ? settleToolProgress(activity.steps, at, toolId) : activity.steps
  // Each round works on the list that the round before returned, so `newStep` numbers every image
  // after the previous one. Numbering them all from `settled` would give them the same id.
  const steps = images.reduce<readonly TurnStep[]>((shown, image) => {
    const step: ImageStep = {
      ...newStep(shown, at),
      label: image.name,
      badge: 'Image',
      icon: 'image',
      status: 'completed',
      completedAt: at,
      data: image,
      _toolUseId: toolId,
    }
    return appendStep(shown, step)
  }, settled)
  return change(activity, { steps })
}

// --- Tools ----------------------------------------------------------------------------------

function startTool(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const args = asRecord(event.args)
  // The event's content is the name of the tool here; a translated general word stands in when it
  // is empty.
  const name = textOf(event.content) || sharedTranslator('projects')(TOOL_CALL)
  const toolId = toolIdOf(event)
  const step: ToolStep = {
    label: toolStepLabel(name, args),
    badge: 'Tool',
    icon: 'code',
    data: args,
    _isToolCall: true,
    _toolUseId: toolId,
    _scratchpadTabId: toolId,
    ...newStep(activity.steps, at),
  }
  // The body is folded first and the tool is added to the activity that comes out of it, so the
  // step follows whatever the fold leaves.
  return addStep(foldBodyBeforeTool(activity, at), step)
}
const TOOL_CALL = 'messages.responseStream.toolCall'

function endTool(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const toolId = toolIdOf(event)
  // The search goes from the end, so the latest step with this id is the one that ends. Without an
  // id or a known tool the event changes nothing.
  const tool = toolId ? activity.steps.findLast(isToolOf(toolId)) : undefined
  if (!tool) return activity
  // Only an explicit false marks an error; when `ok` is missing, `cellStatus` is left as it was.
  // The same outcome goes to the tool and to its progress lines that still run.
  const outcome = event.ok === false ? ({ cellStatus: 'error' } as const) : {}
  const durationMs = durationOf(event)
  const steps = patchStep(activity.steps, tool, {
    status: 'completed',
    completedAt: at,
    output: typeof event.content === 'string' ? event.content.slice(0, OUTPUT_KEPT) : null,
    ...(durationMs !== null && { executionDurationMs: durationMs }),
    ...outcome,
  })
  // Settles the list that already holds the finished tool. Starting again from `activity.steps`
  // would lose that change.
  return change(activity, { steps: settleToolProgress(steps, at, toolId, outcome) })
}

/**
 * Turns seconds into whole milliseconds, not below zero: 1.2346 gives 1235 and -1 gives 0. Null
 * means that no usable number came, and callers then leave the old duration alone.
 */
const durationOf = ({ eta_seconds: seconds }: TurnStreamEvent): number | null =>
  typeof seconds === 'number' && Number.isFinite(seconds)
    ? Math.max(0, Math.round(seconds * 1000))
    : null

function tellToolProgress(before: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const toolId = toolIdOf(event)
  const label = textOf(event.content)
  if (!toolId || label === '') return before
  // A page that joined late may have missed the tool's start.
  const missed = { tool_use_id: toolId, content: textOf(event.tool_name) || 'Tool' }
  const known = before.steps.findLast(isToolOf(toolId))
  // For a tool that is not in the list a start is made up from the tool's name. It has no
  // arguments, so the label is the name alone, without a telling line.
  const activity = known ? before : startTool(before, missed, at)
  // `startTool` returns a new list, so the step it added has to be looked up there.
  const tool = known ?? activity.steps.findLast(isToolOf(toolId))
  if (!tool) return activity
  // Keeps the arguments of the tool and replaces only its description with the latest line.
  const data = { ...tool.data, one_line_description: label }
  // The tool's earlier line ends before the new one is added, so that one line per tool runs at a
  // time.
  const steps = settleToolProgress(patchStep(activity.steps, tool, { data }), at, toolId)
  const line: ToolProgressStep = {
    label,
    badge: 'ToolProgress',
    icon: tool.icon,
    data: null,
    _scratchpadTabId: toolId,
    ...newStep(steps, at),
  }
  return change(activity, { steps: appendStep(steps, line) })
}

// --- Pieces of code -------------------------------------------------------------------------

function startCell(activity: TurnActivity, toolId: string | null, at: number): TurnActivity {
  // The cell begins with a general label and no data, because its code is not known yet.
  // `showCell` fills in both, and `executionStartedAt` stays null until `showCell` or
  // `startRunning` sets it.
  const step: ScriptStep = {
    label: sharedTranslator('projects')('messages.responseStream.runningCode'),
    badge: 'Script',
    icon: 'code',
    data: null,
    reasoningStartedAt: at,
    executionStartedAt: null,
    executionCompletedAt: null,
    executionDurationMs: null,
    _isScratchpad: true,
    _toolUseId: toolId,
    ...newStep(activity.steps, at),
  }
  return addStep(foldBodyBeforeTool(activity, at), step)
}

/** The piece of code that an event is about: the one of its tool call, else the last step. */
function cellOf(steps: readonly TurnStep[], toolId: string | null): ScriptStep | undefined {
  const named = toolId
    ? steps.findLast((step): step is ScriptStep => isScript(step) && step._toolUseId === toolId)
    : undefined
  const last = steps.at(-1)
  // An id that matches no cell also falls back to the last step, so a caller that must not touch
  // another cell has to compare the ids itself, as `endRunning` does. A last step of another kind
  // gives undefined.
  return named ?? (isScript(last) ? last : undefined)
}

/**
 * Without a cell the activity comes back unchanged, so callers may pass on what `cellOf` found
 * without checking it.
 */
const patchCell = (
  activity: TurnActivity,
  cell: ScriptStep | undefined,
  patch: Partial<ScriptStep>,
): TurnActivity => (cell ? withSteps(activity, patchStep(activity.steps, cell, patch)) : activity)

function showCell(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const parsed = parseJsonText(event.content)
  // Empty text becomes null, so that `??` below moves on to the next choice for the label and the
  // check for an unreadable event works.
  const read = (key: string): string | null =>
    textOf(readResultField(event.content, parsed, key)) || null
  const description = read('one_line_description')
  const name = read('name')
  const code = read('code')
  // When nothing can be read, the label and data that the cell already has are kept.
  if (description === null && name === null && code === null) return activity
  const cell = cellOf(activity.steps, toolIdOf(event))
  // Content that does not parse to a record still gives the fields found in its text, and
  // `_truncated` marks them as partial. An execution start set earlier by `startRunning` is kept.
  return patchCell(activity, cell, {
    label:
      description ?? name ?? sharedTranslator('projects')('messages.responseStream.runningCode'),
    data: isRecord(parsed)
      ? parsed
      : { one_line_description: description, name, code, _truncated: true },
    _scratchpadTabId: name,
    executionStartedAt: cell?.executionStartedAt ?? at,
  })
}

function endCell(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  // Null when the JSON is cut short. `stdout` and `stderr` are then searched for in the raw text,
  // and the result is built from them with `_truncated`.
  const parsed = parseJsonText(event.content)
  const stdout = readResultField(event.content, parsed, 'stdout')
  const stderr = readResultField(event.content, parsed, 'stderr')
  const cell = cellOf(activity.steps, toolIdOf(event))
  // A status sent with the event wins; otherwise it is read from the parsed error, where "Cell
  // timed out" gives 'timeout', other words 'error' and no error 'ok'. An execution end that
  // `endRunning` wrote earlier is kept, and empty `stderr` adds no field.
  return patchCell(activity, cell, {
    output: typeof stdout === 'string' ? stdout : null,
    result: parsed ?? { stdout, stderr, _truncated: true },
    status: 'completed',
    cellStatus: cellStatusOf(event.cell_status, parsed),
    completedAt: at,
    executionCompletedAt: cell?.executionCompletedAt ?? at,
    ...(textOf(stderr) !== '' && { stderr: textOf(stderr) }),
  })
}

function startRunning(activity: TurnActivity, toolId: string | null, at: number): TurnActivity {
  const last = activity.steps.at(-1)
  // With an id, a cell of that call counts as known even when it has ended. Without one, a running
  // last step is enough, whatever its kind; if it is no cell, none is started and the patch below
  // does nothing.
  const isKnown = toolId
    ? activity.steps.some((step) => isScript(step) && step._toolUseId === toolId)
    : last?.status === 'in_progress'
  const started = isKnown ? activity : startCell(activity, toolId, at)
  // Looks in `started.steps`, since a cell added just now is missing from the old list. The start
  // time replaces an earlier one, so the time at which the code really began to run wins over the
  // one from `showCell`.
  return patchCell(started, cellOf(started.steps, toolId), { executionStartedAt: at })
}

function endRunning(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const toolId = toolIdOf(event)
  const cell = cellOf(activity.steps, toolId)
  const durationMs = durationOf(event)
  // An event about an unknown cell must not end another one that still runs.
  const ends = cell?.status === 'in_progress' && (!toolId || cell._toolUseId === toolId)
  // A cell that `endCell` completed before keeps its `completedAt`; only the execution fields are
  // written then.
  return patchCell(activity, cell, {
    ...(ends && { status: 'completed', completedAt: at }),
    executionCompletedAt: at,
    ...(durationMs !== null && { executionDurationMs: durationMs }),
  })
}

// --- Thoughts, waits and the browser --------------------------------------------------------

function think(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const content = textOf(event.content)
  if (content === '') return activity
  const { currentThought: current } = activity
  // What is said of a wait is no thought that could go on.
  const currentThought =
    current && !current.kind
      ? { text: current.text + content, startedAt: current.startedAt }
      : { text: content, startedAt: at }
  return change(activity, { currentThought })
}

function progress(before: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const toolId = toolIdOf(event)
  const { phase, subtype } = event
  // An event with neither phase nor subtype. With a tool id it is news from the browser and goes
  // to `browse`.
  const isPlain = !phase && !subtype
  const startsWork =
    phase === 'tool_start' || phase === 'scratchpad_start' || (isPlain && toolId !== null)
  // The body is folded only for events that begin work and only if it holds more than blanks.
  // Waits and `tool_done` leave the text as it is.
  const activity =
    startsWork && before.bodyText.trim() !== '' ? foldBodyBeforeTool(before, at) : before

  switch (phase) {
    case 'rate_limited':
      return wait(activity, phase, textOf(event.message) || textOf(event.content), at)
    case 'model_wait':
      return wait(activity, phase, textOf(event.message), at)
    case 'scratchpad_start':
      return startRunning(activity, toolId, at)
    case 'scratchpad_done':
      return endRunning(activity, event, at)
    case 'tool_done':
      return toolId ? endBrowserAction(activity, toolId, at) : activity
    default:
      return isPlain && toolId ? browse(activity, event, toolId, at) : activity
  }
}

/**
 * The phases that count as a wait, each with the last part of its translation key. `wait` takes
 * its kinds from here, so a new wait needs an entry as well as a case in `progress`.
 */
const WAITS = { rate_limited: 'rateLimitedWaiting', model_wait: 'waitingForModel' } as const

function wait(
  activity: TurnActivity,
  kind: keyof typeof WAITS,
  told: string,
  at: number,
): TurnActivity {
  // The server's own words win over the translated ones. Each such event replaces the current
  // thought and restarts its time; nothing is appended.
  const text = told || sharedTranslator('projects')(`messages.responseStream.${WAITS[kind]}`)
  return change(activity, { currentThought: { text, startedAt: at, kind } })
}

const isBrowserActionOf =
  (toolId: string) =>
  (step: TurnStep): step is BrowserActionStep =>
    step.badge === 'BrowserAction' && step._toolUseId === toolId

const endBrowserAction = (activity: TurnActivity, toolId: string, at: number): TurnActivity =>
  withSteps(activity, settleSteps(activity.steps, at, isBrowserActionOf(toolId)))

function browse(
  activity: TurnActivity,
  event: TurnStreamEvent,
  toolId: string,
  at: number,
): TurnActivity {
  // Finds the latest action of this call whether it runs or has ended, so late details still
  // change its label and do not open a second step.
  const action = activity.steps.findLast(isBrowserActionOf(toolId))
  if (action) {
    const content = parseJsonText(event.content)
    // Once the action exists, only a JSON object changes it. A repeated plain 'browser' does not
    // parse to a record and is ignored.
    return isRecord(content)
      ? withSteps(activity, patchStep(activity.steps, action, { label: browserStepLabel(content) }))
      : activity
  }
  // A call is taken for browser work only when its first plain event says exactly 'browser'. Other
  // tools' plain events add no step here.
  if (event.content !== 'browser') return activity
  // Ends the running browser actions of all calls, not just this one, so that one at most runs at
  // a time.
  const steps = settleSteps(activity.steps, at, ({ badge }) => badge === 'BrowserAction')
  const step: BrowserActionStep = {
    label: browserStepLabel({}),
    badge: 'BrowserAction',
    icon: 'globe',
    data: null,
    _isScratchpad: false,
    _isToolCall: false,
    _toolUseId: toolId,
    _scratchpadTabId: null,
    ...newStep(steps, at),
  }
  return change(activity, { steps: appendStep(steps, step) })
}
