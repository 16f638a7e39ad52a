/*
 * Shows the whole text of a drafted skill in a dialog, rendered as Markdown under its title and
 * description.
 */
import { useTexts } from '../../../lib/i18n'
import { Modal, ModalBody, ModalHeader } from '../../../ui'
import type { SkillStepData } from '../../lib/turn/types'
import type { DialogProps } from '../../state/dialogs'
import { MarkdownContent } from '../markdown/MarkdownContent'
import './skill-card.css'

interface SkillCardModalProps extends DialogProps {
  readonly skill: SkillStepData
  /**
   * Worked out by whoever opens the dialog, since a draft may have no name.
   */
  readonly title: string
}

/** All that a drafted skill tells the agent. */
export function SkillCardModal({ skill, title, open, onClose }: SkillCardModalProps) {
  const t = useTexts('library')
  // Drops whatever the modal passes along, so `onClose` is called without a value.
  const close = () => onClose()
  // The instructions are preferred, then `skill_md`; a note stands there if both are empty.
  return (
    <Modal
      open={open}
      onClose={close}
      labelledBy="skill-card-modal-title"
      width="min(640px, 92vw)"
      maxHeight="min(720px, 88vh)"
    >
      <ModalHeader
        id="skill-card-modal-title"
        title={title}
        subtitle={skill.description}
        onClose={close}
      />
      <ModalBody>
        <div className="skill-card-text">
          <MarkdownContent
            id={`skill-card-${skill.label}`}
            text={skill.instructions || skill.skill_md || t('skillCard.noContent')}
          />
        </div>
      </ModalBody>
    </Modal>
  )
}
