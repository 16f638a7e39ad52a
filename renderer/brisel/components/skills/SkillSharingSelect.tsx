/*
 * Lets a person choose who can use a skill; the value is held by the parent, and all props but
 * `onChange` go on to the select unchanged.
 */
import { useTexts } from '../../../lib/i18n'
import { Select } from '../../../ui'

/**
 * The type, the options and the keys of their texts follow from this list. `onValueChange` does
 * not: it turns everything except `everyone` into `private`.
 */
const CHOICES = ['private', 'everyone'] as const
export type SkillSharing = (typeof CHOICES)[number]

interface SkillSharingSelectProps {
  readonly value: SkillSharing
  readonly onChange: (sharing: SkillSharing) => void
  readonly disabled?: boolean
  readonly size?: 'md' | 'sm'
  readonly id?: string
  readonly className?: string
}

/** Who can use a skill, where there is no organisation: its owner, or everyone. */
export function SkillSharingSelect({ onChange, ...rest }: SkillSharingSelectProps) {
  const t = useTexts('projects')
  const label = t('messages.skillSharing.label')
  return (
    <Select
      {...rest}
      ariaLabel={label}
      title={label}
      menuMinWidth={300}
      options={CHOICES.map((value) => ({
        value,
        label: t(`messages.skillSharing.${value}.label`),
        description: t(`messages.skillSharing.${value}.description`),
      }))}
      onValueChange={(next) => onChange(next === 'everyone' ? 'everyone' : 'private')}
    />
  )
}
