/*
 * Lets somebody choose who may open an artifact and fill in what that choice needs: a password, or
 * a list of recipients. The whole form lives with the caller as one AccessForm, and each change
 * sends back a full copy with only the touched parts replaced. Changing the mode therefore leaves
 * the password and the recipients in place. The options depend on whether an organisation is there
 * and whether a website is possible.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { IconButton, Input } from '../../../../ui'
import { accessFormValid, type AccessForm } from '../../../lib/sharing/access-form'
import type { ShareAudience } from '../../../lib/sharing/audience'
import { orgShareBlockedHint } from '../../../lib/sharing/capabilities'
import { parseEmailList } from '../../../lib/sharing/emails'
import { ACCESS_CARDS } from '../../../lib/sharing/share-state'
import type { OrgSharingBundle } from '../../../state/people/org-sharing'
import { RecipientPicker } from '../picker/RecipientPicker'
import {
  orgAccessOption,
  privateAccessOption,
  specificAccessOption,
  type AccessModeOption,
} from './access-options'
import { AccessModeDropdown } from './AccessModeDropdown'
import './access.css'

interface AccessModeEditorProps {
  readonly value: AccessForm
  readonly onChange: (value: AccessForm) => void
  /** Only where an organisation lets its people share by team and name. */
  readonly sharing: OrgSharingBundle | null
  readonly ariaLabel: string
  /** Whether it can become a website of its own. */
  readonly website?: boolean
  /** Enter in the password. */
  readonly onSubmit?: () => void
  readonly chosenDesc?: string
  /** False where only the audience is chosen here. */
  readonly showEditor?: boolean
}

/**
 * Builds the choices in the order they are shown. The organisation choice appears only with a
 * sharing bundle, and may be locked with a hint; without a bundle, the specific choice takes its
 * words from ACCESS_CARDS instead.
 */
function optionsFor(
  sharing: OrgSharingBundle | null,
  hasWebsite: boolean,
): readonly AccessModeOption[] {
  // Copies just the fields an option needs, so nothing else a card definition holds gets into it.
  const card = (
    value: ShareAudience,
    { icon, title, desc }: ReturnType<(typeof ACCESS_CARDS)[keyof typeof ACCESS_CARDS]>,
  ): AccessModeOption => ({ value, icon, title, desc })
  return [
    privateAccessOption('artifact'),
    ...(sharing
      ? [
          orgAccessOption(sharing.orgName, orgShareBlockedHint(sharing.capabilities, 'artifact')),
          specificAccessOption('artifact'),
        ]
      : [card('specific', ACCESS_CARDS.specificPeople())]),
    card('password', ACCESS_CARDS.password()),
    card('public', ACCESS_CARDS.public()),
    ...(hasWebsite ? [card('website', ACCESS_CARDS.website())] : []),
  ]
}

/** Who may open an artifact. Nothing that was typed is lost by looking at another choice. */
export function AccessModeEditor(props: AccessModeEditorProps) {
  const { value, onChange, sharing, website = false, showEditor = true } = props
  // The website choice stays while it is the current mode, even if the caller does not offer it;
  // otherwise the dropdown would find no chosen option to show.
  const options = optionsFor(sharing, website || value.mode === 'website')
  return (
    <AccessModeDropdown
      ariaLabel={props.ariaLabel}
      value={value.mode}
      options={options}
      chosenDesc={props.chosenDesc}
      onValueChange={(mode) => onChange({ ...value, mode })}
    >
      {showEditor && value.mode === 'password' && <PasswordField {...props} />}
      {showEditor && value.mode === 'specific' && (
        <People value={value} onChange={onChange} sharing={sharing} />
      )}
    </AccessModeDropdown>
  )
}

/**
 * One shared list, so that its identity stays the same from render to render.
 */
const NOBODY: readonly string[] = []

/**
 * Translates between the form and the picker. The form keeps addresses as one text, so they are
 * parsed on the way in and joined with a comma and a space on the way out. Without an organisation
 * the picker sees no teams or users, and the ids already in the form are left as they were rather
 * than overwritten with empty lists.
 */
function People({
  value,
  onChange,
  sharing,
}: Pick<AccessModeEditorProps, 'value' | 'onChange' | 'sharing'>) {
  return (
    <RecipientPicker
      takesFocus
      allowExternal
      emailsOnly={!sharing}
      orgName={sharing?.orgName}
      teams={sharing?.teams}
      value={{
        teamIds: sharing ? value.teamIds : NOBODY,
        userIds: sharing ? value.userIds : NOBODY,
        emails: parseEmailList(value.emailsText).valid,
      }}
      onChange={({ teamIds, userIds, emails }) =>
        onChange({
          ...value,
          ...(sharing && { teamIds, userIds }),
          emailsText: emails.join(', '),
        })
      }
    />
  )
}

/**
 * Enter goes on to the caller only when accessFormValid accepts the form, and does nothing where
 * no onSubmit was given.
 */
function PasswordField({ value, onChange, onSubmit }: AccessModeEditorProps) {
  const t = useTexts('artifacts')
  return (
    <RevealablePassword
      value={value.password}
      placeholder={t('publish.addPassword')}
      onChange={(password) => onChange({ ...value, password })}
      onSubmit={() => accessFormValid(value) && onSubmit?.()}
    />
  )
}

interface RevealablePasswordProps {
  readonly value: string
  readonly placeholder: string
  readonly onChange: (value: string) => void
  readonly onSubmit: () => void
}

/** A password that others are to be told, so that whoever types it may want to see it. */
export function RevealablePassword(props: RevealablePasswordProps) {
  const { value, placeholder, onChange, onSubmit } = props
  const t = useTexts('artifacts')
  // Belongs to this field alone, so a password is hidden again whenever the field is mounted anew.
  const [isShown, setIsShown] = useState(false)
  return (
    <div className="field-group access-password">
      <Input
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- it is what the person just asked for
        autoFocus
        type={isShown ? 'text' : 'password'}
        autoComplete="new-password"
        aria-label={placeholder}
        placeholder={placeholder}
        value={value}
        onChange={onChange}
        onKeyDown={(event) => event.key === 'Enter' && onSubmit()}
      />
      <IconButton
        of={isShown ? 'eyeOff' : 'eye'}
        size="sm"
        label={t(isShown ? 'publish.hidePassword' : 'publish.showPassword')}
        tooltip={t(isShown ? 'publish.hide' : 'publish.show')}
        onClick={() => setIsShown(!isShown)}
      />
    </div>
  )
}
