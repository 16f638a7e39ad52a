/*
 * Shows the four fields of a skill and reports each edit as an object with just the field that
 * changed. It holds no state: the editor above merges each part into its draft and passes the
 * whole form down again.
 */
import { useTexts } from '../../../../lib/i18n'
import { FormField, Input, Textarea } from '../../../../ui'
import { SettingToggleRow } from '../../../components/common/SettingToggleRow'
import '../code-skills.css'

/**
 * The editor uses this shape for its draft, for merging and for what it sends, so a new field has
 * to be added in its EMPTY form as well.
 */
export interface SkillForm {
  readonly name: string
  readonly description: string
  readonly instructions: string
  readonly enabled: boolean
}

interface SkillFieldsProps {
  readonly form: SkillForm
  /**
   * Gets the changed field alone, such as { name: 'Review' }. The receiver has to keep the others.
   */
  readonly onChange: (fields: Partial<SkillForm>) => void
  /** It is kept to some projects, and stays so. */
  readonly isRestricted: boolean
}

/** What makes a skill: how it is called, when it is of use, and what to do then. */
export function SkillFields({ form, onChange, isRestricted }: SkillFieldsProps) {
  const t = useTexts('code')
  // The length limits count UTF-16 units, not bytes. Instructions of 100,000 "é" fit the field's
  // 120,000 but take 200,000 bytes, so the editor still measures them before saving.
  return (
    <>
      <FormField label={t('personalSkill.fields.name')}>
        <Input
          // The first thing to fill in.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          maxLength={120}
          placeholder={t('personalSkill.fields.namePlaceholder')}
          value={form.name}
          onChange={(name) => onChange({ name })}
        />
      </FormField>
      <FormField
        label={t('personalSkill.fields.description')}
        help={t('personalSkill.fields.descriptionHelp')}
      >
        <Input
          maxLength={1024}
          placeholder={t('personalSkill.fields.descriptionPlaceholder')}
          value={form.description}
          onChange={(description) => onChange({ description })}
        />
      </FormField>
      <FormField
        label={t('personalSkill.fields.instructions')}
        help={t('personalSkill.fields.instructionsHelp')}
      >
        <Textarea
          variant="mono"
          rows={9}
          maxLength={120_000}
          placeholder={t('personalSkill.fields.instructionsPlaceholder')}
          value={form.instructions}
          onChange={(instructions) => onChange({ instructions })}
        />
      </FormField>
      <SettingToggleRow
        label={t('personalSkill.fields.available')}
        hint={t(`personalSkill.fields.${isRestricted ? 'keepRestrictions' : 'availableHint'}`)}
        checked={form.enabled}
        onChange={(enabled) => onChange({ enabled })}
      />
    </>
  )
}
