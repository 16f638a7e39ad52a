/*
 * Puts a drafted skill into the chat as a card from which it can be read, downloaded and saved.
 * The catalogue is searched for a skill with the draft's label, and what is found decides whether
 * the draft counts as saved, may be replaced, and can be shared. Saving leads from draft over
 * saving to saved, or back to draft if it fails. Saving and downloading both report in the line
 * under the title, where the status stood.
 */
import { useState } from 'react'
import { useTexts, type Translate } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { Button, Icon, IconButton } from '../../../ui'
import { hasCapability } from '../../lib/shared-items'
import type { SkillStepData } from '../../lib/turn/types'
import { mobileDownloadMessage, saveBlobAs } from '../../state/auth-files'
import { openDialog } from '../../state/dialogs'
import { SkillSharingSelect, type SkillSharing } from './SkillSharingSelect'
import { useSkillCatalogue } from '../../state/data/skill-catalogue'
import { draftLabel, findSkill, isAllKept, isSameSkill, saveSkillDraft } from './save-draft'
import '../chat/artifact/artifact-card.css'
import './skill-card.css'

interface SkillChatCardProps {
  readonly skill: SkillStepData
  readonly projectName: string | null
}

interface Told {
  readonly tone: 'done' | 'failed'
  readonly text: string
}

/** A skill that the agent drafted: the person reads it, and keeps it. */
export function SkillChatCard({ skill, projectName }: SkillChatCardProps) {
  const t = useTexts('library')
  const { skills, catalogueStatus, canShare } = useSkillCatalogue()
  // Nothing leads away from `saved`: after a save the card no longer depends on what the catalogue
  // says.
  const [state, setState] = useState<'draft' | 'saving' | 'saved'>('draft')
  const [told, setTold] = useState<Told | null>(null)
  const [sharing, setSharing] = useState<SkillSharing>('private')
  // Without a match the draft counts as new and can be saved. If the label turns out to be taken
  // after all, `saveSkillDraft` deals with it.
  const known = findSkill(skills, skill)
  const canEdit = !known || hasCapability(known, 'canEdit')
  // An equal skill that the person may not edit does not count here, so the button says read-only
  // and not saved.
  const isSaved = state === 'saved' || (known !== undefined && canEdit && isAllKept(known, skill))
  // Only a new skill gets the choice, because replacing one leaves its sharing as it was.
  const offersSharing = canShare && !known && !isSaved
  // Its name or description may still be new.
  const isKnown = isSaved || (known !== undefined && isSameSkill(known, skill))
  const title = skill.name || skill.slug || t('skillCard.skill')

  const save = async () => {
    // Ends a second click during a save, and one on a skill that may not be replaced.
    if (state !== 'draft' || !canEdit) return
    setState('saving')
    setTold(null)
    try {
      // A match replaces at once only if the catalogue has loaded. Null for `isForEveryone` sends
      // no sharing at all.
      const text = await saveSkillDraft(skill, {
        existing: catalogueStatus === 'loaded' ? known : undefined,
        projectName,
        isForEveryone: offersSharing ? sharing === 'everyone' : null,
      })
      setTold({ tone: 'done', text })
      setState('saved')
    } catch (error) {
      setTold({ tone: 'failed', text: messageOf(error) })
      // The button works again, and the reason stays in view until the next try.
      setState('draft')
    }
  }
  const download = () => setTold(downloadSkill(skill, t))
  const open = () => {
    // The dialog's code is fetched only when somebody opens it.
    const load = async () => (await import('./SkillCardModal')).SkillCardModal
    void openDialog('skill-card', load, { skill, title })
  }
  // An `output` element is a live region, so screen readers tell the outcome. The button can keep
  // the focus when saving disables it.
  return (
    <div className="chat-artifact-card skill-card">
      <Icon of="cube" />
      <div className="grow">
        <button type="button" className="chat-artifact-title cut" title={title} onClick={open}>
          {title}
        </button>
        <output className="chat-artifact-facts cut" data-tone={told?.tone} title={told?.text}>
          {told?.text ?? t(isKnown ? 'skillCard.saved' : 'skillCard.draft')}
        </output>
      </div>
      <div className="chat-artifact-actions">
        <IconButton of="download" size="sm" label={t('skillCard.download')} onClick={download} />
        {offersSharing && (
          <SkillSharingSelect
            size="sm"
            value={sharing}
            disabled={state === 'saving'}
            onChange={setSharing}
          />
        )}
        <Button
          size="sm"
          variant={isSaved ? 'subtle' : 'primary'}
          busy={state === 'saving'}
          disabled={isSaved || !canEdit}
          focusableWhenDisabled
          title={canEdit ? undefined : t('skillCard.noPermission')}
          onClick={() => void save()}
        >
          {t(
            isSaved
              ? 'skillCard.saved'
              : state === 'saving'
                ? 'skillCard.saving'
                : canEdit
                  ? 'skillCard.save'
                  : 'skillCard.readOnly',
          )}
        </Button>
      </div>
    </div>
  )
}

function downloadSkill(skill: SkillStepData, t: Translate<'library'>): Told {
  if (host.isMobileShell) return { tone: 'failed', text: mobileDownloadMessage() }
  try {
    // The other way round than in the dialog: the file prefers `skill_md`, and takes the
    // instructions where that is empty.
    const text = skill.skill_md || skill.instructions
    const file = new Blob([text], { type: 'text/markdown;charset=utf-8' })
    // A draft with the slug `bake` becomes `bake.md`, one without slug and label `skill.md`.
    saveBlobAs(file, `${draftLabel(skill) || 'skill'}.md`)
    return { tone: 'done', text: t('skillCard.downloaded') }
  } catch {
    return { tone: 'failed', text: t('skillCard.downloadFailed') }
  }
}
