import { useId, useState, type ReactNode } from 'react'
import { cx, Icon, Switch } from '../../../../ui'
import './layout.css'

interface SettingsSectionCardProps {
  readonly title: ReactNode
  readonly description?: ReactNode
  readonly collapsible?: boolean
  readonly defaultCollapsed?: boolean
  /** Beside the title. */
  readonly aside?: ReactNode
  readonly id?: string
  readonly className?: string
  readonly children?: ReactNode
}

/** What belongs together: a title over a rule, and rows. */
export function SettingsSectionCard(props: SettingsSectionCardProps) {
  const { title, description, collapsible = false, defaultCollapsed = false, aside } = props
  const [isOpen, setIsOpen] = useState(!defaultCollapsed)
  return (
    <section id={props.id} className={cx('settings-section', props.className)}>
      <header className="settings-title">
        <div className="grow">
          <h2>
            {collapsible ? (
              <button
                type="button"
                className="fold-title"
                aria-expanded={isOpen}
                onClick={() => setIsOpen(!isOpen)}
              >
                {title}
                <Icon of="chevRight" />
              </button>
            ) : (
              title
            )}
          </h2>
          {isOpen && description && <p>{description}</p>}
        </div>
        {aside}
      </header>
      {isOpen && props.children}
    </section>
  )
}

interface SettingsRowProps {
  readonly title: ReactNode
  readonly subtitle?: ReactNode
  readonly subtitleId?: string
  readonly notice?: ReactNode
  /** A wider column beside the words, whose controls begin on an edge of their own. */
  readonly wide?: boolean
  /** The control is small enough to stay beside the words in a narrow window. */
  readonly beside?: boolean
  readonly id?: string
  readonly className?: string
  readonly children?: ReactNode
}

/** One setting: what it is, and the control for it. */
export const SettingsRow = (props: SettingsRowProps) => (
  <div
    id={props.id}
    className={cx('setting', props.wide && 'wide', props.beside && 'beside', props.className)}
  >
    <div className="setting-words">
      <h3>{props.title}</h3>
      {props.subtitle && (
        <p className="setting-sub" id={props.subtitleId}>
          {props.subtitle}
        </p>
      )}
      {props.notice}
    </div>
    {props.children && <div className="setting-control">{props.children}</div>}
  </div>
)

interface SwitchRowProps extends Omit<SettingsRowProps, 'wide' | 'beside' | 'subtitleId'> {
  /** For those who hear the page, where the title alone doesn't do. */
  readonly label?: string
  readonly checked: boolean
  readonly disabled?: boolean
  readonly onChange: (checked: boolean) => void
}

export function SwitchRow({
  checked,
  disabled,
  onChange,
  label,
  children,
  ...row
}: SwitchRowProps) {
  const [title, subtitle] = [useId(), useId()]
  return (
    <SettingsRow {...row} beside title={<span id={title}>{row.title}</span>} subtitleId={subtitle}>
      <Switch
        aria-label={label}
        aria-labelledby={label ? undefined : title}
        aria-describedby={row.subtitle ? subtitle : undefined}
        checked={checked}
        disabled={disabled}
        onCheckedChange={onChange}
      />
      {children}
    </SettingsRow>
  )
}
