/** What the agent made or asks: artifacts, skills, connectors, browsers and questions. */
import {
  asList,
  asRecord,
  isRecord,
  type JsonRecord,
  textOf,
  textsOf,
} from '../../../../../shared/json'
import { sharedTranslator } from '../../../../lib/i18n'
import { plainName } from '../../../../../shared/text/plain-name'
import type {
  ArtifactStep,
  AskUserAnswer,
  AskUserOption,
  AskUserStep,
  BrowserStep,
  ConnectorStep,
  SkillStep,
  TurnActivity,
  TurnStreamEvent,
} from '../types'
import { addStep, appendStep, change } from './activity'
import { CLEARED_FIRST_TAKE } from './body'
import { patchStep, settleToolProgress } from './steps'

/**
 * A step that is finished the moment it appears, so it starts and ends at the same time. Spread it
 * first: `askUser` replaces its status and end time with those of an open question.
 */
const completedAt = (at: number) => ({
  status: 'completed' as const,
  startedAt: at,
  completedAt: at,
  output: null,
  result: null,
})

export function addArtifact(
  activity: TurnActivity,
  event: TurnStreamEvent,
  at: number,
): TurnActivity {
  const { steps } = activity
  const artifact = asRecord(event.artifact)
  const field = (name: string): string => textOf(artifact[name])
  const path = field('file_path') || field('path')
  const slug = field('slug')
  const key = slug || path
  // The same slug or path again returns the same activity, so a repeated event adds no second
  // step. An empty key is not compared: artifacts with neither slug nor path are each added.
  if (key !== '' && steps.some(({ _artifactKey }) => _artifactKey === key)) return activity
  const title =
    plainName(field('title')) ||
    slug ||
    sharedTranslator('projects')('messages.responseStream.artifact')
  // Without a slug the id is made from the place in the list: after 4 steps it is `artifact-5`. In
  // `data` the raw artifact is spread first, so that the fields read as text below it win, while
  // fields not named here pass through unchanged.
  const step: ArtifactStep = {
    ...completedAt(at),
    id: `artifact-${slug || steps.length + 1}`,
    label: title,
    badge: 'Artifact',
    icon: 'sparkle',
    data: {
      ...artifact,
      title,
      file_path: path,
      path,
      ext: field('ext'),
      action: field('type') || 'artifact',
      id: field('id'),
      slug,
      publishedUrl: field('publishedUrl'),
      projectId: field('projectId'),
      projectName: field('projectName'),
      serveUrl: field('serveUrl'),
    },
    _artifactKey: key,
  }
  return addStep(activity, step)
}

export function addSkill(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const { steps } = activity
  const skill = asRecord(event.skill)
  const field = (name: string): string => textOf(skill[name])
  const slug = field('slug')
  // A skill without a slug is told apart by its label, then by its name. The key is compared as it
  // stands, so a skill that comes once with a slug and once without it counts as two.
  const key = slug || field('label') || field('name')
  if (key !== '' && steps.some(({ _skillKey }) => _skillKey === key)) return activity
  const name =
    field('name') || slug || sharedTranslator('projects')('messages.responseStream.skill')
  // `projects` is set only when the event brings a list. Readers can thus tell a skill with an
  // empty list from one whose projects were not told.
  const step: SkillStep = {
    ...completedAt(at),
    id: `skill-${slug || steps.length + 1}`,
    label: name,
    badge: 'Skill',
    icon: 'cube',
    data: {
      slug,
      label: field('label') || slug,
      name,
      description: field('description'),
      instructions: field('instructions'),
      skill_md: field('skill_md'),
      files: asList(skill.files),
      ...(Array.isArray(skill.projects) && { projects: skill.projects }),
    },
    _skillKey: key,
  }
  return addStep(activity, step)
}

export function addConnector(
  activity: TurnActivity,
  event: TurnStreamEvent,
  at: number,
): TurnActivity {
  const connector = asRecord(event.connector)
  const id = textOf(connector.connector_id)
  // Unlike an artifact or a skill, a connector without an id is dropped, because the id is both
  // its key and part of its step id.
  if (id === '' || activity.steps.some(({ _connectorKey }) => _connectorKey === id)) return activity
  const step: ConnectorStep = {
    ...completedAt(at),
    id: `connector-${id}`,
    label: textOf(connector.label) || id,
    badge: 'Connector',
    icon: 'link',
    data: connector,
    _connectorKey: id,
  }
  return addStep(activity, step)
}

/**
 * Takes 1 to 64 letters, digits, underscores or hyphens. Anything else, an empty text included,
 * makes `openBrowser` ignore the event.
 */
export const isBrowserSessionId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value)

export function openBrowser(
  activity: TurnActivity,
  event: TurnStreamEvent,
  at: number,
): TurnActivity {
  const { session_id: sessionId } = event
  if (!isBrowserSessionId(sessionId)) return activity
  // Browser steps have no key field of their own, so a session that was already opened is found by
  // badge and session id. The badge check also narrows the type of `data`.
  const isOpen = activity.steps.some(
    (step) => step.badge === 'Browser' && step.data.sessionId === sessionId,
  )
  if (isOpen) return activity
  const step: BrowserStep = {
    ...completedAt(at),
    id: `browser-${sessionId}`,
    label: sharedTranslator('projects')('messages.browserSession.opened'),
    badge: 'Browser',
    icon: 'globe',
    data: { sessionId },
    _isScratchpad: false,
    _scratchpadTabId: null,
  }
  return addStep(activity, step)
}

// --- Questions ------------------------------------------------------------------------------

const isOption = (value: unknown): value is AskUserOption & JsonRecord =>
  isRecord(value) && typeof value.value === 'string'

export function askUser(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const id = textOf(event.question_id)
  if (id === '' || activity.steps.some(({ _questionKey }) => _questionKey === id)) return activity
  // The question stays in progress until `answerQuestion` completes it. Missing fields get
  // defaults: any `select` but 'many' means one choice, custom answers are allowed unless the
  // event says false, and options without a text `value` are left out.
  const step: AskUserStep = {
    ...completedAt(at),
    id: `question-${id}`,
    label: sharedTranslator('projects')('messages.responseStream.questionForYou'),
    badge: 'AskUser',
    icon: 'question',
    status: 'in_progress',
    completedAt: null,
    data: {
      question_id: id,
      prompt: textOf(event.prompt),
      options: asList(event.options).filter(isOption),
      select: event.select === 'many' ? 'many' : 'one',
      allow_custom: event.allow_custom !== false,
      timeout_s: typeof event.timeout_s === 'number' ? event.timeout_s : null,
      held_at_ms: Number.isFinite(event.at_ms) ? (event.at_ms ?? null) : null,
      answer: null,
    },
    _questionKey: id,
  }
  // No tool id is passed, so the running progress lines of all tools end before the question is
  // added.
  const steps = appendStep(settleToolProgress(activity.steps, at), step)
  return change(activity, { firstTake: CLEARED_FIRST_TAKE, steps })
}

export function answerQuestion(
  activity: TurnActivity,
  event: TurnStreamEvent,
  at: number,
): TurnActivity {
  const question = activity.steps.find(
    (step): step is AskUserStep =>
      step.badge === 'AskUser' && step.data.question_id === event.question_id,
  )
  // An answer to a question that is not in the list changes nothing.
  if (!question) return activity
  const answer: AskUserAnswer = {
    status: textOf(event.status) || 'answered',
    values: textsOf(event.values),
    text: textOf(event.text),
  }
  // `patchStep` replaces whole fields, so the old data is copied in; otherwise the prompt and the
  // options would be lost with the answer.
  const data = { ...question.data, answer }
  const steps = patchStep(activity.steps, question, { status: 'completed', completedAt: at, data })
  return change(activity, { steps })
}
