import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useIsNear } from '../../../lib/page/use-is-near'
import { useStore } from '../../../lib/store'
import { Callout, IconButton, SegmentedControl } from '../../../ui'
import { inOrder, isOpenThread, type Thread } from '../../lib/comments/thread'
import type { CommentPictures } from '../../state/comments/images'
import type { CommentThreads } from '../../state/comments/threads'
import { confirm } from '../../state/dialogs'
import { useComposerDraft } from '../chat/composer-draft'
import { PanelGuide } from '../common/PanelGuide'
import { CommentCard, type AgentState } from './CommentCard'
import { CommentComposer } from './CommentComposer'
import './comments.css'

export interface CommentsPanelProps {
  readonly comments: CommentThreads
  readonly pictures: CommentPictures
  /** Of comments whose place cannot be seen. */
  readonly anchorStates: Readonly<Record<string, unknown>>
  readonly agentStateOf: (thread: Thread) => AgentState
  /** Null where the agent is not asked from here. */
  readonly onAskAgent: ((thread: Thread) => void) | null
  readonly onPoint: (type: 'focus' | 'hl-on' | 'hl-off', threadId: string) => void
  readonly onPost: (text: string, images: readonly File[]) => Promise<boolean>
  readonly onReply: (id: string, text: string, images: readonly File[]) => Promise<boolean>
  readonly onClose: () => void
}

const FILTERS = ['open', 'resolved', 'all'] as const
type Filter = (typeof FILTERS)[number]

const fits = (thread: Thread, filter: Filter): boolean => {
  if (thread.status === 'dismissed') return false
  if (filter === 'all') return true
  return isOpenThread(thread) === (filter === 'open')
}

/** Anybody can write below a public page, and as much as they like. More are drawn as somebody comes near. */
const DRAWN_AT_ONCE = 100

/** All that was said about an artifact, and a field to say more. */
export function CommentsPanel(props: CommentsPanelProps) {
  const { comments, onClose, onPost } = props
  const t = useTexts('artifacts')
  const { threads, error, expired, viewer } = useStore(comments.state)
  const [filter, setFilter] = useState<Filter>('open')
  const [chosen, setChosen] = useState('')
  const [drawn, setDrawn] = useState(DRAWN_AT_ONCE)
  const [reply] = useComposerDraft(comments.draftOf(chosen))
  const list = useRef<HTMLDivElement>(null)
  // Somebody may resolve it while the person is still writing there.
  const isAnswered = ({ id }: Thread) => filter === 'open' && id === chosen && reply.trim() !== ''
  const shown = inOrder(
    threads.filter((thread) => fits(thread, filter) || (fits(thread, 'all') && isAnswered(thread))),
  )
  const guide = t('comments.guide.body')
  return (
    <>
      <header className="side-panel-head">
        <h3>{t('comments.panel.title')}</h3>
        <IconButton of="close" size="sm" label={t('comments.panel.close')} onClick={onClose} />
      </header>
      {expired && <Callout variant="warning">{t('comments.panel.expired')}</Callout>}
      {error && (
        <output className="comment-error" key={error}>
          {error}
        </output>
      )}
      <SegmentedControl
        size="sm"
        className="comment-filter"
        aria-label={t('comments.panel.filter')}
        value={filter}
        onValueChange={setFilter}
        options={FILTERS.map((value) => {
          const count = threads.filter((thread) => fits(thread, value)).length
          const name = t(`comments.panel.tabs.${value}`)
          return { value, label: count > 0 ? `${name} ${count}` : name }
        })}
      />
      <div className="side-panel-body" ref={list}>
        {shown.length === 0 && (
          <PanelGuide title={t(`comments.panel.empty.${filter}`)} text={guide} />
        )}
        <Cards threads={shown.slice(0, drawn)} chosen={chosen} onChoose={setChosen} {...props} />
        {shown.length > drawn && (
          <EndOfDrawn key={drawn} onNear={() => setDrawn(drawn + DRAWN_AT_ONCE)} />
        )}
        {shown.length > 0 && (
          <PanelGuide placement="bottom" title={t('comments.guide.title')} text={guide} />
        )}
      </div>
      <CommentComposer
        draft={comments.draftOf('')}
        placeholder={viewer?.isReviewer ? t('comments.panel.reportIssue') : undefined}
        onPost={async (text, images) => {
          const isDone = await onPost(text, images)
          if (isDone) list.current?.scrollTo({ top: 0 })
          return isDone
        }}
      />
    </>
  )
}

function EndOfDrawn({ onNear }: { readonly onNear: () => void }) {
  const [end, isNear] = useIsNear<HTMLDivElement>()
  const draw = useEffectEvent(onNear)
  useEffect(() => {
    if (isNear) draw()
  }, [isNear])
  return <div ref={end} />
}

interface CardsProps extends CommentsPanelProps {
  readonly threads: readonly Thread[]
  /** The one whose replies are open. */
  readonly chosen: string
  readonly onChoose: (id: string) => void
}

function Cards(props: CardsProps) {
  const { threads, comments, pictures, anchorStates, onAskAgent, onPoint, chosen } = props
  const { viewer, canResolve, canAddressWithAgent } = useStore(comments.state)
  const ask = useDeletion(comments)
  return threads.map((thread) => {
    const { id, userId } = thread
    return (
      <CommentCard
        key={id}
        thread={thread}
        replyDraft={comments.draftOf(id)}
        anchorState={anchorStates[id]}
        isOwn={userId !== '' && userId === viewer?.userId}
        isChosen={id === chosen}
        canResolve={canResolve}
        agent={props.agentStateOf(thread)}
        onAskAgent={canAddressWithAgent && onAskAgent ? () => onAskAgent(thread) : null}
        loadImage={pictures.load}
        onChoose={() => {
          props.onChoose(id)
          onPoint('focus', id)
        }}
        onPoint={(isOn) => onPoint(isOn ? 'hl-on' : 'hl-off', id)}
        onStatus={(status) => void comments.setStatus(id, status)}
        onEdit={(text) => comments.edit(id, text)}
        onDelete={() => ask(id)}
        onReply={(text, images) => props.onReply(id, text, images)}
      />
    )
  })
}

const useDeletion = (comments: CommentThreads) => {
  const t = useTexts('artifacts')
  return (id: string) =>
    void confirm({
      title: t('comments.panel.deleteTitle'),
      message: t('comments.panel.deleteMessage'),
      confirmLabel: t('common.delete'),
      destructive: true,
      act: () => comments.remove(id),
    })
}
