/*
 * Draws the in-app browser of one session from the state that browserStates holds for it, with the
 * bars, the hint, the stage and the footer around the page. The page itself isn't part of this
 * tree: useStage lays it over the stage element, and may do so only while nothing covers the
 * stage, the page asks nothing and the blank page doesn't show. The panel works those facts out
 * first, then picks one thing for the stage: the closed notice, a question, the blank page, the
 * squeezed notice, or nothing, so that the page is seen.
 */
import { useEffect, useRef, useState } from 'react'
import type { BrowserState } from '../../../../shared/ipc-records'
import { useTexts, type Translate } from '../../../lib/i18n'
import { useSelected, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { EmptyState, Icon, useIsCovered } from '../../../ui'
import { addressLabel, isBlankPage, withoutFullStop } from '../../lib/turn/browser-words'
import { browserStates } from '../../state/browser/control'
import { agentLabel } from '../../state/store/server'
import { BlankPage } from './BlankPage'
import { BrowserPanel } from './BrowserPanel'
import { Download, downloadInView } from './Downloads'
import { HolderButton } from './HolderButton'
import { PageBar } from './PageBar'
import { PageDialog } from './PageDialog'
import { tellPane } from './place-page'
import { QuestionInChat } from './QuestionInChat'
import { ReadsNote } from './ReadsNote'
import { SignInPrompt } from './SignInPrompt'
import { useBlankInput, type BlankActions } from './use-blank-input'
import { useStage } from './use-stage'

/**
 * Pop-ups that their page writes into have no address either. Those come later, beside others, and nobody has come
 * back to them.
 */
const isBlank = ({ url, tabs, canGoBack, canGoForward }: BrowserState): boolean =>
  url === '' || (isBlankPage(url) && (tabs.length === 1 || canGoBack || canGoForward))

/** Each page begins as an empty one, for a moment. */
const EMPTY_AFTER_MS = 400

/**
 * Whether the browser waits for an address. Known at once where it was opened for that. Once somebody can type,
 * the field stays until another page is there, whatever loads meanwhile.
 */
function useIsBlank(isBlankNow: boolean, isLoading: boolean, wasOpenedBlank: boolean): boolean {
  // Only the first render reads wasOpenedBlank. Once true, this never goes back, so later empty
  // pages show the field as soon as they rest.
  const [isLasting, setIsLasting] = useState(wasOpenedBlank)
  const [isShown, setIsShown] = useState(false)
  // An empty page that still loads is probably on its way to another one, so it doesn't count yet.
  const isResting = isBlankNow && !isLoading
  useEffect(() => {
    if (!isResting || isLasting) return
    // If loading begins after 150 ms, the cleanup clears the timer and the field doesn't flash up.
    // Only 400 ms of unbroken rest make it last.
    const timer = setTimeout(() => setIsLasting(true), EMPTY_AFTER_MS)
    return () => clearTimeout(timer)
  }, [isResting, isLasting])
  // With isShown set, loading no longer matters: only a page that isn't blank, or a question,
  // takes the field away again.
  const shows = isBlankNow && (isShown || (isResting && isLasting))
  // Set while rendering, so React renders again before anything is painted. The comparison ends
  // the loop, as the second pass comes to the same value.
  if (shows !== isShown) setIsShown(shows)
  return shows
}

export interface InAppBrowserPanelProps {
  readonly sessionId: string
  readonly taskKey: string
  readonly actions: BlankActions
  /** The person opened it to type into it. */
  readonly startsBlank: boolean
}

/** The browser of a task, whose page the desktop lays over the stage. */
export function InAppBrowserPanel(props: InAppBrowserPanelProps) {
  const { sessionId, taskKey, actions, startsBlank } = props
  const t = useTexts('chat')
  const settings = useTexts('settingsTools')
  const agent = useStore(agentLabel)
  // Null until something is known of this session, which is not the same as closed: the stage is
  // still set up then.
  const state = useSelected(browserStates, (states) => states.get(sessionId) ?? null)
  const stage = useRef<HTMLDivElement>(null)
  const isCovered = useIsCovered(stage)
  // An empty address and a blank page both count as no page. HolderButton moves the focus on this,
  // and useBlankInput stops waiting on it.
  const hasPage = state?.open === true && state.url !== '' && !isBlankPage(state.url)
  const input = useBlankInput(actions, { hasPage })
  const asks = Boolean(state?.login ?? state?.dialog)
  // A browser opened for typing may report that it loads before it has any address. That must not
  // hold the field back.
  const isOpening = startsBlank && state?.url === ''
  // A question from the page wins over the field, even where the address is empty.
  const isBlankNow = state?.open === true && !asks && isBlank(state)
  const isLoading = state?.loading === true && !isOpening
  const showsBlank = useIsBlank(isBlankNow, isLoading, startsBlank)
  // While canDraw is false the page gets bounds of zero size but lives on, so it can come back
  // without a reload.
  const { isClosed, isSqueezed } = useStage(stage, sessionId, {
    isOpen: state?.open,
    canDraw: !isCovered && !asks && !showsBlank,
  })
  // A browser can also count as closed because the desktop found none. From here on only `open` is
  // used for the bars, the button and the footer, so they go together.
  const open = isClosed ? null : state
  const isYours = open?.control.holder === 'human'
  const download = open && downloadInView(open.downloads)
  const reads = t('browser.pageReadsNote', { agent })
  return (
    <BrowserPanel
      hint={hintFor(open, { isHome: taskKey === '', isClosed, showsBlank, agent, t })}
      isYours={isYours}
      isHintSaid={isYours && open.control.reason !== ''}
      stage={stage}
      holdsView
      actions={
        open && (
          <HolderButton
            state={open}
            asks={asks}
            isFirst={!asks && download?.state !== 'waiting'}
            hasPage={hasPage}
          />
        )
      }
      bars={open && <PageBar state={open} />}
      footer={
        open && (
          <>
            {download && <Download sessionId={sessionId} download={download} />}
            <QuestionInChat />
            <ReadsNote>
              {isYours ? `${reads} ${settings('browser.desktopSignIns')}` : reads}
            </ReadsNote>
          </>
        )
      }
    >
      {isClosed ? (
        <EmptyState
          icon={<Icon of="globe" size={20} />}
          title={t('browser.closedTitle')}
          description={t('browser.closedDescription', { agent })}
        />
      ) : asks && open ? (
        <PageAsks state={open} />
      ) : showsBlank ? (
        <BlankPage taskKey={taskKey} input={input} startsFocused={startsBlank} />
      ) : (
        isSqueezed && (
          <EmptyState icon={<Icon of="globe" size={20} />} title={t('browser.squeezed')} />
        )
      )}
    </BrowserPanel>
  )
}

interface HintFacts {
  /** No agent works there. */
  readonly isHome: boolean
  readonly isClosed: boolean
  readonly showsBlank: boolean
  readonly agent: string
  readonly t: Translate<'chat'>
}

/** Who has the browser, and why. */
function hintFor(
  state: BrowserState | null,
  { isHome, isClosed, showsBlank, agent, t }: HintFacts,
): string {
  // The order matters: closed says nothing, an empty browser says so even without a task, and only
  // then does a missing task silence the rest.
  if (isClosed) return ''
  const isYours = state?.control.holder === 'human'
  if (showsBlank && !isYours) return t('browser.blank.nothingOpen')
  if (isHome) return ''
  if (!isYours) return t('browser.agentUsing', { agent })
  // A blank page, or an address without a label, is called a new tab, so the sentence never has a
  // gap.
  const site = (!isBlankPage(state.url) && addressLabel(state.url)) || t('browser.aNewTab')
  const reason = withoutFullStop(state.control.reason)
  // Without a reason the plain sentence is used, whether or not the agent watches.
  if (reason === '') return t('browser.yourTurn', { site, agent })
  const key = state.watching ? 'browser.yourTurnWatching' : 'browser.yourTurnReason'
  return t(key, { site, reason, agent })
}

/** The page can't go on without an answer. */
function PageAsks({ state: { sessionId, login, dialog } }: { readonly state: BrowserState }) {
  const { answerLogin, answerDialog } = host.inAppBrowser
  // With both set, the sign-in comes first and the dialog waits. The key by host gives another
  // site a fresh form, so what was typed for one doesn't carry over.
  if (login) {
    return (
      <SignInPrompt
        key={login.host}
        site={login.host}
        onAnswer={(answer) => void tellPane(answerLogin(sessionId, answer))}
      />
    )
  }
  // PageDialog reads its default text only when it mounts. The key covers every field that JSON
  // keeps, so a different dialog starts with its own text and an unticked box.
  return (
    dialog && (
      <PageDialog
        key={JSON.stringify(dialog)}
        dialog={dialog}
        onAnswer={(answer) => void tellPane(answerDialog(sessionId, answer))}
      />
    )
  )
}
