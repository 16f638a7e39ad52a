/*
 * Lays out one artifact in an aside: a head with title, status and buttons, and below it a body
 * chosen by the kind of preview. The number of changes that the shown task's messages made to the
 * artifact's path ties both halves together, since it is handed to the preview hook and also
 * decides when a page or picture is built anew. Focus moves in when the pane mounts and may go
 * back when it unmounts. Whether the pane is open is up to the parent, which hears of Escape and
 * the close button through `onClose`.
 */
import { useEffect, useRef, type KeyboardEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Callout, IconButton, Spinner } from '../../../ui'
import {
  useArtifactPreview,
  type ArtifactPreview,
} from '../../components/chat/artifact/artifact-preview'
import { countChanges } from '../../components/chat/artifact/artifact-steps'
import { PageFrame } from '../../components/chat/artifact/PageFrame'
import { useArtifactActions } from '../../components/chat/artifact/useArtifactActions'
import { MarkdownContent } from '../../components/markdown/MarkdownContent'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { useShownTask } from '../../state/store/shown-conversation'
import './artifact-pane.css'

export interface ArtifactPaneProps {
  readonly artifact: ArtifactRecord
  readonly onClose: () => void
}

/** The focus goes to what was opened, and back to where it came from. */
function useVisitingFocus() {
  // The element that gets this ref needs a `tabIndex`, or `focus()` does nothing on an `aside`.
  const pane = useRef<HTMLElement>(null)
  useEffect(() => {
    // Kept for the cleanup: by then React has already set `pane.current` back to null.
    const element = pane.current
    // Has to be read before `focus()`, or it would be the pane itself.
    const before = document.activeElement
    element?.focus()
    return () => {
      // When a focused element leaves the page, the browser falls back to the body, so this means
      // that the focus went away with the pane. Somebody who has clicked into a text field
      // elsewhere meanwhile keeps their place there.
      const isHere = !document.activeElement || document.activeElement === document.body
      if (isHere || element?.contains(document.activeElement)) {
        // A conversation that made room for the pane comes back first.
        requestAnimationFrame(() => before instanceof HTMLElement && before.focus())
      }
    }
  }, [])
  return pane
}

/** Shows what the agent made beside the conversation. */
export function ArtifactPane({ artifact, onClose }: ArtifactPaneProps) {
  const t = useTexts('chat')
  const shell = useTexts('shell')
  const pane = useVisitingFocus()
  const task = useShownTask()
  // An artifact without a path is passed on as an empty one, since the hooks below have to run at
  // every render.
  const path = artifact.path ?? ''
  const { status, openOutside } = useArtifactActions({ record: artifact, canonicalPath: path })
  const changes = countChanges(task?.messages ?? [], path, task?.projectPath ?? '')
  const title = artifact.title ?? t('chatView.artifactCard.fallbackTitle')
  // Keys bubble up from what stands within, so this hears Escape only while the focus is in the
  // pane. A child that uses Escape for itself keeps the pane open by calling `preventDefault`.
  const closeAtEscape = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.defaultPrevented) onClose()
  }
  return (
    // Its own keys belong to what stands within.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <aside
      ref={pane}
      className="artifact-pane"
      aria-label={title}
      tabIndex={-1}
      onKeyDown={closeAtEscape}
    >
      <header className="screen-head">
        <h2 className="crumb-now cut grow" title={title}>
          {title}
        </h2>
        {status && (
          <output className="chat-artifact-facts cut" data-tone={status.tone} title={status.text}>
            {status.text}
          </output>
        )}
        {host.isDesktop && (
          <IconButton
            of="externalLink"
            size="sm"
            label={t('chatView.artifactCard.openInDefaultApp')}
            onClick={() => void openOutside()}
          />
        )}
        <IconButton of="close" size="sm" label={shell('ui.modal.close')} onClick={onClose} />
      </header>
      <Preview {...{ changes, title }} preview={useArtifactPreview(path, changes)} />
    </aside>
  )
}

interface PreviewProps {
  readonly preview: ArtifactPreview
  /** A page or a picture is loaded again only in a new element: its address is the same. */
  readonly changes: number
  readonly title: string
}

function Preview({ preview, changes, title }: PreviewProps) {
  const t = useTexts('chat')
  // There is no default: a kind added to `ArtifactPreview` shows nothing until it has a case here.
  switch (preview.kind) {
    case 'loading':
      return (
        <div className="artifact-pane-wait">
          <Spinner />
        </div>
      )
    case 'failed':
      return (
        <Callout variant="danger" title={t('chatView.artifactCard.couldNotOpen')}>
          {preview.reason}
        </Callout>
      )
    case 'page':
      // When `changes` goes from 2 to 3, React drops the old frame and makes a new one. Whatever
      // people had scrolled to or typed in the page goes with it.
      return <PageFrame key={changes} url={preview.url} title={title} />
    case 'image':
      return (
        <div className="artifact-paper">
          <img key={changes} className="file-picture" src={preview.url} alt={title} />
        </div>
      )
    // Both kinds share the scrolling box and the note below the text; only plain text keeps its
    // line breaks through `pre`.
    case 'markdown':
    case 'plain':
      return (
        // A long text scrolls with the keyboard.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        <div className="artifact-paper" tabIndex={0}>
          {preview.kind === 'plain' ? (
            <pre className="file-text">{preview.text}</pre>
          ) : (
            <MarkdownContent text={preview.text} enableForms={false} />
          )}
          {preview.note && <p className="artifact-note">{preview.note}</p>}
        </div>
      )
  }
}
