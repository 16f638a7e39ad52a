import { useState } from 'react'
import { textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { displayLocale } from '../../lib/dates/display-locale'
import { timeOf } from '../../lib/relative-time'
import type { PublishController } from '../../state/publishing/controller'
import type { PublishState } from '../../state/publishing/publication'
import { PublishActionButton } from './pieces'
import '../sharing/access/access.css'
import './publish.css'

const DATE = { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const

function formatVersionDate(publishedAt: unknown): string {
  const time = timeOf(textOf(publishedAt))
  return time ? new Intl.DateTimeFormat(displayLocale(), DATE).format(time) : '—'
}

interface VersionListProps {
  readonly controller: PublishController
  readonly state: PublishState
}

/** Everything that visitors have seen at the address. Each can be shown to them again. */
export function VersionList({ controller, state }: VersionListProps) {
  const t = useTexts('artifacts')
  const [activating, setActivating] = useState('')
  const { versions, phase } = state
  return (
    <ul className="share-versions">
      {versions.map((version, position) => {
        const { md5, isCurrent } = version
        const number = versions.length - position
        return (
          <li key={md5}>
            <span className="access-words">
              <span className="cut">
                {textOf(version['title']) || t('publish.version', { number })}
              </span>
              <span className="share-second">{formatVersionDate(version['publishedAt'])}</span>
            </span>
            {isCurrent === true ? (
              <span className="share-live">{t('publish.live')}</span>
            ) : (
              <PublishActionButton
                busy={activating === md5 && phase === 'activating'}
                busyLabel={t('publish.rollingBack')}
                disabled={phase !== 'idle'}
                onClick={() => {
                  setActivating(md5)
                  void controller.activate(md5)
                }}
              >
                {t('publish.makeLive')}
              </PublishActionButton>
            )}
          </li>
        )
      })}
    </ul>
  )
}
