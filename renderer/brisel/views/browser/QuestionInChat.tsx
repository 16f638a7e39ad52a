/*
 * Tells the person, from within the browser, what goes on in the chat it hides. readNews boils the
 * last message of the shown task down to a question, a hand-over and the current step, and `chat`
 * offers that as a store that follows `tasks`. Where the browser lies decides who speaks: the
 * phone line always has something to say, the drawer only speaks up for a question, and a browser
 * in its own column needs neither.
 */
import { useTexts } from '../../../lib/i18n'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import { useSelected, useStore } from '../../../lib/store'
import { Button, SpokenText } from '../../../ui'
import { CallOrb } from '../../components/voice/parts'
import {
  isHandOverQuestion,
  parseHandOverPrompt,
  type HandOverPrompt,
} from '../../lib/turn/browser-approvals'
import { withoutFullStop } from '../../lib/turn/browser-words'
import { openQuestion } from '../../lib/turn/open-question'
import { stepTitle } from '../../lib/turn/turn-activity'
import { browserPane, isBrowserDocked, shownBrowser } from '../../state/browser/pane'
import { closeBrowser } from '../../state/browser/task-browser'
import { agentLabel } from '../../state/store/server'
import { shownTask } from '../../state/store/shown-conversation'
import { tasks } from '../../state/store/tasks'
import './browser.css'

interface ChatNews {
  readonly handOver: HandOverPrompt | null
  readonly hasQuestion: boolean
  /** What the agent does now. Null once it is done. */
  readonly doing: string | null
}

/** What goes on in the chat, which the browser covers. */
function readNews(): ChatNews {
  // Only a message that still streams has steps that count. Once the turn is over the list is
  // empty, and with it the question.
  const last = shownTask()?.messages.at(-1)
  const steps = last?.role === '_streaming' ? (last.steps ?? []) : []
  const question = openQuestion(steps)?.data
  const isHandOver = question !== undefined && isHandOverQuestion(question)
  const step = steps.at(-1)
  // `doing` has three meanings: null for done, an empty string for at work without a step yet, and
  // otherwise the title of the last step.
  return {
    handOver: isHandOver ? parseHandOverPrompt(question.prompt) : null,
    hasQuestion: question !== undefined,
    doing: last?.role === '_streaming' ? (step ? stepTitle(step) : '') : null,
  }
}

/**
 * Nothing is kept here: each read looks at the shown task anew, and `tasks` tells the readers when
 * to look.
 */
const chat = { get: readNews, subscribe: tasks.subscribe }

/** Says under the page what waits in the chat, where the browser lies over it. */
export function QuestionInChat() {
  const place = useStore(browserPane)
  const shown = useStore(shownBrowser)
  // In a column or away, the browser hides no chat. A browser without a task has no chat to speak
  // of.
  if (!shown?.taskId || place === 'column' || place === 'away') return null
  return place === 'over' ? <PhoneNews /> : <DrawerNews isCalled={shown.isCalled === true} />
}

interface DrawerNewsProps {
  /** The chat is within reach, and heard. */
  readonly isCalled: boolean
}

function DrawerNews({ isCalled }: DrawerNewsProps) {
  const t = useTexts('chat')
  const { handOver, hasQuestion } = useSelected(chat, (news) => news)
  const agent = useStore(agentLabel)
  // Unlike on the phone, mere progress shows nothing here.
  if (!hasQuestion) return null
  if (handOver) {
    const { site, reason, watching } = handOver
    const key = watching ? 'browser.overlayHandOverWatching' : 'browser.overlayHandOver'
    // The site may be empty, so it gets a name. The full stop goes because the reason is put into
    // a longer sentence.
    const facts = { site: site || t('browser.aNewTab'), reason: withoutFullStop(reason), agent }
    // Seen in the head already, and heard from the chat unless that lies behind.
    return !isCalled && <SpokenText>{t(key, facts)}</SpokenText>
  }
  return (
    <div className="browser-wait">
      <span className="browser-wait-dot" />
      <p>{t('browser.overlayQuestion', { agent })}</p>
      {!isCalled && <SpokenText>{t('browser.overlayQuestion', { agent })}</SpokenText>}
      <Button size="sm" onClick={() => void goToQuestion()}>
        {t('browser.overlayGoToQuestion')}
      </Button>
    </div>
  )
}

/**
 * The browser has to close first, and a paint has to pass, so that the card is laid out when it is
 * looked for. The scroll comes before the focus, which is told not to scroll again. If the
 * question has been answered meanwhile, no card matches and nothing more happens.
 */
async function goToQuestion(): Promise<void> {
  closeBrowser()
  await nextPaint()
  const card = document.querySelector<HTMLElement>('.chat-card-shell.ask:not(.is-answered)')
  card?.scrollIntoView({ block: 'nearest' })
  card?.focus({ preventScroll: true })
}

function PhoneNews() {
  const t = useTexts('chat')
  const { handOver, hasQuestion, doing } = useSelected(chat, (news) => news)
  const agent = useStore(agentLabel)
  // A hand-over is a question as well, so it has to be checked first or its reason would be lost.
  const words = () => {
    if (handOver) {
      const key = handOver.watching ? 'browser.phoneYourTurnWatching' : 'browser.phoneYourTurn'
      return t(key, { reason: withoutFullStop(handOver.reason), agent })
    }
    if (hasQuestion) return t('browser.phoneQuestion', { agent })
    // Null and the empty string must stay apart: null says done, while '' falls through to the
    // general words for working.
    return doing === null ? t('browser.phoneDone') : doing || t('browser.phoneWorking')
  }
  return (
    <div className="browser-wait">
      <CallOrb onShow={() => isBrowserDocked.set(true)} />
      <output>{words()}</output>
      {hasQuestion && (
        <Button onClick={() => isBrowserDocked.set(true)}>{t('browser.phoneMinimize')}</Button>
      )}
    </div>
  )
}
