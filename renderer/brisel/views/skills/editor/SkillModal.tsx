/*
 * The dialog in which a skill is written or changed. useSharingOffer works out what the person may
 * choose about its audience, useSkillForm keeps the draft and runs the save, and SkillEditor joins
 * both to the fields. A save can end half done, with the skill stored and its audience refused.
 * The dialog then stays open, shows the reason, and its button tries only the sharing again.
 */
import { useState } from 'react'
import { useKeptForm } from '../../../../lib/drafts/use-kept-form'
import { useTexts } from '../../../../lib/i18n'
import { isTouch } from '../../../../lib/page/touch'
import { Callout, FormField, Input, Textarea } from '../../../../ui'
import type { SkillRecord } from '../../../api/skills'
import { useSkillCatalogue } from '../../../state/data/skill-catalogue'
import { FormDialog } from '../../../components/common/FormDialog'
import { hasCapability } from '../../../lib/shared-items'
import { canShareSkill } from '../../../lib/sharing/skill-access'
import { isOwnShared } from '../../../lib/skills'
import type { DialogProps } from '../../../state/dialogs'
import { useSkillSharing } from '../sharing/skill-sharing'
import { SkillSharingProvider } from '../sharing/SkillSharingProvider'
import {
  draftOf,
  saveSkillForm,
  shareSavedSkill,
  WRITTEN_FIELDS,
  type SharingOffer,
  type SkillForm,
} from './save-skill'
import { SkillSettings } from './SkillSettings'
import './skill-editor.css'

interface SkillModalProps extends DialogProps {
  /** Null for a new one. */
  readonly skill: SkillRecord | null
}

/**
 * The provider has to stand outside SkillEditor, since that component already reads the sharing
 * context through useSharingOffer.
 */
export const SkillModal = (props: SkillModalProps) => (
  <SkillSharingProvider>
    <SkillEditor {...props} />
  </SkillSharingProvider>
)

/** Writes a skill: what it is called, what it is for, and what it tells the agent. */
function SkillEditor({ open, onClose, skill }: SkillModalProps) {
  const t = useTexts('library')
  const offers = useSharingOffer(skill)
  const { form, change, isChanged, isBusy, unshared, canSave, save, end } = useSkillForm(
    skill,
    offers,
    onClose,
  )
  // Set by the audience picker while people are still to be chosen. It blocks the submit button
  // only when the offer is 'audience', as no other offer shows the picker.
  const [isPending, setIsPending] = useState(false)
  return (
    <FormDialog
      open={open}
      width="min(960px, 94vw)"
      height="min(680px, 88vh)"
      title={t(skill ? 'skillModal.editTitle' : 'skillModal.addTitle')}
      subtitle={t('skillModal.subtitle')}
      hasColumns
      isBusy={isBusy}
      unsaved={isChanged && !unshared}
      cancelLabel={t('skillModal.cancel')}
      onClose={end}
      submitLabel={
        isBusy
          ? t('skillCard.saving')
          : t(
              unshared
                ? 'skillModal.retrySharing'
                : skill
                  ? 'skillModal.save'
                  : 'skillModal.create',
            )
      }
      submitIcon={skill || unshared ? undefined : 'plus'}
      canSubmit={canSave && !(offers === 'audience' && isPending)}
      onSubmit={save}
    >
      <div className="skill-editor-columns">
        <div className="skill-editor-texts">
          {skill && isOwnShared(skill) && <p>{t('skillModal.ownSharedChangeNote')}</p>}
          <Texts form={form} change={change} isNew={!skill} />
          {unshared && <Callout variant="danger">{unshared.reason}</Callout>}
        </div>
        <SkillSettings {...{ form, change, offers, skill, setIsPending }} />
      </div>
    </FormDialog>
  )
}

/**
 * The organisation's rules win wherever it is enabled: the answer is then 'audience' or 'nothing',
 * never 'everyone'.
 */
function useSharingOffer(skill: SkillRecord | null): SharingOffer {
  const { canShare } = useSkillCatalogue()
  const { capabilities } = useSkillSharing()
  // A new skill belongs to the person who writes it, so its audience can be chosen without asking
  // canShareSkill.
  if (capabilities.enabled) return !skill || canShareSkill(skill) ? 'audience' : 'nothing'
  // An existing skill is judged by its own capability, a new one by the catalogue's general
  // canShare.
  return (skill ? hasCapability(skill, 'canShare') : canShare) ? 'everyone' : 'nothing'
}

/**
 * What is needed for a second try: the id under which the skill was stored, and the words to show.
 */
interface Unshared {
  readonly id: string
  readonly reason: string
}

function useSkillForm(skill: SkillRecord | null, offers: SharingOffer, onClose: () => void) {
  // The name is part of the draft's key, so each skill has a draft of its own: 'skill Bake' for
  // Bake. New skills have no name yet and share the key 'skill ' between them.
  const { form, change, isChanged, forget } = useKeptForm<SkillForm>(
    `skill ${skill?.label ?? ''}`,
    () => draftOf(skill),
    WRITTEN_FIELDS,
  )
  const [isBusy, setIsBusy] = useState(false)
  const [unshared, setUnshared] = useState<Unshared | null>(null)
  // The name and the instructions are required, and spaces alone do not count. The description may
  // stay empty.
  const canSave = form.label.trim() !== '' && form.declarative.trim() !== ''
  // Runs on cancelling as well as after a save, so the kept draft is dropped in both cases.
  const end = () => {
    forget()
    onClose()
  }
  const save = async () => {
    // Guards against a second submit while the first is still on its way.
    if (isBusy || !canSave) return
    setIsBusy(true)
    // An existing skill keeps its label, whatever the form holds. For a new one ' Bake ' becomes
    // 'Bake'.
    const label = skill?.label ?? form.label.trim()
    // Once the skill is stored, another submit sends the audience alone; creating it a second time
    // would be wrong. Both functions report failure as a result instead of throwing, so the busy
    // state is always cleared below.
    const result = unshared
      ? await shareSavedSkill({ id: unshared.id, label, access: form.access, isNew: !skill })
      : await saveSkillForm(form, { skill, offers })
    setIsBusy(false)
    // A 'refused' result matches neither line: the dialog stays open with everything that was
    // typed, and the person has already been told by a toast.
    if (result.kind === 'saved') end()
    if (result.kind === 'unshared') setUnshared(result)
  }
  return { form, change, isChanged, isBusy, unshared, canSave, save, end }
}

interface TextsProps {
  readonly form: SkillForm
  readonly change: (part: Partial<SkillForm>) => void
  readonly isNew: boolean
}

/**
 * The name can only be typed for a new skill, because it is what an existing one is found by. The
 * focus therefore goes to the description when editing, except on touch devices, where it would
 * bring up the keyboard.
 */
function Texts({ form, change, isNew }: TextsProps) {
  const t = useTexts('library')
  return (
    <>
      <FormField label={t('skillModal.label')}>
        <Input
          placeholder="weekly-status-report"
          spellCheck={false}
          autoCapitalize="off"
          autoCorrect="off"
          readOnly={!isNew}
          value={form.label}
          onChange={(label) => change({ label })}
        />
      </FormField>
      <FormField label={t('skillModal.description')}>
        <Textarea
          rows={2}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the name above can't be changed any more
          autoFocus={!isNew && !isTouch()}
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
    </>
  )
}
