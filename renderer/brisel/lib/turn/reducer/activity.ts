import type { TurnActivity, TurnStep } from '../types'

export const createTurnActivity = (): TurnActivity => ({
  responseId: null,
  conversationId: null,
  status: 'pending',
  startedAt: null,
  endedAt: null,
  steps: [],
  currentThought: null,
  bodyText: '',
  bodyIsAnswer: false,
  takeBeforeAnswer: null,
  bodyTextMap: { sourceLength: 0, ranges: [] },
  firstTake: null,
  harness: null,
  error: null,
  errorCode: null,
  assistantMessageId: null,
  userMessageId: null,
  incompleteReason: null,
  figureSources: null,
  answerText: null,
})

/**
 * A copy with some fields changed. Thousands of events make one each: copying by name takes a sixth
 * of the time that spreading so many fields does.
 */
export const change = (from: TurnActivity, changes: Partial<TurnActivity>): TurnActivity =>
  Object.assign<TurnActivity, Partial<TurnActivity>>(
    {
      responseId: from.responseId,
      conversationId: from.conversationId,
      status: from.status,
      startedAt: from.startedAt,
      endedAt: from.endedAt,
      steps: from.steps,
      currentThought: from.currentThought,
      bodyText: from.bodyText,
      bodyIsAnswer: from.bodyIsAnswer,
      takeBeforeAnswer: from.takeBeforeAnswer,
      bodyTextMap: from.bodyTextMap,
      firstTake: from.firstTake,
      harness: from.harness,
      error: from.error,
      errorCode: from.errorCode,
      assistantMessageId: from.assistantMessageId,
      userMessageId: from.userMessageId,
      incompleteReason: from.incompleteReason,
      figureSources: from.figureSources,
      answerText: from.answerText,
    },
    changes,
  )

export const withSteps = (activity: TurnActivity, steps: readonly TurnStep[]): TurnActivity =>
  steps === activity.steps ? activity : change(activity, { steps })

export const addStep = (activity: TurnActivity, step: TurnStep): TurnActivity =>
  change(activity, { steps: appendStep(activity.steps, step) })

/** Several times as fast as spreading a long list into a new one. */
export const appendStep = (steps: readonly TurnStep[], step: TurnStep): readonly TurnStep[] =>
  steps.toSpliced(steps.length, 0, step)
