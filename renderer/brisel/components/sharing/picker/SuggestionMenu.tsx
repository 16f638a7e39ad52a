/*
 * Draws the popup of suggestions beside a field and hands clicks and pointer moves back to the
 * picker. The options arrive ready-made and already ordered from the picker. Each is turned into a
 * row and, where its kind differs from the one before, given a heading. Around the list stand
 * skeletons while teams or people load, and notes that explain a failure, a cut-off directory or
 * an empty list. What is typed, highlighted and chosen is held by the picker, so the field and
 * this menu read the same state.
 */
import { useEffect, useRef, type ReactNode, type RefObject } from 'react'
import { createPortal } from 'react-dom'
import { useTexts } from '../../../../lib/i18n'
import { ORGANIZATION_MEMBERS_URL } from '../../../../lib/hosted/hosted-links'
import { hubFailureText, isRetryableHubFailure } from '../../../lib/sharing/directory'
import { orgNameOrYours } from '../../../lib/sharing/sharing-texts'
import { useOpenConsole } from '../../../state/account/plan-upgrade'
import { retryDirectory, type PeopleDirectory } from '../../../state/people/directory'
import type { TeamsState } from '../../../state/people/teams'
import { RecipientAvatar, RecipientSkeletonRow } from '../RecipientRow'
import type { RecipientRowItem } from '../recipient-rows'
import type { Suggestion } from './suggestions'
import type { Picker } from './use-picker'
import { usePopupPlacement } from './use-popup-placement'
import { isAnswered, isAddress, isOwnAddress, personOf, type PickerRules } from './verdicts'
import '../recipients.css'

interface SuggestionMenuProps {
  readonly id: string
  readonly field: RefObject<HTMLElement | null>
  readonly picker: Picker
  readonly directory: PeopleDirectory
  readonly teams: TeamsState
  readonly rules: PickerRules
  readonly orgName: string | null
}

/** Floats over whatever holds the field, and never takes the focus from it. */
export function SuggestionMenu(props: SuggestionMenuProps) {
  const { field, picker, id } = props
  const t = useTexts('library')
  // The constant true keeps the measuring going for as long as this component is mounted. On the
  // first drawing there is no place yet, and the menu stays hidden so that it doesn't flash in the
  // wrong spot.
  const place = usePopupPlacement(field, true)
  // Within the dialog that the field is in, for those who hear the page.
  const container = field.current?.closest('[data-base-ui-portal]') ?? document.body
  // Preventing the default of pointerdown stops the browser from moving the focus out of the
  // field. The click still fires afterwards, so options and buttons work as usual.
  return createPortal(
    <div
      className="popup recipient-menu"
      style={place ?? { visibility: 'hidden' }}
      data-testid="recipient-menu"
      data-open=""
      role="presentation"
      onPointerDown={(event) => event.preventDefault()}
    >
      {props.teams.status === 'loading' && !picker.text.trim() && (
        <Loading title={t('recipients.teams')} widths={[38]} />
      )}
      {/* oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the browser's own list holds only text */}
      <div role="listbox" id={id} aria-label={t('recipients.suggestions')}>
        {picker.options.map((option, position) => (
          <Option
            key={option.key}
            id={`${id}-${position}`}
            option={option}
            heading={headingOf(option, picker.options[position - 1], props.orgName, t)}
            isHighlighted={option === picker.highlighted}
            orgName={props.orgName}
            onChoose={() => {
              // An invite may only start a check against the directory here. The menu closes all
              // the same, and the outcome shows later through the picker's own state.
              picker.choose(option)
              picker.setIsOpen(false)
            }}
            onPoint={() => picker.setActive(position)}
          />
        ))}
      </div>
      {!props.rules.emailsOnly && <Beyond {...props} />}
    </div>,
    container,
  )
}

type Translate = ReturnType<typeof useTexts<'library'>>

/**
 * Gives a heading to the first option of each kind, which works only because the options come
 * grouped by kind. With two teams and one person, position 0 gets the teams heading, position 1
 * null and position 2 the people heading.
 */
function headingOf(
  option: Suggestion,
  before: Suggestion | undefined,
  orgName: string | null,
  t: Translate,
): string | null {
  // The first option has nothing before it, so its kind counts as new. An invite goes without a
  // heading, since its own text says what it does.
  if (option.kind === before?.kind || option.kind === 'invite') return null
  return option.kind === 'team'
    ? t('recipients.teams')
    : t('recipients.peopleIn', { org: orgNameOrYours(orgName) })
}

interface OptionProps {
  readonly id: string
  readonly option: Suggestion
  /**
   * Null for an option that follows another of its kind, and for an invite.
   */
  readonly heading: string | null
  readonly isHighlighted: boolean
  readonly orgName: string | null
  readonly onChoose: () => void
  readonly onPoint: () => void
}

function Option(props: OptionProps) {
  const { id, option, heading, isHighlighted, orgName, onChoose, onPoint } = props
  const t = useTexts('library')
  const element = useRef<HTMLDivElement>(null)
  // Arrow keys can highlight an option that is scrolled out of sight, as the focus stays in the
  // field and the browser won't scroll by itself. With 'nearest', an option already in view
  // doesn't move.
  useEffect(() => {
    if (isHighlighted) element.current?.scrollIntoView({ block: 'nearest' })
  }, [isHighlighted])
  const row = rowOf(option, orgName, t)
  return (
    <>
      {heading && <div className="popup-label">{heading}</div>}
      {/* The field has the focus, and its keys move through the list. */}
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus */}
      <div
        ref={element}
        id={id}
        className="option recipient"
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the browser's own holds only text
        role="option"
        aria-selected={isHighlighted}
        data-highlighted={isHighlighted || undefined}
        onPointerMove={onPoint}
        onClick={onChoose}
      >
        <RecipientAvatar row={row} />
        <span className="recipient-names">
          <span className="cut">{row.primary}</span>
          {row.secondary && <span className="recipient-second cut">{row.secondary}</span>}
        </span>
      </div>
    </>
  )
}

/**
 * Puts a suggestion into the shape of a chosen recipient's row, so that the avatar can be drawn by
 * the same component. The label for removal stays empty because nothing in the menu can be
 * removed.
 */
function rowOf(option: Suggestion, orgName: string | null, t: Translate): RecipientRowItem {
  const row = { key: option.key, removeLabel: '' }
  switch (option.kind) {
    case 'team':
      return {
        ...row,
        kind: 'team',
        primary: option.team.display_name,
        secondary: t('recipients.team'),
      }
    case 'person': {
      const { person } = option
      const { name, email } = person
      return {
        ...row,
        kind: 'person',
        person,
        primary: name ?? email ?? '',
        secondary: name && email,
      }
    }
    case 'invite': {
      // isOutside is true only once the directory has answered. Until then the row merely offers
      // to add the address and makes no claim about the organisation.
      const { email, isOutside } = option
      return isOutside
        ? {
            ...row,
            kind: 'outside',
            primary: t('recipients.invite', { email }),
            secondary: t('recipients.outside', { org: orgNameOrYours(orgName) }).trim(),
          }
        : { ...row, kind: 'email', primary: t('recipients.add', { email }), secondary: null }
    }
  }
}

/**
 * The widths serve as React keys too, so no number may occur twice in one list.
 */
const Loading = ({ title, widths }: { title: string; widths: readonly number[] }) => (
  <>
    <div className="popup-label">{title}</div>
    {widths.map((width) => (
      <RecipientSkeletonRow key={width} width={width} />
    ))}
  </>
)

/** What an organisation's directory has to say beside whom it offers. */
function Beyond({ picker, directory, teams, rules, orgName }: SuggestionMenuProps) {
  const t = useTexts('library')
  const openConsole = useOpenConsole()
  const org = orgNameOrYours(orgName)
  const { status, people, truncated, failure } = directory
  const text = picker.text.trim()
  // 'idle' counts as loading, so the skeleton shows even before the first request has begun.
  const isLoading = status === 'idle' || status === 'loading'
  // Looks at the options, not at the directory's people: someone already chosen is in the
  // directory but no longer offered.
  const hasPeople = picker.options.some(({ kind }) => kind === 'person')
  // Nothing is typed and the directory is ready, yet it offers nobody. Either everyone listed was
  // added already, or the list is empty, and people.length tells the two apart in the markup
  // below.
  const isAllThere = !text && status === 'ready' && !hasPeople
  const note = (content: ReactNode) => <div className="recipient-note">{content}</div>
  return (
    <>
      {isLoading && <Loading title={t('recipients.peopleIn', { org })} widths={[42, 30, 36]} />}
      {isAllThere && (
        <>
          <div className="popup-label">{t('recipients.peopleIn', { org })}</div>
          {people.length > 0 && note(t('recipients.everyoneInOrgAdded', { org }))}
          {people.length === 0 &&
            note(
              <>
                {t('recipients.noOneElse', { org })}
                <button
                  type="button"
                  className="link"
                  onClick={() => openConsole(ORGANIZATION_MEMBERS_URL)}
                >
                  {t('recipients.invitePeople')}
                </button>
              </>,
            )}
        </>
      )}
      {teams.status === 'ready' && !teams.reachable && !text && (
        <output className="recipient-note">
          {hubFailureText(teams.failure, {
            unreachable: t('recipients.teamsFailed.unreachable'),
            refused: t('recipients.teamsFailed.refused'),
          })}
        </output>
      )}
      <Verdict {...{ picker, directory, rules, org, isQuiet: isAllThere || isLoading }} />
      {status === 'error' && (
        <div className="recipient-note" role="alert">
          {hubFailureText(failure, {
            unreachable: t('recipients.directoryFailed.unreachable'),
            refused: t('recipients.directoryFailed.refused'),
          })}{' '}
          {isRetryableHubFailure(failure) && (
            <button type="button" className="link" onClick={retryDirectory}>
              {t('recipients.retry')}
            </button>
          )}
        </div>
      )}
      {status === 'ready' && truncated && note(t('recipients.truncated', { count: people.length }))}
    </>
  )
}

interface VerdictProps extends Pick<SuggestionMenuProps, 'picker' | 'directory' | 'rules'> {
  readonly org: string
  /** Something else already says why the list is empty. */
  readonly isQuiet: boolean
}

/** Why what was typed finds nobody. */
function Verdict({ picker, directory, rules, org, isQuiet }: VerdictProps) {
  const t = useTexts('library')
  // The checks below compare addresses in small letters, so the text must be lowered first.
  const text = picker.text.trim().toLowerCase()
  const isAnAddress = isAddress(text, directory)
  // Stays false while the directory has no certain answer, so nobody is called a stranger too
  // early.
  const isStranger =
    !rules.allowExternal && isAnswered(text, directory) && !personOf(text, directory)
  const isEmpty = picker.options.length === 0 && !isQuiet && directory.status !== 'error'
  // The first case that fits wins, so the order matters: one's own address is named as such before
  // it could pass for a stranger's. Where outsiders aren't allowed, an address that finds nothing
  // gets no "no matches" note, because it may still be unanswered or belong to someone already
  // chosen.
  const said =
    isAnAddress && isOwnAddress(text, rules)
      ? t('recipients.thatsYou')
      : isAnAddress && isStranger
        ? t('recipients.onlyPeopleIn', { org })
        : isEmpty && text && (rules.allowExternal || !isAnAddress)
          ? t('recipients.noMatches')
          : isEmpty && !text
            ? t('recipients.everyoneAdded')
            : null
  // An output element is a polite live region, so screen readers announce the note without the
  // focus moving.
  return said && <output className="recipient-note">{said}</output>
}
