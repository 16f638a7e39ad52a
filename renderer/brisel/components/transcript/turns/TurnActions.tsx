import { memo, useEffect, useRef, useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, cx, Icon, type IconName } from '../../../../ui'
import { copyTextToClipboard } from '../../common/clipboard'
import './turns.css'

const COPIED_MS = 1600

interface CopyState {
  readonly text: string
  readonly status: 'idle' | 'copying' | 'copied' | 'failed'
}

/** What became of copying a text. For another text it begins anew. */
function useCopy(text: string) {
  const [state, setState] = useState<CopyState>({ text, status: 'idle' })
  const status = state.text === text ? state.status : 'idle'
  const latest = useRef(0)
  useEffect(() => {
    latest.current += 1
  }, [text])
  useEffect(() => {
    if (status !== 'copied') return
    const timer = setTimeout(() => setState({ text, status: 'idle' }), COPIED_MS)
    return () => clearTimeout(timer)
  }, [status, text])
  const copy = async () => {
    latest.current += 1
    const mine = latest.current
    setState({ text, status: 'copying' })
    const isCopied = await copyTextToClipboard(text)
    if (mine === latest.current) setState({ text, status: isCopied ? 'copied' : 'failed' })
  }
  return { status, copy }
}

interface ActionProps {
  readonly of: IconName
  readonly label: string
  readonly title?: string
  readonly className?: string
  readonly disabled?: boolean
  readonly onClick: () => void
}

/** A transcript has a thousand of these: the system's own tooltip costs nothing until it shows. */
const Action = ({ of, label, title = label, ...rest }: ActionProps) => (
  <Button variant="subtle" size="sm" icon aria-label={label} title={title} {...rest}>
    <Icon of={of} />
  </Button>
)

export interface TurnActionsProps {
  /** What is copied. */
  readonly text?: string
  readonly copyLabel?: string
  readonly onEdit?: () => void
  readonly onDelete?: () => void
  readonly isLast?: boolean
  readonly align?: 'left' | 'right'
  readonly children?: ReactNode
}

/** What can be done with one turn of a conversation. */
export const TurnActions = memo(function TurnActions(props: TurnActionsProps) {
  const { text = '', copyLabel, onEdit, onDelete, isLast = false, align = 'left' } = props
  const t = useTexts('chat')
  const { status, copy } = useCopy(text)
  const label = copyLabel ?? t('turnActions.copy')
  const isCopied = status === 'copied'
  const canCopy = text.trim() !== ''
  return (
    <div className={cx('turn-actions', isLast && 'is-last')} data-align={align}>
      {onEdit && (
        <Action
          of="edit"
          label={t('turnActions.editAriaLabel')}
          title={t('turnActions.editTooltip')}
          onClick={onEdit}
        />
      )}
      {canCopy && (
        <Action
          of={isCopied ? 'check' : 'copy'}
          label={label}
          title={isCopied ? t('turnActions.copied') : label}
          className={cx(isCopied && 'is-done')}
          disabled={status === 'copying'}
          onClick={() => void copy()}
        />
      )}
      {onDelete && (
        <Action
          of="trash"
          label={t('turnActions.delete')}
          className="turn-action-btn--danger"
          onClick={onDelete}
        />
      )}
      {props.children}
      {canCopy && (isCopied || status === 'failed') && (
        <output className={isCopied ? 'unseen' : 'turn-actions__error'}>
          {t(isCopied ? 'turnActions.copied' : 'turnActions.copyFailed')}
        </output>
      )}
    </div>
  )
})
