import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import { sampleLabel, type TaskMode } from '../../lib/task-modes/task-modes'
import '../../components/composer/task-mode-pills.css'
import './home.css'

interface SamplePromptsProps {
  readonly mode: TaskMode
  readonly onPick: (prompt: string) => void
}

/** Tasks to begin with. What is picked can still be changed before it is sent. */
export function SamplePrompts({ mode, onPick }: SamplePromptsProps) {
  const t = useTexts('chat')
  const areCards = mode.samplesVariant === 'cards'
  return (
    <section className="samples" aria-label={t('taskModes.samplePrompts')}>
      {areCards && <h2 className="home-heading">{t('taskModes.samplePrompts')}</h2>}
      <div className={areCards ? 'sample-cards' : 'sample-rows'}>
        {mode.samples.map((sample, index) => (
          <button
            key={sample.label}
            type="button"
            className="sample comes-in"
            style={{ animationDelay: `${index * 20}ms` }}
            onClick={() => onPick(sample.prompt)}
          >
            <span>{sampleLabel(sample)}</span>
            <Icon of={areCards ? 'arrowUpRight' : 'chevRight'} size={14} />
          </button>
        ))}
      </div>
    </section>
  )
}
