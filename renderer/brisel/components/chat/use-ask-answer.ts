/*
 * Carries a person's answer to a question from the chat to the API, with an extra stop for browser
 * approvals. `send` first lets `tellBrowser` confirm or decline the browser step, then submits the
 * answer and hands the result to `hearAnswer`. A failed confirmation ends the run before anything
 * is submitted, while a failed decline does not. The `busy` state shuts out a second send while
 * one is under way.
 */
import { useState } from 'react'
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { approveBrowserStep, declineBrowserStep } from '../../api/browse'
import { refusalStatus } from '../../api/core'
import { submitAnswer } from '../../api/turns'
import { confirmBrowserApproval, parseApprovalId } from '../../lib/turn/browser-approvals'
import type { AskUserRequest } from '../../lib/turn/types'
import { hearAnswer } from '../../state/actions/chat'

export type GivenAnswer = { readonly values: readonly string[] } | { readonly skipped: true }

/** What the calls of the API answer; a test gives its own. */
export interface AnswerCalls {
  readonly isWeb: boolean
  readonly submit: (
    conversationId: string,
    questionId: string,
    answer: GivenAnswer,
  ) => Promise<{ readonly status?: string }>
  readonly approve: typeof approveBrowserStep
  readonly decline: typeof declineBrowserStep
}
const CALLS: AnswerCalls = {
  isWeb: host.isWeb,
  submit: submitAnswer,
  approve: approveBrowserStep,
  decline: declineBrowserStep,
}

export interface AskTarget {
  readonly question: AskUserRequest
  readonly conversationId: string
  readonly isClosed: boolean
}

/**
 * Only the single value counts: `['approve']` is an approval, while `['approve', 'x']`, an empty
 * list and a skip all go down the decline path.
 */
const isApproval = (answer: GivenAnswer): boolean =>
  'values' in answer && answer.values.length === 1 && answer.values[0] === 'approve'

function noteDeclineFailure(error: unknown): void {
  // A 404 goes unrecorded; other failures leave a warning, and none of them reach the caller.
  if (refusalStatus(error) === 404) return
  const event = 'browser_decline_failed'
  diagnostic('renderer.brisel.lib.browserApproval', 'WARNING', event, error)
}

/** Sends the answer to a question. It stays busy until the answer comes back with the turn. */
export function useAskAnswer(target: AskTarget, calls: AnswerCalls = CALLS) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const [notFound, setNotFound] = useState(false)
  // Remembers the step the browser has already confirmed. When the submit after it is rejected and
  // the person sends again, the confirmation is not repeated.
  const [approvedId, setApprovedId] = useState<string | null>(null)
  const { question, conversationId, isClosed } = target
  const questionId = question.question_id

  /** In a hosted page the browser itself hears of it first. Answers why that failed, if it did. */
  const tellBrowser = async (answer: GivenAnswer): Promise<string | null> => {
    if (!calls.isWeb || !questionId.startsWith('browser:approve:')) return null
    const ids = parseApprovalId(questionId)
    if (isApproval(answer)) {
      // An approval without readable ids cannot be confirmed, so it stops here with a message. A
      // decline goes on without them.
      if (!ids) return sharedTranslator('projects')('messages.browserApproval.unreadable')
      if (ids.pendingId === approvedId) return null
      const told = await confirmBrowserApproval(ids, calls.approve)
      if (!told.ok) return told.message
      setApprovedId(ids.pendingId)
      return null
    }
    setApprovedId(null)
    // The answer matters more than whether the browser heard of it.
    if (ids) await calls.decline(ids.sessionId, ids.pendingId).catch(noteDeclineFailure)
    return null
  }

  const send = async (answer: GivenAnswer): Promise<void> => {
    if (isClosed || busy) return
    setBusy(true)
    const refusal = await tellBrowser(answer)
    // Null alone means go on. Releasing `busy` here lets the person try again.
    if (refusal !== null) {
      setError(refusal)
      setBusy(false)
      return
    }
    setError('')
    const result = await calls.submit(conversationId, questionId, answer)
    // Other results leave `busy` set, `not_found` included; the caller can release it through the
    // returned `setBusy`.
    if (result.status === 'error' || result.status === 'rejected') setBusy(false)
    if (result.status === 'not_found') setNotFound(true)
    hearAnswer(result, conversationId, questionId)
  }
  return { busy, setBusy, error, notFound, send }
}
