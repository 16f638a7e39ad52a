/** Answers of the chat that people have put on a schedule since the page opened, by their key. */
import { createStore } from '../../../lib/store'

export const scheduledAnswers = createStore<ReadonlySet<string>>(new Set())

export const markScheduled = (answerKey: string): void =>
  scheduledAnswers.set(new Set([...scheduledAnswers.get(), answerKey]))
