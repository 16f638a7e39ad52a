/*
 * Lists the checks of a pull request with their state, their detail and the first few annotations.
 * A failing check also gets a button that hands the agent a prompt built from the whole check, so
 * cutting the annotations shortens only what is shown. The list opens by itself when something
 * fails, until the person opens or closes it.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Collapsible, cx } from '../../../../ui'
import type { PullRequestStatus } from '../../../api/coding/records/review'
import { fixFailingCheckPrompt, placeOf } from './prompts'
import type { DeliveryItem } from './records'
import { SafeExternalLink } from './SafeExternalLink'
import './delivery.css'

/** The agent is told of all. */
const SHOWN_ANNOTATIONS = 3

interface PullRequestChecksProps {
  readonly item: DeliveryItem
  readonly status: PullRequestStatus
  readonly isLocked: boolean
  readonly onAskAgent: (prompt: string) => void
}

export function PullRequestChecks({ item, status, isLocked, onAskAgent }: PullRequestChecksProps) {
  const t = useTexts('code')
  const { checks } = status
  // Null until the person has used the list. After that their choice wins, and `??` lets a false
  // stand: once closed, the list stays closed even if another check fails.
  const [wanted, setWanted] = useState<boolean | null>(null)
  // With no checks there is no heading either. The hooks above have to run before this return.
  if (checks.length === 0) return null
  return (
    <Collapsible
      variant="compact"
      title={t('draftPullRequest.checks')}
      meta={checks.length}
      // A check that fails shows why, unless the person has closed them.
      open={wanted ?? checks.some(({ state }) => state === 'failing')}
      onOpenChange={setWanted}
    >
      {checks.map((check) => (
        <div key={`${check.id || check.name} ${check.url}`} className="pull-row">
          <SafeExternalLink to={check.url}>{check.name}</SafeExternalLink>
          <span className={cx('deliver-second', check.state === 'failing' && 'is-failing')}>
            {t('draftPullRequest.checkState', { state: check.state })}
          </span>
          {check.detail && <p>{check.detail}</p>}
          {check.annotations.slice(0, SHOWN_ANNOTATIONS).map((annotation, place) => (
            <p key={`${annotation.path} ${annotation.start_line} ${place}`}>
              <code>{placeOf(annotation.path, annotation.start_line)}</code>{' '}
              {annotation.title || annotation.message}
            </p>
          ))}
          {check.state === 'failing' && (
            <Button
              size="sm"
              disabled={isLocked}
              onClick={() => onAskAgent(fixFailingCheckPrompt(item, check))}
            >
              {t('draftPullRequest.fixWithAgent')}
            </Button>
          )}
        </div>
      ))}
    </Collapsible>
  )
}
