/*
 * Lets somebody search for teams, people and addresses, and shows the ones chosen so far. The
 * caller owns the chosen value, while usePicker holds the text, the suggestions, the refusals and
 * the open state, which the field, the menu and the notices share. Keys, pastes and blurs go from
 * the field to the picker, which changes the value; the rows are then made from that value. Below
 * the field stand the refused entries, a failure to load names, the chosen rows and a summary.
 */
import { useId, useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react'
import { formatList, useTexts } from '../../../../lib/i18n'
import { Icon, isComposing } from '../../../../ui'
import { hubFailureText, isRetryableHubFailure } from '../../../lib/sharing/directory'
import { recipientsSummary, type Recipients } from '../../../lib/sharing/share-state'
import { orgNameOrYours } from '../../../lib/sharing/sharing-texts'
import { useCurrentUser } from '../../../state/account/use-current-user'
import { usePeopleDirectory } from '../../../state/people/directory'
import type { PeopleByIds } from '../../../state/people/names'
import { NO_TEAMS, useOrgTeams, type TeamsState } from '../../../state/people/teams'
import { RecipientRow } from '../RecipientRow'
import { useRecipientRows, type RecipientRowItem } from '../recipient-rows'
import { SuggestionMenu } from './SuggestionMenu'
import { usePicker, type Picker } from './use-picker'
import type { PickerRules, Refusal } from './verdicts'
import '../recipients.css'

export interface RecipientPickerProps {
  readonly value: Recipients
  readonly onChange: (value: Recipients) => void
  /** People outside the organisation may be let in. */
  readonly allowExternal?: boolean
  /** Where there is no organisation, people are their addresses. */
  readonly emailsOnly?: boolean
  readonly orgName?: string | null
  /** Loaded here where none is given. */
  readonly teams?: TeamsState | null
  readonly takesFocus?: boolean
}

/** The field through which teams, people and addresses are let in, and whom it let in by now. */
export function RecipientPicker(props: RecipientPickerProps) {
  const { value, onChange, allowExternal = false, emailsOnly = false, orgName = null } = props
  const t = useTexts('library')
  const user = useCurrentUser()
  const rules: PickerRules = {
    allowExternal,
    emailsOnly,
    ownEmail: user?.email?.toLowerCase() ?? '',
  }
  // With addresses only, neither the directory nor the teams are asked for. The hooks still run in
  // the same order, as React requires, and get a flag instead.
  const directory = usePeopleDirectory(!emailsOnly)
  const own = useOrgTeams(!emailsOnly && !props.teams)
  const teams = emailsOnly ? NO_TEAMS : (props.teams ?? own)
  const picker = usePicker({ value, onChange, directory, teams, rules })
  const { rows, names } = useRecipientRows(value, { teams, orgName, emailsOnly })
  const input = useRef<HTMLInputElement>(null)
  const summary = recipientsSummary(value, { orgName, emailsOnly, allowExternal })
  // A row key is a prefix and an id, such as t:7 for the team 7. Each list drops the entry whose
  // prefixed id equals the key, so removing t:7 leaves a user with the id 7 in place.
  const remove = ({ key }: RecipientRowItem) => {
    const without = (list: readonly string[], prefix: string) =>
      list.filter((one) => key !== prefix + one)
    picker.change({
      teamIds: without(value.teamIds, 't:'),
      userIds: without(value.userIds, 'u:'),
      emails: without(value.emails, 'e:'),
    })
    // The button that was pressed goes away with its row, so focus moves to the field. Focusing
    // may open the suggestions, which is why they are closed afterwards and not before.
    input.current?.focus()
    picker.setIsOpen(false)
  }
  return (
    <div className="recipient-picker">
      <PickerField
        {...{ picker, directory, teams, rules, orgName, input }}
        takesFocus={props.takesFocus}
      />
      <NotAdded refused={picker.refused} orgName={orgName} />
      <NamesFailure names={names} />
      <ChosenRecipients rows={rows} onRemove={remove} />
      <output className="recipient-summary" data-testid="recipient-summary">
        {picker.isChecking ? t('recipients.checking') : summary}
      </output>
    </div>
  )
}

/**
 * Taken from the menu's own props, so that the field passes on whatever the menu needs without a
 * second list of it.
 */
type MenuProps = Parameters<typeof SuggestionMenu>[0]

interface PickerFieldProps extends Omit<MenuProps, 'id' | 'field'> {
  readonly input: { readonly current: HTMLInputElement | null }
  readonly takesFocus?: boolean
}

function PickerField({ input, takesFocus = false, ...menu }: PickerFieldProps) {
  const { picker, rules } = menu
  const t = useTexts('library')
  const id = useId()
  const field = useRef<HTMLDivElement>(null)
  // Picks the label and the placeholder. Addresses only goes before the external rule, so with
  // both set the texts are those for emails.
  const flavour = rules.emailsOnly ? 'emails' : rules.allowExternal ? 'external' : 'org'
  const hasOptions = picker.options.length > 0
  // With addresses only, an empty menu stays hidden; in the other modes it is shown even without
  // options.
  const isShown = picker.isOpen && (!rules.emailsOnly || hasOptions)
  // The position becomes part of the id in aria-activedescendant, so the options in the menu must
  // carry ids of the same form, such as the field's id followed by -0 for the first.
  const at = picker.highlighted ? picker.options.indexOf(picker.highlighted) : -1
  return (
    <div className="recipient-field field-group" ref={field}>
      <Icon of="search" />
      <input
        ref={input}
        className="field-input"
        role="combobox"
        aria-label={t(`recipients.label.${flavour}`)}
        placeholder={t(`recipients.placeholder.${flavour}`)}
        aria-expanded={isShown && hasOptions}
        aria-controls={isShown ? id : undefined}
        aria-activedescendant={isShown && at >= 0 ? `${id}-${at}` : undefined}
        aria-autocomplete="list"
        autoComplete="off"
        spellCheck={false}
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever chose people goes on to name them
        autoFocus={takesFocus}
        value={picker.text}
        onChange={({ target }) => picker.type(target.value)}
        onFocus={() => !rules.emailsOnly && picker.setIsOpen(true)}
        onClick={() => picker.setIsOpen(true)}
        onBlur={() => picker.leave()}
        onPaste={(event) => {
          // The browser inserts the text itself unless the picker reports that it took the paste.
          if (picker.paste(event.clipboardData.getData('text'))) event.preventDefault()
        }}
        onKeyDown={(event) => onPickerKey(event, picker, isShown)}
      />
      {isShown && <SuggestionMenu id={id} field={field} {...menu} />}
    </div>
  )
}

/**
 * Turns keys into picker actions. A key that is not handled here keeps its usual effect in the
 * field.
 */
function onPickerKey(event: KeyboardEvent, picker: Picker, isShown: boolean): void {
  // The Enter that accepts a word of an input method is not meant for the list.
  if (isComposing(event)) return
  const { key, shiftKey } = event
  const hasText = picker.text.trim() !== ''
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    event.preventDefault()
    picker.move(key === 'ArrowDown' ? 1 : -1)
  } else if (key === 'Enter') {
    // Prevented even if nothing can be committed, so that Enter does not submit a form around the
    // field.
    event.preventDefault()
    picker.commit()
  } else if (key === 'Tab' && !shiftKey && (hasText || picker.highlighted)) {
    // Focus stays only if something was committed; otherwise Tab moves on as usual. Shift+Tab
    // never commits here.
    if (picker.commit()) event.preventDefault()
  } else if ((key === ',' || key === ';') && hasText) {
    // After some text a comma or semicolon ends the entry and is not typed. In an empty field it
    // goes in like any other character.
    event.preventDefault()
    picker.commit()
  } else if (key === 'Escape' && isShown) {
    // Only the topmost layer closes.
    event.preventDefault()
    event.stopPropagation()
    // Stopping React's event alone would not keep other native listeners on the same node from
    // hearing this Escape.
    event.nativeEvent.stopImmediatePropagation()
    picker.setIsOpen(false)
    picker.setActive(-1)
  }
}

/**
 * The satisfies clause makes a Refusal without a text a compile error, while as const keeps the
 * literal keys that the translator is typed for.
 */
const REASONS = {
  notEmail: 'recipients.reason.notEmail',
  self: 'recipients.reason.self',
  notInOrg: 'recipients.reason.notInOrg',
  verdile_unreachable: 'recipients.reason.uncheckedUnreachable',
  verdile_refused: 'recipients.reason.uncheckedRefused',
  verdile_throttled: 'recipients.reason.uncheckedThrottled',
} as const satisfies Readonly<Record<Refusal, string>>

function NotAdded({ refused, orgName }: Pick<Picker, 'refused'> & { orgName: string | null }) {
  const t = useTexts('library')
  if (refused.length === 0) return null
  const org = orgNameOrYours(orgName)
  // Each refused entry is named with its own reason, and every reason gets the organisation's
  // name, whether or not its text uses it.
  const entries = refused.map(([token, why]) => `${token} (${t(REASONS[why], { org })})`)
  return (
    <p className="recipient-refused" role="alert">
      {t('recipients.notAdded', { list: formatList(entries) })}
    </p>
  )
}

function NamesFailure({ names }: { readonly names: PeopleByIds }) {
  const t = useTexts('library')
  const { failure, retry } = names
  // Only a failure to look up names shows here, and a retry is offered only where
  // isRetryableHubFailure says that it can help.
  if (!failure) return null
  return (
    <p className="recipient-refused">
      {hubFailureText(failure, {
        unreachable: t('recipients.namesFailed.unreachable'),
        refused: t('recipients.namesFailed.refused'),
      })}{' '}
      {isRetryableHubFailure(failure) && (
        <button type="button" className="link" onClick={retry}>
          {t('recipients.retry')}
        </button>
      )}
    </p>
  )
}

interface ChosenRecipientsProps {
  readonly rows: readonly RecipientRowItem[]
  readonly onRemove: (row: RecipientRowItem) => void
}

/** Whoever was just added stands first; all others keep their places. */
function ChosenRecipients({ rows, onRemove }: ChosenRecipientsProps) {
  const t = useTexts('library')
  const list = useRef<HTMLUListElement>(null)
  const keys = rows.map(({ key }) => key)
  // The rows present at the first render keep the order in which they came.
  const [order, setOrder] = useState(keys)
  // New keys go in front and vanished ones drop out. With the order A, B and the keys A, B, C the
  // result is C, A, B; if A is then removed, C, B remain.
  const next = [
    ...keys.filter((key) => !order.includes(key)),
    ...order.filter((key) => keys.includes(key)),
  ]
  // Setting state while rendering makes React render again at once. The joined texts are compared
  // because next is a new array each time, and the second pass finds them equal, so it ends there.
  if (next.join('\n') !== order.join('\n')) setOrder(next)
  const [first] = next
  // Brings a newly added row into view before the browser paints. A change further down the list
  // leaves the scroll position alone.
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = 0
  }, [first])
  if (rows.length === 0) return null
  return (
    <ul ref={list} className="recipients" aria-label={t('recipients.ariaLabel')}>
      {next.flatMap((key) => {
        const row = rows.find((one) => one.key === key)
        return row ? [<RecipientRow key={key} row={row} onRemove={() => onRemove(row)} />] : []
      })}
    </ul>
  )
}
