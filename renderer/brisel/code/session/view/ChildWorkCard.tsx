/*
 * Shows a helper's work as a small card with a mark, a name and how it stands. The state is worked
 * out from the event's phase and the status in its data, and picks both the mark and the words.
 */
import { textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { Icon, Spinner } from '../../../../ui'
import type { CodingEvent } from '../../../api/coding/records/events'
import './timeline.css'
import '../../../components/chat/steps/steps.css'

type State = 'working' | 'stopped' | 'done'

function stateOf({ phase, data }: CodingEvent): State {
  // The status in the data goes before the phase, which stands in only where the status is empty.
  const word = textOf(data['status']) || (phase ?? '')
  // A phase of started or progress decides by itself. Otherwise the word does, so a completed
  // event whose status is inProgress still counts as working.
  if (phase === 'started' || phase === 'progress' || /running|progress/i.test(word)) {
    return 'working'
  }
  return phase === 'failed' || /failed|error/i.test(word) ? 'stopped' : 'done'
}

/**
 * Takes the first text that is not empty and does not repeat the title: a description equal to the
 * title gives way to the prompt.
 */
const descriptionOf = ({ title, data }: CodingEvent): string =>
  [data['description'], data['prompt'], data['message']]
    .map(textOf)
    .find((text) => text !== '' && text !== title) ?? ''

/** Work that the agent has given to a helper. */
export function ChildWorkCard({ event }: { readonly event: CodingEvent }) {
  const t = useTexts('code')
  const state = stateOf(event)
  const description = descriptionOf(event)
  return (
    <section className="child-work" aria-label={t('timeline.childWork.ariaLabel')}>
      <span className="log-mark">
        {state === 'working' ? (
          <Spinner />
        ) : (
          <Icon of={state === 'done' ? 'check' : 'close'} size={12} />
        )}
      </span>
      <p>
        <b>{event.title || t('timeline.childWork.worker')}</b>{' '}
        <span className="child-work-fact">{t('timeline.childWork.label')}</span>
      </p>
      <span className="child-work-fact">{t(`timeline.childWork.${state}`)}</span>
      {description && <p className="child-work-description">{description}</p>}
    </section>
  )
}
