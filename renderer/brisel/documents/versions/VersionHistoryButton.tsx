/*
 * Offers the kept versions in a menu, grouped by day below the current one. Opening it notes the
 * time and asks the history to load; the answer arrives through the store and the entries are
 * built again. Choosing a version opens its preview, and choosing the current one closes it.
 */
import { useState } from 'react'
import { useTexts, type Translate } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, cx, Icon, Menu, type MenuEntry } from '../../../ui'
import type { DocHistory, HistoryState } from './doc-history'
import { groupVersionsByDay, versionAge, versionSummary, versionTimeLabel } from './labels'
import { VersionAuthorBadge, VersionRow } from './VersionRow'
import './versions.css'

const MENU_WIDTH = 340

/**
 * Takes open and close out of the history object, which works only because they are arrow
 * functions held in fields; as ordinary methods they would lose their this. The order of the
 * returns matters: once both words for a missing list are ruled out, list is known to hold
 * versions.
 */
function versionMenuItems(
  { list, preview }: HistoryState,
  { open, close }: DocHistory,
  now: Date,
  t: Translate<'docs'>,
): readonly MenuEntry[] {
  const head: MenuEntry = {
    id: 'head',
    heading: (
      <span className="versions-head">
        <b>{t('versions.title')}</b>
        <span>{t('versions.saved')}</span>
      </span>
    ),
  }
  const note = (text: string): MenuEntry => ({ id: 'note', label: text, disabled: true })
  if (list === 'loading') return [head, note(t('versions.loading'))]
  if (list === 'failed') return [head, note(t('versions.loadFailed'))]
  const { current, versions } = list
  const latest = `${versionSummary(current, now)} · ${versionAge(current.at, now)}`
  // Carries the check only while nothing is previewed; otherwise the mark is on the version in
  // view.
  const first: MenuEntry = {
    id: 'current',
    icon: <VersionAuthorBadge by={current.by} />,
    label: <VersionRow when={t('versions.current')} what={latest} />,
    hint: !preview && <Icon of="check" size={14} className="version-on" />,
    onClick: close,
  }
  if (versions.length === 0) return [head, first, note(t('versions.none'))]
  // Day headings have no id of their own, so their place in the list serves as one, while versions
  // use their revision number: "day 0", then "v12", "v11".
  const days = groupVersionsByDay(versions, now).flatMap(({ day, versions: ofDay }, at) => [
    { id: `day ${at}`, heading: day },
    ...ofDay.map((entry) => ({
      id: `v${entry.rev}`,
      icon: <VersionAuthorBadge by={entry.by} />,
      label: (
        <VersionRow
          when={versionTimeLabel(entry.at)}
          by={entry.by}
          what={versionSummary(entry, now)}
        />
      ),
      hint: (
        <Icon
          of="eye"
          size={14}
          className={cx('version-eye', entry.rev === preview?.entry.rev && 'version-on')}
        />
      ),
      onClick: () => void open(entry),
    })),
  ])
  const hint = { id: 'hint', heading: <span className="versions-hint">{t('versions.hint')}</span> }
  return [head, first, ...days, hint]
}

/** Lists the versions of a document, anew at each opening. */
export function VersionHistoryButton({ history }: { readonly history: DocHistory }) {
  const t = useTexts('docs')
  const state = useStore(history.state)
  // Serves as the open flag and as the "now" of all labels. It stays the same while the menu is
  // open, so ages and day groups do not shift when the list arrives.
  const [openedAt, setOpenedAt] = useState<Date | null>(null)
  return (
    <Menu
      open={openedAt !== null}
      onOpenChange={(next) => {
        setOpenedAt(next ? new Date() : null)
        // An earlier list stays in the menu until the new answer replaces it, since load does not
        // go back to the loading state.
        if (next) void history.load()
      }}
      width={MENU_WIDTH}
      ariaLabel={t('versions.title')}
      tooltip={t('versions.title')}
      items={openedAt ? versionMenuItems(state, history, openedAt, t) : []}
      trigger={
        <Button variant="subtle" size="sm" icon aria-label={t('versions.title')}>
          <Icon of="history" />
        </Button>
      }
    />
  )
}
