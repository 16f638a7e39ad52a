/*
 * Draws one notice as a line above the composer: its words, at most one primary button and the
 * lesser actions. ComposerLip keys Lip by the notice, so the open state of the details starts over
 * with another key. Lip asks usePrimaryAction for the main button, gathers the other actions in a
 * list, and shows that list as a plain button for one entry or as a menu for more. Apart from that
 * open state, the parent holds everything and hears of clicks through the callbacks.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, type ButtonProps, Icon, IconButton, Menu, SpokenText } from '../../../ui'
import type { ComposerNotice } from './composer-notice'
import { ShowMoreNotices } from './ShowMoreNotices'
import './composer-lip.css'

export interface NoticeActions {
  /** Missing where nobody can choose another one. */
  readonly onChooseModel?: () => void
  /**
   * Gets the notice's billingTrigger, or 'unknown' where the notice has none.
   */
  readonly onAddCredits: (billingTrigger: string) => void
  readonly onViewBudgets: () => void
  readonly onReopen: () => void
  readonly onAllowWrites: () => void
}

interface ComposerLipProps extends NoticeActions {
  readonly notice: ComposerNotice
  /** How many more notices wait behind it. */
  readonly furtherCount: number
  readonly onShowNext: () => void
  /**
   * Gets the key of the notice, by which useNoticeRotation remembers what was dismissed.
   */
  readonly onDismiss: (key: string) => void
}

/** The notice above the composer. What somebody opened in one is closed in the next. */
export const ComposerLip = (props: ComposerLipProps) => <Lip key={props.notice.key} {...props} />

function Lip(props: ComposerLipProps) {
  const { notice, furtherCount, onShowNext, onDismiss } = props
  const t = useTexts('code')
  const [isOpen, setIsOpen] = useState(false)
  const { title, body, detail } = notice
  // Title and body are read in one go, so the title gets a full stop if a body follows and no
  // closing mark is there yet. "Budget used up" becomes "Budget used up.", while a title that ends
  // in "?" or stands alone stays as it is.
  const headline = body && title && !/[.!?…。！？]$/.test(title) ? `${title}.` : title
  const primary = usePrimaryAction(props)
  const { onChooseModel } = props
  // In these notices the primary button leads to credits or budgets, so choosing a model moves to
  // the lesser actions. Otherwise it is left to usePrimaryAction, and listing it here too could
  // offer it twice.
  const isAboutMoney = notice.addCredits || notice.viewBudgets
  // An entry whose condition fails is a falsy value and gets filtered out; an empty detail counts
  // as none. A used-up budget with details and a model to choose gives two entries, hence the
  // menu. A rate limit with details gives one, hence the plain button.
  const more = [
    isAboutMoney &&
      notice.chooseModel &&
      onChooseModel && {
        label: t('composerLip.chooseAnotherModel'),
        short: t('composerLip.chooseModel'),
        onClick: onChooseModel,
      },
    detail && {
      label: t(isOpen ? 'composerLip.hideDetails' : 'composerLip.showDetails'),
      short: t('composerLip.details'),
      expanded: isOpen,
      onClick: () => setIsOpen(!isOpen),
    },
  ].filter((action) => !!action)
  const [only] = more

  return (
    <div className="composer-lip" data-tone={notice.tone}>
      <div className="composer-lip-line">
        <span className="composer-lip-mark">
          <Icon of={notice.icon} size={14} />
        </span>
        <span className="composer-lip-words" title={[title, body].filter(Boolean).join(' ')}>
          {title && <strong>{headline}</strong>} {body}
        </span>
        <SpokenText>{[headline, body].filter(Boolean).join(' ')}</SpokenText>
        {primary && <Button size="sm" {...primary} />}
        {more.length === 1 && only && (
          <Button
            variant="subtle"
            size="sm"
            aria-expanded={'expanded' in only ? only.expanded : undefined}
            onClick={only.onClick}
          >
            {only.short}
          </Button>
        )}
        {more.length > 1 && (
          <Menu
            side="top"
            ariaLabel={t('composerLip.moreOptions')}
            trigger={<IconButton of="more" size="sm" label={t('composerLip.moreOptions')} />}
            items={more}
          />
        )}
        <ShowMoreNotices count={furtherCount} onShowNext={onShowNext} />
        {notice.dismissible && (
          <IconButton
            of="close"
            size="sm"
            label={t('composerLip.dismiss')}
            onClick={() => onDismiss(notice.key)}
          />
        )}
      </div>
      {isOpen && (
        // A long one can be scrolled by the keyboard, too.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        <pre className="composer-lip-detail" tabIndex={0}>
          {detail}
        </pre>
      )}
    </div>
  )
}

/** The one thing that helps most. */
function usePrimaryAction(props: ComposerLipProps): ButtonProps | undefined {
  const { notice } = props
  const t = useTexts('code')
  // The first match wins, so the order of these checks is the ranking. A notice with both
  // addCredits and chooseModel gets the credits button here.
  if (notice.addCredits) {
    return {
      children: t('composerLip.addCredits'),
      onClick: () => props.onAddCredits(notice.billingTrigger ?? 'unknown'),
    }
  }
  if (notice.viewBudgets) {
    return { children: t('composerLip.viewBudgets'), onClick: props.onViewBudgets }
  }
  // While it reopens, the button stays in place but is disabled, so a second click can't ask
  // again.
  if (notice.reopen) {
    return {
      children: t(notice.reopening ? 'composerLip.reopening' : 'composerLip.reopen'),
      disabled: notice.reopening,
      onClick: props.onReopen,
    }
  }
  if (notice.allowWrites) {
    return {
      children: t('composerLip.allowWrites'),
      disabled: notice.actionDisabled,
      onClick: props.onAllowWrites,
    }
  }
  // Without the callback nobody can choose a model, and the notice goes without a primary button.
  if (notice.chooseModel && props.onChooseModel) {
    return { children: t('composerLip.chooseModel'), onClick: props.onChooseModel }
  }
  return undefined
}
