/*
 * Draws the head of a document page: an editable title on a single line, and below it the age of
 * the last edit, a note if the agent wrote any of it, and a button for adding a tab when onAddTab
 * is given. It keeps no title of its own: a new one is handed to onCommit, and Enter passes on to
 * onEnter.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { Button, Icon, isComposing } from '../../../ui'
import { relativeTimeAgo } from '../../lib/relative-time'
import { DocEditable, type DocEditableHandle } from '../text/DocEditable'
import './body.css'

export function DocEditedAge({ at }: { readonly at?: string }) {
  usePassingTime()
  const t = useTexts('docs')
  // Without a date, or without an age for it, the page is called new.
  const age = at ? relativeTimeAgo(at) : null
  return <span>{age ? t('page.edited', { age }) : t('page.new')}</span>
}

export interface DocTitleProps {
  readonly title: string
  readonly editable: boolean
  readonly onCommit: (title: string) => boolean
  readonly onEnter: () => void
  readonly updatedAt?: string
  readonly byAgent: boolean
  readonly onAddTab?: () => void
  /** Each time it turns true, the title is there to be written over. */
  readonly nameNow?: boolean
  readonly onNamed?: () => void
}

export function DocTitle(props: DocTitleProps) {
  const { title, editable, nameNow = false, onAddTab } = props
  const t = useTexts('docs')
  const field = useRef<DocEditableHandle>(null)
  // Reads the latest onNamed without being a dependency: a new callback from the parent does not
  // select the title again.
  const named = useEffectEvent(() => props.onNamed?.())
  useEffect(() => {
    if (!nameNow) return
    field.current?.focus('all')
    named()
  }, [nameNow])
  return (
    <header className="doc-title">
      <DocEditable
        ref={field}
        className="doc-title-text"
        value={title}
        plain
        singleLine
        editable={editable}
        placeholder={t('page.untitled')}
        ariaLabel={t('page.title')}
        ariaDescription={t('page.leaveHint')}
        onCommit={props.onCommit}
        onKeyDown={(event) => {
          // An Enter that confirms characters in an input method belongs to the composition and
          // must not leave the title.
          if (event.key !== 'Enter' || isComposing(event)) return
          event.preventDefault()
          // The title is left before onEnter sends the caret on into the text.
          event.currentTarget.blur()
          props.onEnter()
        }}
      />
      <p className="doc-byline">
        <span>
          <DocEditedAge at={props.updatedAt} />
          {props.byAgent && ' ·'}
        </span>
        {props.byAgent && <span>{t('page.byAgent')}</span>}
        {onAddTab && (
          <Button variant="subtle" size="xs" onClick={onAddTab}>
            <Icon of="plus" size={14} />
            {t('tabs.add')}
          </Button>
        )}
      </p>
    </header>
  )
}
