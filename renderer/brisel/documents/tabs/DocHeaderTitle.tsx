/*
 * Shows a document's name as a heading, which holds a button if the name can be changed. A press
 * swaps the heading for a field, and the field's answer brings the heading back.
 */
import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { RenameField } from '../../components/common/RenameField'
import '../document-pane.css'

interface DocHeaderTitleProps {
  readonly title: string
  /** None while the document cannot be renamed. */
  readonly onRename?: (title: string) => void
  /** A dialog stands below the page's own heading. */
  readonly as?: 'h1' | 'h2'
}

/** The document's name. A press on it writes it anew. */
export function DocHeaderTitle({ title, onRename, as: Heading = 'h1' }: DocHeaderTitleProps) {
  const t = useTexts('docs')
  const [isRenaming, setIsRenaming] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  // A ref, since it only carries a wish from the closing field to the effect and must not cause a
  // drawing. The button exists again only after that drawing, so the focus has to wait for it.
  const wantsFocus = useRef(false)
  useEffect(() => {
    if (isRenaming || !wantsFocus.current) return
    wantsFocus.current = false
    button.current?.focus()
  }, [isRenaming])
  if (!onRename) {
    // Should renaming be taken away while the field is open, this keeps the field from opening by
    // itself when it is allowed again.
    if (isRenaming) setIsRenaming(false)
    return (
      <Heading className="doc-name cut" title={title}>
        {title}
      </Heading>
    )
  }
  if (isRenaming) {
    return (
      <RenameField
        className="doc-name-field"
        name={title}
        label={t('pane.docName')}
        onDone={(name) => {
          // Whoever went elsewhere stays there.
          wantsFocus.current = document.activeElement !== document.body
          setIsRenaming(false)
          // Null means that there is no name to hand on.
          if (name !== null) onRename(name)
        }}
      />
    )
  }
  return (
    <Heading className="doc-name" aria-label={title}>
      <button
        ref={button}
        type="button"
        className="cut"
        title={title}
        aria-label={t('pane.renameDoc', { title })}
        onClick={() => setIsRenaming(true)}
      >
        {title}
      </button>
    </Heading>
  )
}
