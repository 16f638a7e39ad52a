/*
 * Frames the comparison of two revisions: a title, a navigator through the changes, the versions
 * themselves and a footer that fits the kind of comparison. `useCompared` supplies the changes,
 * and the paths decide between files, pages and lines. The selected `place` is held here and
 * handed down, so that buttons, keys and steps from within a page all move the same position.
 * Decisions in the footers go to the session, whose stores report progress and errors back.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { onEvent } from '../../../../lib/page/on-event'
import { useStore } from '../../../../lib/store'
import { Button, Icon, IconButton, Spinner } from '../../../../ui'
import { changeStepFromKey } from '../../../lib/artifacts/change-steps'
import type { Comparison } from '../../../state/artifacts/workspace'
import { useSession } from '../session'
import { ComparedFiles, isShownAsFile } from './ComparedFiles'
import { ComparedLines } from './ComparedLines'
import { ComparedPages } from './ComparedPages'
import { useCompared, type ChangePlace } from './use-compared'
import '../head/head.css'
import '../edit/edit.css'
import './compare.css'

/**
 * No step taken yet: the line view scrolls to the first change without flashing it.
 */
const START: ChangePlace = { index: 0, steps: 0 }

/**
 * 'revision' is missing because its title is built from the number of the earlier version.
 */
const TITLES = {
  agent: 'comparison.reviewChange',
  publish: 'comparison.reviewBeforePublishing',
} as const
const KINDS = {
  revision: 'comparison.revisionHistory',
  agent: 'comparison.agentSuggestion',
  publish: 'comparison.publishedArtifact',
} as const

/** An earlier version beside the one in force, change by change. */
export function VersionComparison({ comparison }: { readonly comparison: Comparison }) {
  const t = useTexts('artifacts')
  const { workspace, publishReview, opened } = useSession()
  const { before, after, kind, isUnshared = false } = comparison
  // Called for files too, since a hook can't depend on `isFile`.
  const compared = useCompared(before, after, opened.artifact.draftUrl ?? '')
  const isFile = isShownAsFile(after)
  const [isByLine, setIsByLine] = useState(false)
  const [place, setPlace] = useState(START)
  // Pages are the first choice wherever they exist; the view by line is then optional. Without
  // pages it is the only one for text.
  const isPages = compared?.pages && !isByLine
  // Counts what the current view can step through: marked changes in pages, hunks in lines. It is
  // 0 until the comparison is ready, which hides the navigator and makes `step` do nothing.
  const count = (isPages ? compared.pages?.changes.length : compared?.lines.hunks.length) ?? 0
  // Goes round at both ends. Of 3 changes, back from index 0 gives (0 - 1 + 3) % 3 = 2, and on
  // from 2 gives (2 + 1 + 3) % 3 = 0. Without adding `count`, the first case would stay at -1.
  // `steps` grows even where the index doesn't change.
  const step = (by: -1 | 1) =>
    count > 0 &&
    setPlace(({ index, steps }) => ({ index: (index + by + count) % count, steps: steps + 1 }))

  // A revision without a number gets a general name, chosen by the caller.
  const nameOf = ({ number }: typeof before, otherwise: 'earlier' | 'earlierDraft' | 'current') =>
    number ? t('comparison.revision', { number }) : t(`comparison.${otherwise}`)
  const beforeLabel = isUnshared ? t('comparison.sharedVersion') : nameOf(before, 'earlier')
  const afterLabel = isUnshared ? t('comparison.draftVersion') : nameOf(after, 'current')
  // Closing a review before publishing amounts to keeping the draft, so it takes the same way as
  // that button in the footer. Other kinds just end the comparison.
  const close = () => (kind === 'publish' ? publishReview.keepDraft() : workspace.compare(null))
  return (
    <section className="artifact-compare" aria-labelledby="artifact-compare-title">
      <header className="viewer-head">
        <div className="viewer-name">
          <h2 className="cut" id="artifact-compare-title">
            {kind === 'revision'
              ? t('comparison.compareWith', { label: nameOf(before, 'earlierDraft') })
              : t(isUnshared ? 'comparison.reviewUnshared' : TITLES[kind])}
          </h2>
          <div className="revision">
            <span>{t(KINDS[kind])}</span>
            {compared && <ChangeCount compared={compared} />}
          </div>
        </div>
        {count > 0 && <ChangeNavigator index={place.index} count={count} onStep={step} />}
        {compared?.pages && (
          <Button
            variant="subtle"
            size="sm"
            onClick={() => {
              // The two views count different things, so the position has to start over: the fifth
              // of 8 hunks has no counterpart among 3 page changes.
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
      {isFile && <ComparedFiles {...{ before, after, beforeLabel, afterLabel }} />}
      {!isFile && !compared && (
        <div className="compare-wait">
          <Spinner />
        </div>
      )}
      {compared?.pages && isPages && (
        <ComparedPages
          pages={compared.pages}
          token={compared.token}
          place={place}
          beforeLabel={beforeLabel}
          afterLabel={afterLabel}
          onStep={step}
        />
      )}
      {!isFile && compared && !isPages && (
        <ComparedLines
          diff={compared.lines}
          place={place}
          beforeLabel={beforeLabel}
          afterLabel={afterLabel}
        />
      )}
      {kind === 'agent' && <DecisionFooter />}
      {kind === 'publish' && <PublishFooter isUnshared={isUnshared} />}
      {kind === 'revision' && <RestoreFooter revisionId={before.id} />}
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
  // Follows the kind of comparison, not the chosen view: with pages it stays at their text changes
  // even by line. For plain text it takes `lines.count`, while the navigator counts hunks, so the
  // two numbers may differ.
  const count = pages ? pages.changes.length : lines.count
  if (count === 0) return null
  return (
    <output className="revision-state">
      {t(pages ? 'comparison.textChanges' : 'comparison.changedLines', { count })}
    </output>
  )
}

/**
 * Restores the earlier of the two revisions. The button is busy while the workspace is saving,
 * whatever started that.
 */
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

/** Whether others see what was changed. */
function PublishFooter({ isUnshared }: { readonly isUnshared: boolean }) {
  const t = useTexts('artifacts')
  const { publication, publishReview, quickEdits } = useSession()
  const { phase, error } = useStore(publication.state)
  // The value isn't needed, but the subscription is: `undoable()` below is a plain call, and only
  // a new render asks it again when a quick edit changes.
  useStore(quickEdits.state)
  // Without an edit that can be undone the button for it is left out, and the other two remain.
  const edit = publishReview.undoable()
  const isUndoing = edit?.reply.undo === 'running'
  // Publishing and undoing exclude each other: while either runs, all buttons here are disabled,
  // and only the one concerned shows itself as busy.
  const isBusy = phase !== 'idle' || isUndoing
  // One line for both sources. An error from publishing hides one from undoing.
  const problem = error || edit?.reply.undoError
  return (
    <footer className="panel-foot">
      {problem && (
        <p role="alert" className="compare-failed">
          {problem}
        </p>
      )}
      {edit && (
        <Button
          variant="subtle"
          size="sm"
          disabled={isBusy}
          busy={isUndoing}
          onClick={() => void publishReview.undo()}
        >
          <Icon of="undo" size={14} />
          {t(isUndoing ? 'quickEdit.undoing' : 'quickEdit.undo')}
        </Button>
      )}
      <Button size="sm" disabled={isBusy} onClick={publishReview.keepDraft}>
        {t('comparison.keepDraft')}
      </Button>
      <Button
        variant="primary"
        size="sm"
        disabled={isBusy}
        busy={phase === 'updating'}
        onClick={() => void publishReview.publish()}
      >
        {phase === 'updating'
          ? t('comparison.publishing')
          : t(isUnshared ? 'comparison.publishChanges' : 'comparison.publishChange')}
      </Button>
    </footer>
  )
}

/** Whether what the agent changed for a comment stays. */
function DecisionFooter() {
  const t = useTexts('artifacts')
  const { suggestions } = useSession()
  // The same state feeds the notice above the artifact, so an error or a running decision is known
  // in both places.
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

/**
 * Steps by button or key. It is rendered only when there are changes, so the keys are listened for
 * only then. The position is shown from 1: index 0 of 3 reads as 1 of 3.
 */
function ChangeNavigator({ index, count, onStep }: ChangeNavigatorProps) {
  const t = useTexts('artifacts')
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // A key that another handler has already dealt with counts as no step. 0 also stands for keys
    // without a meaning here, and those keep their usual effect because the default is prevented
    // only afterwards.
    const by = event.defaultPrevented ? 0 : changeStepFromKey(event)
    if (by === 0) return
    event.preventDefault()
    onStep(by)
  })
  // One listener for the whole time on screen. The effect event calls the latest `onStep`, so a
  // changed count or view needs no new subscription.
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
