/*
 * Shows one source of skills with its branch, revision, counts and a pending update, and lets a
 * person check for updates or apply one. The source from the props only starts the local state;
 * each successful check or update replaces it with the server's reply, so the dialog stays open
 * and shows the new state. The opener hears of such a change through onChanged, not through a
 * closing value. One act serves the footer's requests, so they share one busy state and one error.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Button, Callout, Icon, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { SkillSource } from '../../../api/coding/records/skills'
import type { DialogProps } from '../../../state/dialogs'
import { openRepositoryLink } from '../../links/web-links'
import { DiffPatchView } from '../../session/diffs/DiffPatchView'
import { useRevision } from './revision'
import '../code-skills.css'

interface SkillSourceDetailDialogProps extends DialogProps {
  readonly source: SkillSource
  /**
   * Called after each successful check or update while the dialog is still open, so it may be
   * called several times or not at all.
   */
  readonly onChanged: () => void
}

/** Where a team's skills come from, and what is new there. */
export function SkillSourceDetailDialog(props: SkillSourceDetailDialogProps) {
  const { open, onClose, onChanged } = props
  const t = useTexts('code')
  // Shortens to eight characters: 'a1b2c3d4e5f6' reads 'a1b2c3d4'. A missing or empty revision
  // gets the text for unversioned.
  const revision = useRevision()
  // Later values of props.source are ignored; from here on the replies to the person's own
  // requests count.
  const [source, setSource] = useState(props.source)
  const { isBusy, error, run } = useAct()
  // Drops whatever arguments a click or the modal hands over, so that no event is passed on as a
  // closing value.
  const close = () => onClose()
  // The API functions arrive here detached from codingApi and are called plainly, so they must
  // work without their object as this.
  const change = (ask: (id: string) => Promise<SkillSource>) =>
    void run(async () => {
      // A rejected request skips both steps: the last good source stays on show and the opener is
      // not told of a change.
      setSource(await ask(source.id))
      onChanged()
    }, t('skills.errors.updateSource'))
  // An error of the latest act hides the one recorded on the source; that one shows again once the
  // act's error is empty.
  const problem = error || source.error
  const projects = source.enabled_project_count
  return (
    <Modal open={open} onClose={close} width="min(640px, 92vw)" dismissible={!isBusy}>
      <ModalHeader
        title={source.name || t('skills.source.fallbackTitle')}
        subtitle={<code>{[source.branch, revision(source.current_revision)].join(' · ')}</code>}
        onClose={close}
      />
      <ModalBody>
        <div className="skill-origin">
          <dl>
            <dt>{t('skills.source.repository')}</dt>
            <dd>{source.repository}</dd>
          </dl>
          <p className="skill-origin-counts">
            <span>
              <b>{source.item_count}</b>{' '}
              {t('skills.source.itemsUnit', { count: source.item_count })}
            </span>
            <span>
              <b>{projects}</b> {t('skills.source.projectsUnit', { count: projects })}
            </span>
          </p>
          {problem && <Callout variant="danger">{problem}</Callout>}
          {source.update_available && (
            <section>
              <h3>
                {t('skills.updateAvailable')}
                <code>
                  {[source.current_revision, source.available_revision].map(revision).join(' → ')}
                </code>
              </h3>
              {source.diff && <DiffPatchView patch={source.diff} />}
            </section>
          )}
        </div>
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={isBusy} onClick={close}>
            {t('skills.close')}
          </Button>
        }
      >
        <Button
          disabled={isBusy}
          onClick={() =>
            void run(() => openRepositoryLink(source.repository), t('skills.errors.openRepository'))
          }
        >
          {t('skills.source.openRepository')}
        </Button>
        <Button busy={isBusy} onClick={() => change(codingApi.refreshSkillSource)}>
          <Icon of="refresh" size={14} />
          {t('skills.source.checkUpdates')}
        </Button>
        {source.update_available && (
          <Button
            variant="primary"
            disabled={isBusy}
            onClick={() => change(codingApi.applySkillSource)}
          >
            {t('skills.source.update')}
          </Button>
        )}
      </ModalFooter>
    </Modal>
  )
}
