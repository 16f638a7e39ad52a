/*
 * Shows a hosted browser in a sandboxed frame, with the app's own words over it while there is
 * nothing to see. connectViewer holds the connection and its state; this component renders that
 * state and passes events on: pages to the caller, the holder to the shared control state,
 * questions to the composer. The blank page, the starting note and the notice with its retry
 * button are all worked out from that state on each render, not stored apart.
 */
import { useEffect, useState } from 'react'
import { formatSentences, useTexts, type Translate } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { useDelayedFlag } from '../../../../lib/use-delayed-flag'
import { EmptyState, Icon, IconButton, Spinner } from '../../../../ui'
import { addressLabel, isBlankPage, searchRequest } from '../../../lib/turn/browser-words'
import { browserHolders, hearHolder } from '../../../state/browser/control'
import { agentLabel } from '../../../state/store/server'
import { prefillComposer } from '../../../state/store/composer'
import { BlankPage } from '../BlankPage'
import { BrowserPanel } from '../BrowserPanel'
import { QuestionInChat } from '../QuestionInChat'
import { ReadsNote } from '../ReadsNote'
import { useBlankInput, type BlankActions } from '../use-blank-input'
import { connectViewer, type ViewerState, type ViewerStop } from './connection'
import { ProjectBrowsersList } from './ProjectBrowsersList'
import '../browser.css'

/**
 * How long the blank page stays mounted, marked as leaving, once it is no longer wanted.
 */
const LEAVES_IN_MS = 250

export interface BrowserViewerProps {
  readonly sessionId: string
  readonly taskId: string | null
  readonly actions: BlankActions
  /** Nothing has been opened in it. */
  readonly startsBlank: boolean
  /**
   * Null where nobody needs to know which page shows.
   */
  readonly onPage: ((url: string) => void) | null
}

/** A browser that runs at the hosted service, in a frame that can do nothing else. */
export function BrowserViewer(props: BrowserViewerProps) {
  const { sessionId, taskId, actions, startsBlank, onPage } = props
  const t = useTexts('chat')
  const settings = useTexts('settingsTools')
  const agent = useStore(agentLabel)
  // Made once per mount, with the session, task and callbacks of the first render. To show another
  // session the component has to be mounted anew, for instance by a key.
  const [viewer] = useState(() =>
    connectViewer(sessionId, {
      onPage: (url) => onPage?.(url),
      onHolder: (holder) => hearHolder(sessionId, holder, taskId),
      onAsk: (text) => prefillComposer({ text: searchRequest(text), append: true }),
    }),
  )
  // Connects only after mounting, and whatever begin returns is React's cleanup for it.
  useEffect(() => viewer.begin(), [viewer])
  // The number of the frame is the key of the iframe, so a new number loads a fresh frame even at
  // the same address.
  const now = useStore(viewer.state)
  // The holder is read from the shared state, not from the viewer. A session without an entry
  // counts as the agent's.
  const isYours = useStore(browserHolders).get(sessionId)?.holder === 'human'
  const input = useBlankInput(actions, { hasPage: Boolean(now.page) })
  // Where neither sending nor opening is possible, a field would lead nowhere, so it isn't shown.
  const isBlank = showsBlank(now, startsBlank) && input.isUsable
  const isBlankGone = useDelayedFlag(!isBlank, LEAVES_IN_MS)
  // Ends with the first of three: ready, stopped or slow. The last two bring the notice instead,
  // so it never stands beside the spinner.
  const isStarting = !now.isReady && !now.stop && !now.isSlow
  return (
    <BrowserPanel
      hint={t('browser.hint', { agent })}
      isYours={isYours}
      actions={
        <>
          <IconButton
            of="reload"
            size="sm"
            iconSize={16}
            label={t('browser.reload')}
            onClick={viewer.retry}
          />
          {taskId !== null && <ProjectBrowsersList taskId={taskId} onChanged={viewer.retry} />}
        </>
      }
      bars={
        <div className="browser-bar">
          <span className="browser-site cut" title={now.page ?? undefined}>
            <bdi>{siteOf(now, isStarting && startsBlank, t)}</bdi>
          </span>
        </div>
      }
      footer={
        <>
          <QuestionInChat />
          <ReadsNote>
            {formatSentences([
              t('browser.webPaneNote', { agent }),
              settings('browser.webTavikLine'),
              settings('browser.webSignIns'),
            ])}
          </ReadsNote>
        </>
      }
    >
      {now.frame && (
        <iframe
          key={now.frame.number}
          ref={viewer.setFrame}
          className="browser-frame"
          title={t('browser.shared')}
          src={now.frame.url}
          sandbox="allow-scripts allow-forms"
          referrerPolicy="no-referrer"
          data-hidden={(startsBlank && !now.isReady) || undefined}
          onLoad={viewer.tellTheme}
        />
      )}
      {!isBlankGone && <BlankPage taskKey={taskId ?? ''} input={input} isLeaving={!isBlank} />}
      {isStarting && !isBlank && (
        <output className="browser-starting">
          <Spinner />
          {t('browser.starting')}
        </output>
      )}
      {(now.stop || now.isSlow) && (
        <EmptyState
          icon={<Icon of="globe" size={20} />}
          {...explain(now.stop, t)}
          action={{ label: t('browser.tryAgain'), onClick: viewer.retry }}
        />
      )}
    </BrowserPanel>
  )
}

/**
 * Before the browser is ready, only the way it was opened counts, and only until it gets slow.
 * Once ready, the page decides, and startsBlank helps out while none is known. With startsBlank,
 * not ready and slow, the result is false, which leaves the room to the notice.
 */
function showsBlank({ stop, isReady, isSlow, page }: ViewerState, startsBlank: boolean): boolean {
  if (stop) return false
  return isReady ? (page === null ? startsBlank : isBlankPage(page)) : startsBlank && !isSlow
}

function siteOf({ page }: ViewerState, isOpening: boolean, t: Translate<'chat'>): string {
  // Goes first, as there is no page to name yet and the field already invites typing.
  if (isOpening) return t('browser.askOrTypeUrl')
  // No page, a blank one and an address without a label all end as a new tab.
  return (page && !isBlankPage(page) && addressLabel(page)) || t('browser.newTab')
}

/** Each task of the person takes a place in the one browser that they have. */
const MOST_TASKS = 4

/** @param stop null where it only takes long */
function explain(stop: ViewerStop | null, t: Translate<'chat'>) {
  const unreachable = t('browser.unreachable')
  // Each kind of stop needs its case: for one without, the function returns undefined and the
  // notice has no words.
  switch (stop?.kind) {
    // Both no stop at all and a stop of null end here, so the caller must ask only when it is
    // stopped or slow.
    case undefined:
      return { title: t('browser.slowTitle'), description: t('browser.slowDescription') }
    case 'keeps-closing':
      return { title: unreachable, description: t('browser.stopped.keepsClosing') }
    case 'no-browser-slot':
      return {
        title: t('browser.stopped.noSlotTitle'),
        description: t('browser.stopped.noSlotDescription'),
      }
    case 'task-cap':
      return {
        title: t('browser.stopped.taskCapTitle'),
        description: t('browser.stopped.taskCapDescription', { count: MOST_TASKS }),
      }
    case 'unexpected-address':
      return { title: unreachable, description: t('browser.unexpectedAddress') }
    case 'failed':
      // An empty message falls back to the general sentence.
      return { title: unreachable, description: stop.message || t('browser.couldNotOpen') }
  }
}
