/*
 * Draws the pieces that the version views share: an author's icon, a row of text, and a translated
 * sentence with its time in bold.
 */
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, type IconName } from '../../../ui'
import './versions.css'

/**
 * Any other author gets the history icon and, in the row, no name.
 */
const AUTHOR_ICONS: Readonly<Record<string, IconName>> = { agent: 'robot', user: 'person' }

export const VersionAuthorBadge = ({ by }: { readonly by: string }) => (
  <Icon
    of={AUTHOR_ICONS[by] ?? 'history'}
    size={14}
    className={cx('version-badge', by === 'agent' && 'is-agent')}
  />
)

interface VersionRowProps {
  readonly when: string
  readonly by?: string
  readonly what: string
}

/** When, by whom, and what it was. */
export function VersionRow({ when, by = '', what }: VersionRowProps) {
  const t = useTexts('docs')
  return (
    <span className="version-row">
      <span className="version-when">{when}</span>
      {(by === 'agent' || by === 'user') && <span> · {t(`versions.who.${by}`)}</span>}
      <span className="version-what">{what}</span>
    </span>
  )
}

/** No text has it: a translation is split there. */
const WHEN = '\u{E000}'

interface TextWithBoldWhenProps {
  readonly of: 'versions.viewing' | 'versions.confirmLead'
  readonly when: string
}

/**
 * Translates with the marker in place of the time, then splits there: "Version of", marker, "is
 * shown" gives the text before and after the bold time. The translation must hold the marker once;
 * what follows a second one would be dropped.
 */
export function TextWithBoldWhen({ of, when }: TextWithBoldWhenProps) {
  const t = useTexts('docs')
  const [before, after] = t(of, { when: WHEN }).split(WHEN)
  return (
    <>
      {before}
      <b>{when}</b>
      {after}
    </>
  )
}
