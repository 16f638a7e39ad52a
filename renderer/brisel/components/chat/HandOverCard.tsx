import { useContext, useEffect, useState, type ContextType } from 'react'
import { diagnostic } from '../../../../shared/diagnostics'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Badge, Icon, SpokenText } from '../../../ui'
import { submitAnswer } from '../../api/turns'
import { parseHandOverPrompt } from '../../lib/turn/browser-approvals'
import { withoutFullStop } from '../../lib/turn/browser-words'
import type { AskUserStep } from '../../lib/turn/types'
import { hearAnswer } from '../../state/actions/chat'
import { abandonHandBack, requestHandBack, waitForHandBack } from '../../state/browser/hand-back'
import { ChatCardShell } from './ChatCardShell'
import { BrowserContext } from './contexts'
import './chat-cards.css'

/** What the card does outside the page; a test gives its own. */
export interface HandOverCalls {
  readonly handBack: typeof requestHandBack
  readonly submit: (
    taskId: string,
    questionId: string,
    answer: { readonly values: readonly string[] },
  ) => Promise<{ readonly status?: string }>
}
const CALLS: HandOverCalls = { handBack: requestHandBack, submit: submitAnswer }

export interface HandOverCardProps {
  readonly step: AskUserStep
  readonly conversationId: string
  /** The agent waits no more. The browser may still be the person's. */
  readonly ended?: boolean
  readonly calls?: HandOverCalls
}

/** The agent needs the person in the browser. */
export function HandOverCard(props: HandOverCardProps) {
  const { step, conversationId, ended = false, calls = CALLS } = props
  const browser = useContext(BrowserContext)
  const sessionId = browser?.sessionId ?? null
  const key = `${step.data.question_id} ${ended} ${sessionId}`
  // What one of these was busy with, or failed in, is nothing to the next.
  return <Card key={key} {...{ step, conversationId, ended, calls, sessionId, browser }} />
}

type Failure = 'noBrowser' | 'notOpened'

interface CardProps extends Required<HandOverCardProps> {
  readonly sessionId: string | null
  readonly browser: ContextType<typeof BrowserContext>
}

function Card({ step, conversationId, ended, calls, sessionId, browser }: CardProps) {
  const t = useTexts('chat')
  const [isBusy, setIsBusy] = useState(false)
  const [failure, setFailure] = useState<Failure | null>(null)
  // Nobody waits for the browser any more once the card has gone.
  useEffect(() => () => abandonHandBack(sessionId), [sessionId])
  const told = parseHandOverPrompt(step.data.prompt)
  if (!told) return null
  const agent = browser?.agentLabel ?? 'Vekko'

  const fail = (reason: Failure) => {
    setFailure(reason)
    setIsBusy(false)
  }
  const handBack = async () => {
    if (isBusy) return
    setIsBusy(true)
    setFailure(null)
    const outcome = await calls.handBack(sessionId).catch((error: unknown) => {
      const event = 'browser_hand_back_failed'
      diagnostic('renderer.brisel.hand-over-card', 'WARNING', event, error)
      return 'none' as const
    })
    if (outcome === 'none') return fail('noBrowser')
    if (outcome === 'waiting' && sessionId) {
      const seen = waitForHandBack(sessionId)
      browser?.openBrowser()
      if ((await seen) === 'unreachable') return fail('notOpened')
    }
    // An open question ends when the browser's own answer arrives.
    if (!ended) return
    browser?.continueTask()
    setIsBusy(false)
  }
  const answer = async (value: 'later' | 'stop') => {
    if (isBusy) return
    setIsBusy(true)
    const questionId = step.data.question_id
    const result = await calls.submit(conversationId, questionId, { values: [value] })
    if (result.status === 'error' || result.status === 'rejected') setIsBusy(false)
    else if (value === 'stop') browser?.stopTask()
    hearAnswer(result, conversationId, questionId)
  }
  const hintWhileOpen = told.watching ? 'watching' : 'manual'
  const hint = ended ? (browser?.isYours ? 'stillYours' : 'manual') : hintWhileOpen
  const hintText = t(`askUser.handOver.${hint}`, { agent })
  const asked = [told.site, withoutFullStop(told.reason)].filter(Boolean).join(': ')
  const way = host.supportsInAppBrowser ? t('browser.pageKeyAnywhere') : ''
  const spoken = `${t('askUser.handOver.title')}. ${asked}. ${hintText} ${way}`
  return (
    <ChatCardShell
      tone="question"
      kind={false}
      className="hand-over"
      data-testid="hand-over-card"
      aria-busy={isBusy}
      actions={{
        primary: {
          label: t('askUser.handOver.doneContinue'),
          busy: isBusy,
          onClick: () => void handBack(),
        },
        secondary:
          browser && !browser.paneShown
            ? { label: t('askUser.handOver.openBrowser'), onClick: browser.openBrowser }
            : undefined,
        overflow: ended
          ? []
          : (['later', 'stop'] as const).map((value) => ({
              label: t(
                value === 'later' ? 'askUser.handOver.finishLater' : 'askUser.handOver.stop',
              ),
              disabled: isBusy,
              onClick: () => void answer(value),
            })),
      }}
    >
      <p className="hand-over-head">
        <b>{t('askUser.handOver.title')}</b>
        {told.site && <Badge icon={<Icon of="globe" size={12} />}>{told.site}</Badge>}
      </p>
      <p className="hand-over-reason">{told.reason}</p>
      <p className="hand-over-hint">{hintText}</p>
      <SpokenText>{ended ? '' : spoken}</SpokenText>
      {failure && (
        <p className="hand-over-error" role="alert">
          {t(`askUser.handOver.${failure}`)}
        </p>
      )}
    </ChatCardShell>
  )
}
