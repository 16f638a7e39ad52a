import { textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import type { CodingEvent } from '../../../api/coding/records/events'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { isPlanUpdate, planStepsOf } from '../timeline/readers'
import './timeline.css'

interface PlanProps {
  readonly event: CodingEvent
}

/** The agent's list of steps, each with how it stands. */
export const PlanSteps = ({ event }: PlanProps) => (
  <ul className="plan-steps">
    {planStepsOf(event).map(({ step, status }, place) => (
      // Steps have nothing but their place to tell them apart.
      // oxlint-disable-next-line react/no-array-index-key
      <li key={place} data-status={status}>
        {step}
      </li>
    ))}
  </ul>
)

/** Most models begin their plan with that very word. */
const withoutTitle = (text: string, title: string): string =>
  text.replace(/^\s*#{1,6} +(.+)\n+/, (line, first: string) =>
    first.trim().toLowerCase() === title.toLowerCase() ? '' : line,
  )

/** A plan that the agent proposes. */
export function PlanCard({ event }: PlanProps) {
  const t = useTexts('code')
  const title = event.title || t('timeline.plan.heading')
  const text = withoutTitle(event.text || textOf(event.data['text']), title)
  return (
    <section>
      <h3 className="plan-title">{title}</h3>
      {isPlanUpdate(event) ? (
        <PlanSteps event={event} />
      ) : (
        <MarkdownContent
          text={text || t('timeline.plan.preparing')}
          complete={event.phase === 'completed'}
          enableForms={false}
          animateStreamingWords={false}
        />
      )}
    </section>
  )
}
