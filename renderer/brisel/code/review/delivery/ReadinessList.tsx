/*
 * Shows as a list what stands between the task and a pull request. The first row is about the
 * GitHub account and offers the project settings while none is connected. The others come from the
 * plan's items, without the published ones, and take their words from deliveryItemLabel.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, cx, Icon } from '../../../../ui'
import type { DeliveryPlan } from '../../../api/coding/records/review'
import type { CodingSession } from '../../../api/coding/records/session'
import { openProjectSettings } from '../../places/project-dialog'
import { deliveryItemLabel } from './labels'
import '../deliver/deliver.css'
import './delivery.css'

interface ReadinessListProps {
  readonly session: CodingSession
  readonly plan: DeliveryPlan
  /**
   * Worked out by the caller, not read from the plan. It decides the icon, the words and the
   * button of the first row.
   */
  readonly isConnected: boolean
}

/** What a pull request needs, and whether it is there. */
export function ReadinessList({ session, plan, isConnected }: ReadinessListProps) {
  const t = useTexts('code')
  return (
    <ul className="readiness">
      <ReadyRow
        name={t('draftPullRequest.githubAccount')}
        isReady={isConnected}
        words={t(`draftPullRequest.${isConnected ? 'connected' : 'addAccount'}`)}
      >
        {!isConnected && (
          <Button size="sm" onClick={() => openProjectSettings(session.project_id ?? null)}>
            {t('draftPullRequest.addGithub')}
          </Button>
        )}
      </ReadyRow>
      {plan.items
        .filter(({ status }) => status !== 'published')
        .map((item) => (
          <ReadyRow
            key={item.folder_id}
            name={item.folder_name}
            isReady={item.status === 'ready' || item.status === 'no_changes'}
            words={deliveryItemLabel(item)}
          />
        ))}
    </ul>
  )
}

interface ReadyRowProps {
  readonly name: string
  /**
   * Also true for a repository without changes, as it holds nothing up. Every other unpublished
   * state except 'ready' is shown as blocked.
   */
  readonly isReady: boolean
  readonly words: string
  readonly children?: ReactNode
}

/**
 * Draws both kinds of row. The children follow the words, and only the account row passes any.
 */
const ReadyRow = ({ name, isReady, words, children }: ReadyRowProps) => (
  <li className={cx('ready-row', !isReady && 'is-blocked')}>
    <Icon of={isReady ? 'check' : 'warning'} size={12} />
    <span className="cut">{name}</span>
    <span className="deliver-second">{words}</span>
    {children}
  </li>
)
