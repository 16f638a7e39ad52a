/*
 * Opens a form around a trigger in which the access of a skill is edited and saved.
 * SkillSharePopover holds whether it is open and whether a save is running; ShareForm holds the
 * edited access and exists only while the popover is open. Whoever may choose the audience gets
 * SkillAudiencePicker, others at most the always-on switch. Saving sends the payload, then closes
 * the popover, or shows the error and leaves the edits in place.
 */
import { useState, type ReactElement } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, Callout, Popover, Tooltip } from '../../../../ui'
import type { SkillRecord } from '../../../api/skills'
import { UpToDateTag } from '../../../components/common/UpToDateTag'
import { alwaysOnBody } from '../../../lib/sharing/audience'
import {
  alwaysOnControl,
  canShareSkill,
  onNewestSkillAccess,
  sameSkillAccess,
  sharedWithOrgOrTeams,
  skillAccessOf,
  skillAccessPayload,
  skillCanEdit,
} from '../../../lib/sharing/skill-access'
import { AlwaysOnSwitch } from './AlwaysOnSwitch'
import { newestAccessOf, saveSkillAccess, useSkillSharing } from './skill-sharing'
import { SkillAudiencePicker } from './SkillAudiencePicker'
import './skill-sharing.css'

interface SkillSharePopoverProps {
  readonly skill: SkillRecord
  readonly trigger: ReactElement
  readonly tooltip: string | null
}

/** Changes who may use a skill. What is not saved is gone when it closes. */
export function SkillSharePopover({ skill, trigger, tooltip }: SkillSharePopoverProps) {
  const t = useTexts('library')
  const [isOpen, setIsOpen] = useState(false)
  // Held here and not in the form, because the popover's own open and close handler depends on it.
  const [isBusy, setIsBusy] = useState(false)
  // The tooltip is taken away while the popover is open, so that the two do not overlap.
  return (
    <Tooltip content={isOpen ? null : tooltip}>
      <span className="skill-share">
        <Popover
          align="end"
          sideOffset={8}
          className="skill-share-popover"
          ariaLabel={t('share.shareNamed', { name: skill.label })}
          trigger={trigger}
          open={isOpen}
          onOpenChange={(next) => {
            // During a save, a press outside or on the trigger changes nothing, so the form is
            // still there to show an error. The form's onClose does not pass through this check.
            if (!isBusy) setIsOpen(next)
          }}
        >
          {isOpen && (
            <ShareForm
              key={skill.label}
              skill={skill}
              isBusy={isBusy}
              setIsBusy={setIsBusy}
              onClose={() => setIsOpen(false)}
            />
          )}
        </Popover>
      </span>
    </Tooltip>
  )
}

interface ShareFormProps {
  readonly skill: SkillRecord
  readonly isBusy: boolean
  readonly setIsBusy: (isBusy: boolean) => void
  readonly onClose: () => void
}

function ShareForm({ skill, isBusy, setIsBusy, onClose }: ShareFormProps) {
  const t = useTexts('library')
  const { capabilities } = useSkillSharing()
  // Read once when the form opens and kept, even if the skill prop is refreshed meanwhile. Saving
  // needs it as the starting point beside the newest access and the edited one.
  const [from] = useState(() => skillAccessOf(skill))
  const [access, setAccess] = useState(from)
  const [isPending, setIsPending] = useState(false)
  const [error, setError] = useState('')
  const canChoose = canShareSkill(skill)
  const saved = skillAccessOf(skill)
  // Measured against the skill as it is now, not as it was on opening. Where the audience is
  // locked, always-on is the one thing that can differ here, so nothing else is compared.
  const isChanged = canChoose
    ? !sameSkillAccess(skillAccessPayload(access), skillAccessPayload(saved))
    : access.alwaysOn !== saved.alwaysOn
  const save = async () => {
    setIsBusy(true)
    setError('')
    try {
      // The order in the array matters: where editing began, what the catalogue says now, what was
      // chosen here. If the catalogue cannot be loaded, newestAccessOf throws and nothing is sent.
      // With a locked audience the payload has the always-on setting alone, and no reload is
      // needed.
      const payload = canChoose
        ? skillAccessPayload(onNewestSkillAccess([from, await newestAccessOf(skill), access]))
        : alwaysOnBody(access.alwaysOn)
      await saveSkillAccess(skill, payload)
      // Closes although isBusy is still true, since this sets the state directly instead of asking
      // onOpenChange.
      onClose()
    } catch (failure) {
      setError(messageOf(failure, t('share.changeFailed')))
    }
    // Reached after success and failure alike, as the catch does not rethrow. Without it the
    // popover could no longer be opened or closed. After a success the form is closing, but the
    // setter belongs to the parent, which stays.
    setIsBusy(false)
  }
  return (
    <>
      <header>
        <h2>{t('share.whoCanUseSkill')}</h2>
        <button type="button" className="link" disabled={isBusy} onClick={onClose}>
          {t('share.dismiss')}
        </button>
      </header>
      {canChoose ? (
        <SkillAudiencePicker
          value={access}
          canEdit={skillCanEdit(skill)}
          onChange={(next, isIncomplete) => {
            setAccess(next)
            setIsPending(isIncomplete)
          }}
        />
      ) : (
        <>
          <p className="skill-share-locked">{t('share.audienceLocked')}</p>
          {sharedWithOrgOrTeams(saved) && (
            <AlwaysOnSwitch
              checked={access.alwaysOn}
              lockReason={alwaysOnControl(skill, capabilities).reason}
              onChange={(alwaysOn) => setAccess({ ...access, alwaysOn })}
            />
          )}
        </>
      )}
      {error && <Callout variant="danger">{error}</Callout>}
      <footer>
        {isChanged ? (
          <Button
            size="sm"
            variant="primary"
            busy={isBusy}
            disabled={isPending}
            onClick={() => void save()}
          >
            {t(isBusy ? 'share.updating' : 'share.update')}
          </Button>
        ) : (
          <UpToDateTag />
        )}
      </footer>
    </>
  )
}
