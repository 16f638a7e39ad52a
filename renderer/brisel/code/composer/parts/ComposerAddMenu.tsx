import { useTexts } from '../../../../lib/i18n'
import { Icon, IconButton, Menu } from '../../../../ui'
import './composer-parts.css'

interface ComposerAddMenuProps {
  readonly disabled?: boolean
  readonly onAttach: () => void
  readonly planMode: boolean
  /** Missing where the agent cannot plan. */
  readonly onPlanChange?: (planMode: boolean) => void
  /** The mode belongs to the turn that goes on. */
  readonly planDisabled?: boolean
}

/** What a prompt for the coding agent can bring, and whether it asks for a plan first. */
export function ComposerAddMenu(props: ComposerAddMenuProps) {
  const { disabled = false, onAttach, planMode, onPlanChange, planDisabled = false } = props
  const t = useTexts('code')
  return (
    <>
      <Menu
        side="top"
        align="start"
        width={290}
        ariaLabel={t('composerAddMenu.ariaLabel')}
        tooltip={t('composerAddMenu.triggerAriaLabel')}
        trigger={
          <IconButton
            of="plus"
            size="sm"
            iconSize={16}
            tooltip={null}
            label={t('composerAddMenu.triggerAriaLabel')}
            disabled={disabled}
          />
        }
        items={[
          { heading: t('composerAddMenu.heading') },
          onPlanChange && {
            id: 'plan',
            label: t('composerAddMenu.planMode'),
            icon: <Icon of="plan" size={14} />,
            hint: planMode && <Icon of="check" size={12} />,
            role: 'menuitemcheckbox',
            aria: { 'aria-checked': planMode },
            title: planDisabled ? t('composerAddMenu.planUnavailable') : undefined,
            disabled: disabled || planDisabled,
            onClick: () => onPlanChange(!planMode),
          },
          {
            id: 'files',
            label: t('composerAddMenu.files'),
            icon: <Icon of="paperclip" size={14} />,
            disabled,
            onClick: onAttach,
          },
        ]}
      />
      {planMode && (
        <button
          type="button"
          className="plan-chip"
          aria-label={t('composerAddMenu.planOffAriaLabel')}
          title={t('composerAddMenu.planOffAriaLabel')}
          disabled={disabled || planDisabled || !onPlanChange}
          onClick={() => onPlanChange?.(false)}
        >
          <Icon of="plan" size={14} />
          {t('composerAddMenu.plan')}
          <Icon of="close" size={12} />
        </button>
      )}
    </>
  )
}
