import { randomUUID } from 'node:crypto'
import type { PageAnswer, PageElement } from '../../../shared/browser/page'
import { asText, type JsonRecord } from '../../../shared/json'
import type { Stage } from '../agent'
import { mayCommit } from './commits'

/**
 * Lets the person decide on a step that may not be undone, where they want to.
 *
 * @param isFinal the model itself says that the step buys, sends, deletes or submits something
 * @returns why the step is not to be taken, or null
 */
export async function approveStep(
  { browser, ask }: Pick<Stage, 'browser' | 'ask'>,
  step: JsonRecord,
  isFinal: boolean,
): Promise<string | null> {
  if (!browser.asksFirst() || !CAN_COMMIT.includes(asText(step.action))) return null
  const page = await browser.read(0)
  const element = elementOf(page, step)
  if (!isFinal && !mayCommit(step, element)) return null
  const { values } = await ask({
    id: `browser:approve:${browser.id}:${randomUUID()}`,
    prompt: [
      '**Approve this browser step?**',
      'It may buy, send, delete or submit something, and runs only if you approve.',
      `~~~\n${page.url}\n${inOneBlock(wordsFor(step, element))}\n~~~`,
    ].join('\n'),
    options: [
      { value: 'approve', label: 'Approve', detail: 'Take this step once' },
      { value: 'cancel', label: 'Cancel', detail: 'Leave the page as it is' },
    ],
    allowCustom: false,
  })
  if (!values.includes('approve'))
    return 'The person did not approve this step, so nothing was done. Don’t try it another way: say what is left to decide.'
  // People take their time, and numbers begin anew with each page.
  const now = await browser.read(0)
  return now.url === page.url && isSame(elementOf(now, step), element)
    ? null
    : 'The page changed while the person decided, so the step was not taken. Read the page again.'
}

const CAN_COMMIT: readonly string[] = ['click', 'press', 'type', 'drag', 'select']

const elementOf = ({ elements }: PageAnswer, step: JsonRecord) =>
  elements.find(({ id }) => id === step.element)

const isSame = (now: PageElement | undefined, before: PageElement | undefined) =>
  now?.role === before?.role && now?.name === before?.name

function wordsFor(step: JsonRecord, element: PageElement | undefined): string {
  const on = element ? JSON.stringify(element.name || element.role) : 'the page'
  switch (step.action) {
    case 'type':
      return `type ${JSON.stringify(asText(step.text))} into ${on}${step.submit === true ? ' and send it' : ''}`
    case 'press':
      return `press ${asText(step.key)} in ${on}`
    default:
      return `${asText(step.action)} ${on}`
  }
}

/** What a page or a model wrote must not end the block that shows it. The app joins it again. */
const inOneBlock = (words: string) => words.replaceAll(/\s+/g, ' ').replaceAll(/~(?=~)/g, '~\u200B')
