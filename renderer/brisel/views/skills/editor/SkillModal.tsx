import { useState } from 'react'
import { sharedTranslator, useTexts } from '../../../../lib/i18n'
import {
  Button,
  FormField,
  Icon,
  Input,
  Modal,
  ModalFooter,
  ModalHeader,
  Textarea,
} from '../../../../ui'
import type { SkillRecord } from '../../../api/skills'
import { useSkillCatalogue } from '../../../components/chat/skill-catalogue'
import { hasCapability } from '../../../lib/shared-items'
import { isOwnShared } from '../../../lib/skills'
import { confirm, type DialogProps } from '../../../state/dialogs'
import { draftOf, isSameForm, saveSkillForm, type SkillForm } from './save-skill'
import { SkillSettings } from './SkillSettings'
import './skill-editor.css'

interface SkillModalProps extends DialogProps {
  /** Null for a new one. */
  readonly skill: SkillRecord | null
}

/** Writes a skill: what it is called, what it is for, and what it tells the agent. */
export function SkillModal({ open, onClose, skill }: SkillModalProps) {
  const t = useTexts('library')
  const { canShare } = useSkillCatalogue()
  const [form, setForm] = useState<SkillForm>(() => draftOf(skill))
  const [isBusy, setIsBusy] = useState(false)
  const change = (part: Partial<SkillForm>) => setForm((before) => ({ ...before, ...part }))
  const offersSharing = skill ? hasCapability(skill, 'canShare') : canShare
  const isComplete = form.label.trim() !== '' && form.declarative.trim() !== ''
  const save = async () => {
    if (isBusy || !isComplete) return
    setIsBusy(true)
    if (await saveSkillForm(form, { skill, offersSharing })) onClose()
    setIsBusy(false)
  }
  const close = async () => {
    if (isSameForm(form, draftOf(skill)) || (await confirmDiscard())) onClose()
  }
  return (
    <Modal
      open={open}
      onClose={() => void close()}
      dismissible={!isBusy}
      width="min(960px, 94vw)"
      height="min(680px, 88vh)"
    >
      <ModalHeader
        title={t(skill ? 'skillModal.editTitle' : 'skillModal.addTitle')}
        subtitle={t('skillModal.subtitle')}
        onClose={() => void close()}
      />
      <div className="skill-editor">
        <div className="skill-editor-texts">
          {skill && isOwnShared(skill) && <p>{t('skillModal.ownSharedChangeNote')}</p>}
          <FormField label={t('skillModal.label')}>
            <Input
              placeholder="weekly-status-report"
              spellCheck={false}
              autoCapitalize="off"
              autoCorrect="off"
              readOnly={skill !== null}
              value={form.label}
              onChange={(label) => change({ label })}
            />
          </FormField>
          <FormField label={t('skillModal.description')}>
            <Textarea
              rows={2}
              placeholder={t('skillModal.descriptionPlaceholder')}
              value={form.description}
              onChange={(description) => change({ description })}
            />
          </FormField>
          <FormField label={t('skillDetail.instructions')} className="skill-editor-instructions">
            <Textarea
              variant="mono"
              placeholder={t('skillModal.instructionsPlaceholder')}
              value={form.declarative}
              onChange={(declarative) => change({ declarative })}
            />
          </FormField>
        </div>
        <SkillSettings {...{ form, change, offersSharing }} isNew={!skill} disabled={isBusy} />
      </div>
      <ModalFooter>
        <Button disabled={isBusy} onClick={() => void close()}>
          {t('skillModal.cancel')}
        </Button>
        <Button variant="primary" busy={isBusy} disabled={!isComplete} onClick={() => void save()}>
          {!skill && !isBusy && <Icon of="plus" size={14} />}
          {t(isBusy ? 'skillCard.saving' : skill ? 'skillModal.save' : 'skillModal.create')}
        </Button>
      </ModalFooter>
    </Modal>
  )
}

function confirmDiscard(): Promise<boolean> {
  const t = sharedTranslator('artifacts')
  return confirm({
    title: t('viewer.closePrompt.unsaved.title'),
    confirmLabel: t('viewer.closePrompt.unsaved.confirmLabel'),
    destructive: true,
  })
}
