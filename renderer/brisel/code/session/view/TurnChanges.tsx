/*
 * Sums up a turn's diff as a box with the number of files, the lines added and removed, and the
 * first few paths. The review button appears only where a handler is passed, and a diff that
 * yields no files draws nothing.
 */
import { memo, useMemo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button } from '../../../../ui'
import { sumDiffStats } from '../../../lib/code-tasks/session'
import { turnDiffFiles } from '../diffs/file-changes'
import { FilePath, LineCounts } from './facts'
import './timeline.css'

const TURN_CHANGES_LIMIT = 5

interface TurnChangesProps {
  readonly diff: string
  readonly onOpenReview?: () => void
}

/** What a turn changed, and the way to the review. */
export const TurnChanges = memo(function TurnChanges({ diff, onOpenReview }: TurnChangesProps) {
  const t = useTexts('code')
  // Reading a long diff takes work, so it is done again only when the text changes.
  const files = useMemo(() => turnDiffFiles(diff), [diff])
  if (files.length === 0) return null
  // Zero or less when all files fit. Seven files list five and say 2 more, while the heading and
  // the sums still cover all seven.
  const more = files.length - TURN_CHANGES_LIMIT
  return (
    <fieldset className="turn-changes" aria-label={t('timeline.turnChanges.ariaLabel')}>
      <header>
        <h2>{t('timeline.turnChanges.edited', { count: files.length })}</h2>
        <LineCounts {...sumDiffStats(files)} />
        {onOpenReview && (
          <Button size="sm" onClick={onOpenReview}>
            {t('timeline.turnChanges.review')}
          </Button>
        )}
      </header>
      <ul>
        {files.slice(0, TURN_CHANGES_LIMIT).map((file) => (
          <li key={file.path}>
            <FilePath path={file.path} />
            <LineCounts {...file} />
          </li>
        ))}
        {more > 0 && <li>{t('timeline.turnChanges.more', { count: more })}</li>}
      </ul>
    </fieldset>
  )
})
