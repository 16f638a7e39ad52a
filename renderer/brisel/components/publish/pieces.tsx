/** What the share menu and its read-only sister are put together from. */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, Icon, IconButton, Spinner, type ButtonProps } from '../../../ui'
import { useCopy } from '../common/use-copy'
import './publish.css'

interface SharePartProps {
  readonly label: string
  readonly action?: ReactNode
  readonly children?: ReactNode
}

/** Words stand on one edge, marks hang left of it, controls reach out. */
export const SharePart = ({ label, action, children }: SharePartProps) => (
  <section className="share-part">
    <h3 className="share-label">
      {label}
      {action}
    </h3>
    {children}
  </section>
)

interface PublishLinkActionProps {
  readonly onClick: () => void
  readonly children: string
}

export const PublishLinkAction = ({ onClick, children }: PublishLinkActionProps) => (
  <button type="button" className="link" onClick={onClick}>
    {children}
  </button>
)

interface PublishActionButtonProps extends Pick<ButtonProps, 'variant' | 'disabled' | 'title'> {
  readonly busy?: boolean
  readonly busyLabel: string
  readonly takesFocus?: boolean
  readonly onClick: () => void
  readonly children: string
}

export function PublishActionButton(props: PublishActionButtonProps) {
  const { busy = false, busyLabel, takesFocus, children, ...rest } = props
  return (
    // oxlint-disable-next-line jsx-a11y/no-autofocus -- it answers what the person just asked for
    <Button size="sm" busy={busy} autoFocus={takesFocus} {...rest}>
      {busy && <Spinner />}
      {busy ? busyLabel : children}
    </Button>
  )
}

export const PublishNotice = ({
  variant,
  children,
}: {
  readonly variant: 'danger' | 'warning' | 'info'
  readonly children: string
}) => (children ? <Callout variant={variant}>{children}</Callout> : null)

const COPIED_MS = 1400

interface CopyLinkFieldProps {
  readonly url: string
  readonly onCopied: () => void
}

/** Shown without its protocol, copied whole. */
export function CopyLinkField({ url, onCopied }: CopyLinkFieldProps) {
  const t = useTexts('artifacts')
  const { state, copy } = useCopy(COPIED_MS)
  const isCopied = state === 'copied'
  return (
    <div className="share-link">
      <Icon of="link" />
      <span className="share-link-text cut" title={url}>
        {url.replace(/^https?:\/\//i, '')}
      </span>
      <IconButton
        of={isCopied ? 'check' : 'copy'}
        size="sm"
        label={t('publish.copyUrl')}
        tooltip={t(isCopied ? 'publish.copied' : 'publish.copyUrl')}
        onClick={() => void copy(url).then((isDone) => isDone && onCopied())}
      />
    </div>
  )
}
