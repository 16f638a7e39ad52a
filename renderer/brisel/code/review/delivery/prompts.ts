/** What the agent is asked to do for a pull request. It reads English in every language of the page. */
import type { DeliveryItem, PullRequestCheck, ReviewComment } from './records'

type Annotation = PullRequestCheck['annotations'][number]

export const placeOf = (path: string, line?: number): string => (line ? `${path}:${line}` : path)

/**
 * `||` lets the message stand in for an empty title as well: `a.ts:3: No`.
 */
const evidenceOf = ({ path, start_line: line, title, message }: Annotation): string =>
  `${placeOf(path, line)}: ${title || message}`

const urlOf = ({ external_url: url = '' }: DeliveryItem): string => url

/**
 * The only one of these prompts that carries the evidence along, one line for the detail and one
 * for each annotation.
 */
export function fixFailingCheckPrompt(item: DeliveryItem, check: PullRequestCheck): string {
  const task = `Fix the failing GitHub check “${check.name}” on ${urlOf(item)}. Use the failure evidence below, reproduce it locally where possible, make the smallest correct change in this isolated task workspace, and rerun the relevant verification. Do not publish or merge anything.`
  // An empty or missing detail leaves no blank line behind. If nothing remains, the heading is
  // left out, too.
  const evidence = [check.detail, ...check.annotations.map(evidenceOf)].filter(Boolean)
  return evidence.length > 0 ? [task, '', 'Failure evidence:', ...evidence].join('\n') : task
}

/**
 * A comment without a path is about the whole pull request. One without words, such as a bare
 * approval, is quoted by its state.
 */
export function reviewThreadPrompt(item: DeliveryItem, comment: ReviewComment): string {
  const { body, state, path, line } = comment
  const place = path ? placeOf(path, line) : 'the pull request'
  return `Address this review thread on ${urlOf(item)}: “${body || state}” (${place}). Inspect the surrounding code, make the appropriate change in this isolated task workspace, run the relevant verification, and explain the resolution. Do not resolve the thread, publish, or merge anything.`
}

/**
 * Names no single thread, so the agent has to read the review on GitHub itself.
 */
export const addressFeedbackPrompt = (item: DeliveryItem): string =>
  `Address the unresolved review feedback on ${urlOf(item)}. Inspect the review on GitHub, make the appropriate changes in this isolated task workspace, run the relevant checks, and summarize what changed. Do not publish or merge anything.`

/**
 * Covers all failing checks at once and, unlike the prompt for one check, sends the agent to
 * GitHub for the details.
 */
export const fixChecksPrompt = (item: DeliveryItem): string =>
  `Fix the failing GitHub checks on ${urlOf(item)}. Inspect the check details on GitHub, reproduce the failures locally where possible, make the smallest correct changes in this isolated task workspace, and rerun verification. Do not publish or merge anything.`
