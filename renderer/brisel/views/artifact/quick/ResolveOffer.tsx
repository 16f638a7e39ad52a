import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Icon } from '../../../../ui'
import { isOpenThread } from '../../../lib/comments/thread'
import { useSession } from '../session'
import '../../../components/quick-edit/quick.css'

/** Requests whose comment somebody wants to leave as it is. */
const left = new Set<string>()

interface ResolveOfferProps {
  readonly exchangeId: string
  readonly threadId: string
}

/** The agent answered a comment in the chat: only the person knows whether that settles it. */
export function ResolveOffer({ exchangeId, threadId }: ResolveOfferProps) {
  const t = useTexts('artifacts')
  const { comments } = useSession().review
  const { threads } = useStore(comments.state)
  const [choice, setChoice] = useState<'none' | 'resolving' | 'resolved' | 'failed' | 'left'>(
    left.has(exchangeId) ? 'left' : 'none',
  )
  if (choice === 'resolved') {
    return (
      <output className="quick-undone">
        <Icon of="check" size={14} /> {t('quickEdit.resolveThread.resolved')}
      </output>
    )
  }
  const thread = threads.find(({ id }) => id === threadId)
  const isBusy = choice === 'resolving'
  if (choice === 'left' || !thread || (!isBusy && !isOpenThread(thread))) return null
  const resolve = async () => {
    setChoice('resolving')
    setChoice((await comments.setStatus(threadId, 'resolved')) ? 'resolved' : 'failed')
  }
  const leave = () => {
    left.add(exchangeId)
    setChoice('left')
  }
  return (
    <fieldset className="quick-resolve" aria-label={t('quickEdit.resolveThread.question')}>
      <span>{t('quickEdit.resolveThread.question')}</span>
      <Button size="xs" busy={isBusy} onClick={() => void resolve()}>
        {t('quickEdit.resolveThread.resolve')}
      </Button>
      <Button variant="subtle" size="xs" disabled={isBusy} onClick={leave}>
        {t('quickEdit.resolveThread.notNow')}
      </Button>
      {choice === 'failed' && <span role="alert">{t('quickEdit.resolveThread.failed')}</span>}
    </fieldset>
  )
}
