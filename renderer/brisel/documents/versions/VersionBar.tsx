/*
 * Shows where the reader is while an old version stands in for the document, and confirms
 * afterwards that one was brought back. Both parts only word an entry and pass clicks on to the
 * history object, which holds the state. Neither subscribes to that state, so they are as current
 * as the last render by their parent.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, IconButton } from '../../../ui'
import type { DocVersion } from '../api/history-api'
import type { DocHistory } from './doc-history'
import { versionShortWhen, versionSummary, versionTitle } from './labels'
import { TextWithBoldWhen } from './VersionRow'
import '../document-pane.css'
import './versions.css'

interface VersionBarProps {
  readonly history: DocHistory
  readonly entry: DocVersion
}

/** Says which version is shown in place of the document, and leads from there. */
export function VersionBar({ history, entry }: VersionBarProps) {
  const t = useTexts('docs')
  // One fixed moment for title and summary, so that both count days from the same point.
  const [now] = useState(() => new Date())
  // The neighbour is looked up while rendering, which disables the button at either end of the
  // list and while no list is loaded. With the newest version in view, "newer" finds nothing and
  // "older" leads to the second entry. The click looks it up again.
  const step = (direction: 'older' | 'newer', of: 'chevLeft' | 'chevRight') => (
    <IconButton
      of={of}
      size="sm"
      label={t(`versions.${direction}`)}
      disabled={!history.neighbour(direction)}
      onClick={() => history.step(direction)}
    />
  )
  return (
    <output className="version-bar">
      <Icon of="history" />
      <span className="version-title">
        <TextWithBoldWhen of="versions.viewing" when={versionTitle(entry.at, now)} />
        {` · ${versionSummary(entry, now)}`}
      </span>
      <div className="version-tools">
        <span className="version-key">{t('versions.changedSince')}</span>
        <span className="version-steps">
          {step('older', 'chevLeft')}
          {step('newer', 'chevRight')}
        </span>
        <Button size="sm" onClick={history.close}>
          {t('versions.back')}
        </Button>
        <Button variant="primary" size="sm" onClick={history.askToRestore}>
          {t('versions.restoreThis')}
        </Button>
      </div>
    </output>
  )
}

/** After a version was brought back: says so, and takes it back again. */
export function RestoredNotice({ history, entry }: VersionBarProps) {
  const t = useTexts('docs')
  const [now] = useState(() => new Date())
  // For a version of today this is the time alone, for an older one the whole phrase with its day.
  const when = versionShortWhen(entry.at, now)
  return (
    <output className="doc-notice popup">
      <Icon of="check" size={14} />
      <span>{t('versions.restoredFrom', { when })}</span>
      <Button variant="subtle" size="xs" onClick={() => void history.undo()}>
        {t('versions.undo')}
      </Button>
    </output>
  )
}
