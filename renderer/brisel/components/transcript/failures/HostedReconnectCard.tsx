/*
 * Offers to renew an ended session from within the chat. A click first tries to finalize with the
 * session that is there; only if that fails does it open a login, and then it finalizes again. One
 * state value drives the title, the failure text and the buttons. Each run also holds a token, so
 * that only the newest one may set the final state.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { createLatest } from '../../../../lib/latest'
import { messageOf, readable } from '../../../../lib/message-of'
import { BILLING_URL } from '../../../../lib/hosted/hosted-links'
import { pause } from '../../../../lib/pause'
import { host } from '../../../../platform/host'
import { fetchHealth } from '../../../api/core'
import { useOpenConsole } from '../../../state/account/plan-upgrade'
import { trackBillingOpened, trackKeyProvisioningRefused } from '../../../lib/analytics/account'
import type { CardButton } from '../../chat/card-actions'
import type { DisplayMessage } from '../../../lib/turn/types'
import { ChatNoticeCard } from './ChatNoticeCard'

const ASK_EVERY_MS = 600
const ASK_FOR_MS = 8000

/** Gives the local server time to take the new credential. */
async function untilServerIsReady(): Promise<void> {
  // The end is checked before each request, so with quick answers there are about 14 of them, 600
  // ms apart, and a slow last one may run past the eight seconds. Running out of time is no
  // failure: the loop just ends, and the card still moves on to "done".
  const end = Date.now() + ASK_FOR_MS
  while (Date.now() < end) {
    if ((await fetchHealth()).status === 'ok') return
    await pause(ASK_EVERY_MS)
  }
}

/** While the person is in their browser, "signing-in": its page may be closed, and be wanted again. */
type State = 'idle' | 'busy' | 'signing-in' | 'done' | { readonly failure: string }

function useReconnect() {
  const t = useTexts('chat')
  const openConsole = useOpenConsole()
  const [state, setState] = useState<State>('idle')
  // Kept in state so that the card has one such guard for all its renders; a new one each time
  // could not tell an older run from a newer one.
  const [begin] = useState(createLatest)
  // Success and a needed upgrade both come back as plain words, other refusals as an object with a
  // failure text. After an upgrade refusal the billing page opens and the card returns to "idle",
  // free to be tried again.
  const finalize = async (): Promise<State> => {
    const finished = await host.verdileFinalize()
    if (finished.ok) return 'done'
    if ('upgradeRequired' in finished && finished.upgradeRequired) {
      trackKeyProvisioningRefused('billing_opened')
      trackBillingOpened('key_provisioning_refused')
      openConsole(BILLING_URL)
      return 'idle'
    }
    const reason = 'reason' in finished ? readable(finished.reason) : ''
    return { failure: reason || t('chatView.reconnect.couldNotReconnect') }
  }
  const run = async (): Promise<State> => {
    const kept = await finalize()
    // A word means the matter is settled, by success or by the billing page. Only a failure object
    // leads on to the login, and its text is dropped.
    if (typeof kept === 'string') return kept
    setState('signing-in')
    const signedIn = await host.verdileLogin()
    if (!signedIn.ok) {
      return { failure: readable(signedIn.reason, t('chatView.reconnect.couldNotReconnect')) }
    }
    setState('busy')
    // Only this gives the new session to the local server.
    const renewed = await finalize()
    if (renewed === 'done') await untilServerIsReady()
    return renewed
  }
  const reconnect = async () => {
    // Only "busy" turns a click away. During "signing-in" a second click starts another run, and
    // the outcome of the first is then ignored because its token is no longer the latest.
    if (state === 'busy') return
    const isLatest = begin()
    setState('busy')
    const next = await run().catch((error: unknown) => ({
      failure: messageOf(error, t('chatView.reconnect.failed')),
    }))
    if (isLatest()) setState(next)
  }
  return { state, reconnect }
}

/** The provider no longer takes the account's credential. */
export function HostedReconnectCard(props: {
  readonly message: DisplayMessage
  readonly isNews?: boolean
  readonly newKey: CardButton
}) {
  const t = useTexts('chat')
  const { state, reconnect } = useReconnect()
  const { reconnectable, providerLabel } = props.message
  // Both are needed. A reconnectable message outside the desktop app gets the words for signing in
  // again, with newKey as its only button.
  const canReconnect = reconnectable === true && host.isDesktop
  const words = () => {
    if (state === 'done') {
      return [t('chatView.reconnect.reconnectedTitle'), t('chatView.reconnect.reconnectedBody')]
    }
    if (canReconnect) {
      return [t('chatView.reconnect.reconnectTitle'), t('chatView.reconnect.reconnectBody')]
    }
    if (reconnectable) {
      return [t('chatView.reconnect.signInAgainTitle'), t('chatView.reconnect.signInAgainBody')]
    }
    const body = providerLabel
      ? t('chatView.reconnect.updateKeyBody', { provider: providerLabel })
      : t('chatView.reconnect.updateKeyBodyGeneric')
    return [t('chatView.reconnect.updateKeyTitle'), body]
  }
  const [title = '', body] = words()
  const isBusy = state === 'busy'
  // One button leads at a time: reconnect where it is possible, otherwise newKey. The false left
  // by a missing reconnect is filtered out below, and once the state is "done" no button remains.
  const buttons = [
    canReconnect && {
      label: t(isBusy ? 'chatView.reconnect.reconnecting' : 'chatView.reconnect.reconnect'),
      primary: true,
      busy: isBusy,
      onClick: () => void reconnect(),
    },
    { ...props.newKey, primary: !canReconnect },
  ]
  return (
    <ChatNoticeCard
      isNews={props.isNews}
      kind={t('chatView.kinds.connection')}
      title={title}
      body={typeof state === 'object' ? state.failure : body}
      buttons={state === 'done' ? [] : buttons.filter((button) => button !== false)}
    />
  )
}
