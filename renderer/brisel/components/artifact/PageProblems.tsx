/*
 * Shows a warning button with a popover that lists the problems of a page, and announces their
 * number to screen readers. Dismissing hides the list it was given, not later ones, and hands the
 * focus to a neighbouring button.
 */
import { useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, IconButton, Popover } from '../../../ui'
import { problemKind, problemPlace, type PageProblem } from '../../lib/artifacts/page-problems'
import './page-problems.css'

/** What the page reported since it began, until the person has put it away. */
export function PageProblems({ problems }: { readonly problems: readonly PageProblem[] }) {
  const t = useTexts('artifacts')
  const [dismissed, setDismissed] = useState<readonly PageProblem[]>([])
  const trigger = useRef<HTMLButtonElement>(null)
  const count = problems.length
  // Compared by identity: a new array shows the warning again, even with the same content. The
  // caller must therefore keep the same array until something is added.
  const isShown = count > 0 && problems !== dismissed
  const reported = t('previewErrors.reported', { count })
  const dismiss = () => {
    // Has to run before the state changes, while the trigger still stands among its neighbours.
    nextButton(trigger.current)?.focus()
    setDismissed(problems)
  }
  // The output element stays mounted when empty, since screen readers announce a change of text
  // within it.
  return (
    <>
      <output className="unseen">{isShown && reported}</output>
      {isShown && (
        <Popover
          align="end"
          sideOffset={8}
          className="preview-errors"
          ariaLabel={t('previewErrors.title')}
          trigger={
            <IconButton
              ref={trigger}
              of="warning"
              size="sm"
              className="preview-errors-button"
              label={t('previewErrors.ariaLabel', { count })}
              tooltip={t('previewErrors.title')}
            />
          }
        >
          <p className="preview-errors-title">{reported}</p>
          <ul>
            {problems.map((problem) => (
              <ProblemRow
                key={`${problem.message}|${problem.file}|${problem.line}`}
                {...{ problem }}
              />
            ))}
          </ul>
          <footer>
            <Button size="sm" onClick={dismiss}>
              {t('publish.dismiss')}
            </Button>
          </footer>
        </Popover>
      )}
    </>
  )
}

function ProblemRow({ problem }: { readonly problem: PageProblem }) {
  const kind = problemKind(problem)
  const place = problemPlace(problem)
  return (
    <li>
      <p>{problem.message}</p>
      {kind && <p className="preview-errors-second">{kind}</p>}
      {place && (
        <p className="preview-errors-second mono" title={problem.file}>
          {place}
        </p>
      )}
    </li>
  )
}

/** The button that goes would take the focus with it. */
function nextButton(from: HTMLElement | null): HTMLElement | undefined {
  // In document order; empty when there is no trigger.
  const all = [...(from?.parentElement?.querySelectorAll<HTMLElement>('button:enabled') ?? [])]
  const others = all.filter((button) => button !== from)
  // The result is a bit mask, so one bit is tested rather than the whole number.
  const follows = (button: HTMLElement) =>
    from && from.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING
  // Of A, trigger, B, C it takes B; of A, B, trigger, where nothing follows, also B. Alone, the
  // trigger yields undefined and no focus moves.
  return others.find(follows) ?? others.at(-1)
}
