import { useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { onEvent } from '../../../../lib/page/on-event'
import { useStore } from '../../../../lib/store'
import { Button, Icon, IconButton, Spinner } from '../../../../ui'
import { changeStepFromKey } from '../../../lib/artifacts/change-steps'
import type { Comparison } from '../../../state/artifacts/workspace'
import { useSession } from '../session'
import { ComparedLines } from './ComparedLines'
import { ComparedPages } from './ComparedPages'
import { useCompared, type ChangePlace } from './use-compared'
import '../head/head.css'
import '../edit/edit.css'
import './compare.css'

const START: ChangePlace = { index: 0, steps: 0 }

/** An earlier version beside the one in force, change by change. */
export function VersionComparison({ comparison }: { readonly comparison: Comparison }) {
  const t = useTexts('artifacts')
  const { workspace, opened } = useSession()
  const { before, after } = comparison
  const isSuggested = comparison.kind === 'agent'
  const compared = useCompared(before, after, opened.artifact.draftUrl ?? '')
  const [isByLine, setIsByLine] = useState(false)
  const [place, setPlace] = useState(START)
  const isPages = compared?.pages && !isByLine
  const count = (isPages ? compared.pages?.changes.length : compared?.lines.hunks.length) ?? 0
  const step = (by: -1 | 1) =>
    count > 0 &&
    setPlace(({ index, steps }) => ({ index: (index + by + count) % count, steps: steps + 1 }))

  const nameOf = ({ number = 0 }: typeof before) => t('comparison.revision', { number })
  const close = () => workspace.compare(null)
  return (
    <section className="artifact-compare" aria-labelledby="artifact-compare-title">
      <header className="viewer-head">
        <div className="viewer-name">
          <h2 className="cut" id="artifact-compare-title">
            {isSuggested
              ? t('comparison.agentSuggestion')
              : t('comparison.compareWith', { label: nameOf(before) })}
          </h2>
          <div className="revision">
            <span>{t(isSuggested ? 'comparison.reviewChange' : 'comparison.revisionHistory')}</span>
            {compared && <ChangeCount compared={compared} />}
          </div>
        </div>
        {count > 0 && <ChangeNavigator index={place.index} count={count} onStep={step} />}
        {compared?.pages && (
          <Button
            variant="subtle"
            size="sm"
            onClick={() => {
              setIsByLine(!isByLine)
              setPlace(START)
            }}
          >
            {!isByLine && <Icon of="code" size={14} />}
            {t(isByLine ? 'comparison.visual' : 'comparison.advanced')}
          </Button>
        )}
        <span className="artifact-viewer-window-controls">
          <IconButton of="close" size="sm" label={t('comparison.close')} onClick={close} />
        </span>
      </header>
      {!compared && (
        <div className="compare-wait">
          <Spinner />
        </div>
      )}
      {compared?.pages && isPages && (
        <ComparedPages
          pages={compared.pages}
          token={compared.token}
          place={place}
          beforeLabel={nameOf(before)}
          afterLabel={nameOf(after)}
          onStep={step}
        />
      )}
      {compared && !isPages && (
        <ComparedLines
          diff={compared.lines}
          place={place}
          beforeLabel={nameOf(before)}
          afterLabel={nameOf(after)}
        />
      )}
      {isSuggested ? <DecisionFooter /> : <RestoreFooter revisionId={before.id} />}
    </section>
  )
}

function ChangeCount({
  compared,
}: {
  readonly compared: NonNullable<ReturnType<typeof useCompared>>
}) {
  const t = useTexts('artifacts')
  const { pages, lines } = compared
  const count = pages ? pages.changes.length : lines.count
  if (count === 0) return null
  return (
    <output className="revision-state">
      {t(pages ? 'comparison.textChanges' : 'comparison.changedLines', { count })}
    </output>
  )
}

function RestoreFooter({ revisionId }: { readonly revisionId: string }) {
  const t = useTexts('artifacts')
  const { workspace } = useSession()
  const { status } = useStore(workspace.state)
  return (
    <footer className="panel-foot">
      <Button
        variant="primary"
        size="sm"
        busy={status === 'saving'}
        onClick={() => void workspace.restore(revisionId)}
      >
        {t('comparison.restore')}
      </Button>
    </footer>
  )
}

/** Whether what the agent changed for a comment stays. */
function DecisionFooter() {
  const t = useTexts('artifacts')
  const { suggestions } = useSession()
  const { isBusy, error } = useStore(suggestions.state)
  return (
    <footer className="panel-foot">
      {error && (
        <p role="alert" className="compare-failed">
          {error}
        </p>
      )}
      <Button size="sm" disabled={isBusy} onClick={() => void suggestions.reject()}>
        {t('comparison.reject')}
      </Button>
      <Button variant="primary" size="sm" busy={isBusy} onClick={() => void suggestions.accept()}>
        {t('comparison.accept')}
      </Button>
    </footer>
  )
}

interface ChangeNavigatorProps {
  readonly index: number
  readonly count: number
  readonly onStep: (by: -1 | 1) => void
}

function ChangeNavigator({ index, count, onStep }: ChangeNavigatorProps) {
  const t = useTexts('artifacts')
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const by = event.defaultPrevented ? 0 : changeStepFromKey(event)
    if (by === 0) return
    event.preventDefault()
    onStep(by)
  })
  useEffect(() => onEvent(window, 'keydown', onKeyDown), [])
  return (
    <fieldset className="change-nav" aria-label={t('comparison.changeNavigation')}>
      <output className="num">
        {t('comparison.changePosition', { current: index + 1, count })}
      </output>
      <IconButton
        of="chevUp"
        size="sm"
        label={t('comparison.previousChange')}
        tooltip={`${t('comparison.previousChange')} · Alt+↑`}
        aria-keyshortcuts="Alt+ArrowUp"
        onClick={() => onStep(-1)}
      />
      <IconButton
        of="chevDown"
        size="sm"
        label={t('comparison.nextChange')}
        tooltip={`${t('comparison.nextChange')} · Alt+↓`}
        aria-keyshortcuts="Alt+ArrowDown"
        onClick={() => onStep(1)}
      />
    </fieldset>
  )
}
