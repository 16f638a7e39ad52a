/*
 * Draws a foldable section of skills and remembers in storage whether it is open. The list is
 * built only while open.
 */
import { useId, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { readStored, writeStored } from '../../../lib/storage'
import { Icon } from '../../../ui'
import type { SkillRecord } from '../../api/skills'
import { SkillItem } from './SkillItem'
import '../../components/collection/collection.css'
import './skills.css'

const OPEN_KEY = 'vekko:skills-builtin-open'

interface BuiltInSkillsProps {
  readonly skills: readonly SkillRecord[]
}

/** Skills that come with the agent. They stay folded until somebody wants to see them. */
export function BuiltInSkills({ skills }: BuiltInSkillsProps) {
  const t = useTexts('library')
  // The function form reads storage on the first render only. Anything but 'true', a missing entry
  // included, means folded.
  const [isOpen, setIsOpen] = useState(() => readStored(OPEN_KEY) === 'true')
  // Links the button to its list. The link is set only while open, since no element has this id
  // when folded.
  const listId = useId()
  const toggle = () => {
    setIsOpen(!isOpen)
    // isOpen still holds the old value here, so both lines use the same new one: from false, the
    // state becomes true and 'true' is written.
    writeStored(OPEN_KEY, String(!isOpen))
  }
  return (
    <section className="collection-section skills" aria-label={t('skillDetail.builtIn')}>
      <button
        type="button"
        className="collection-section-head skills-built-in"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        onClick={toggle}
      >
        <Icon of="cube" size={12} />
        <h2>{t('skillDetail.builtIn')}</h2>
        <span>· {skills.length}</span>
        <Icon of={isOpen ? 'chevUp' : 'chevDown'} size={12} />
      </button>
      {isOpen && (
        <div className="item-rows" id={listId}>
          {skills.map((skill) => (
            <SkillItem key={skill.label} skill={skill} />
          ))}
        </div>
      )}
    </section>
  )
}
