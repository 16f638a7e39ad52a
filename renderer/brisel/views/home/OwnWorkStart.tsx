import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Tabs, TabsList, TabsPanel, TabsTab } from '../../../ui'
import { useFileChooser } from '../../components/common/use-file-chooser'
import { attachFiles } from '../../state/actions/attachments'
import { OWN_WORK_GROUPS } from '../../lib/task-modes/own-work-jobs'
import './home.css'

interface OwnWorkStartProps {
  readonly onPickJob: (prompt: string) => void
  /** A job is picked, and nothing to do it with is there yet. */
  readonly waitingForMaterial: boolean
}

/** Begins with something of the person's own: a file, a text or a link, and a job if they like. */
export function OwnWorkStart({ onPickJob, waitingForMaterial }: OwnWorkStartProps) {
  const t = useTexts('chat')
  const { chooser, chooseFiles } = useFileChooser((files) => attachFiles('new', files))
  return (
    <section className="own-work">
      <fieldset className="own-work-ways" aria-label={t('ownWork.waysLabel')}>
        {chooser}
        <Button variant="primary" size="lg" onClick={chooseFiles}>
          <Icon of="paperclip" size={14} />
          {t('ownWork.attach')}
        </Button>
        <output>{waitingForMaterial && t('ownWork.needsMaterial')}</output>
        {!waitingForMaterial && <span>{t('ownWork.orPaste')}</span>}
      </fieldset>
      <h2 className="home-heading">{t('ownWork.jobsHeading')}</h2>
      <Tabs defaultValue={OWN_WORK_GROUPS[0].id}>
        <TabsList aria-label={t('ownWork.kindsLabel')}>
          {OWN_WORK_GROUPS.map(({ id }) => (
            <TabsTab key={id} value={id}>
              {t(`ownWork.groups.${id}`)}
            </TabsTab>
          ))}
        </TabsList>
        {OWN_WORK_GROUPS.map(({ id, jobs }) => (
          <TabsPanel key={id} value={id} className="sample-rows">
            {jobs.map(({ prompt }, index) => (
              <button
                key={prompt}
                type="button"
                className="sample"
                onClick={() => onPickJob(prompt)}
              >
                <span>{t(`ownWork.jobs.${id}.${JOB_KEYS[index] ?? '0'}`)}</span>
                <Icon of="chevRight" size={14} />
              </button>
            ))}
          </TabsPanel>
        ))}
      </Tabs>
    </section>
  )
}

const JOB_KEYS = ['0', '1', '2'] as const
