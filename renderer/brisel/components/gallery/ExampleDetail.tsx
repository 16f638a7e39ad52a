/*
 * Shows one gallery example as a page: a head for finding one's way, the picture, the answer and
 * files that came of it, and the buttons that begin with it. The entry comes in through props, and
 * moving to another example or back is left to the parent's callbacks. Only the foot reads shared
 * state, server health and the new draft's attachments, to decide whether its main button may send
 * at once or just start.
 */
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { brandProductName } from '../../../lib/product-name'
import {
  getDraftAttachments,
  subscribeDraftAttachments,
} from '../../../lib/drafts/composer-attachments'
import { useTexts } from '../../../lib/i18n'
import { openAddress } from '../../../lib/open-address'
import { useStore } from '../../../lib/store'
import { Button, Icon, IconButton } from '../../../ui'
import { answerMarkdown } from '../../lib/gallery/answer-markdown'
import type { ExampleAnswer, ExampleFile, GalleryEntry } from '../../lib/gallery/manifest'
import { hideGallery, startExample, startOwnWork } from '../../state/gallery'
import { health } from '../../state/store/server'
import { MarkdownContent } from '../markdown/MarkdownContent'
import { BreadcrumbButton, BreadcrumbSeparator } from '../shell/Breadcrumbs'
import { Picture } from './Picture'
import { exampleOrigin } from './texts'
import './gallery.css'

interface ExampleDetailProps {
  /**
   * The optional parts of an entry are each tested before they are drawn, so a sparse entry gives
   * a shorter page rather than empty boxes.
   */
  readonly entry: GalleryEntry
  /**
   * Counted from 1: the step back is disabled at 1 and the step forward at total.
   */
  readonly position: { readonly current: number; readonly total: number }
  /** What was searched for, to go back to. */
  readonly query: string
  /**
   * Gets -1 or 1, relative to the entry on show; the parent works out which entry that is.
   */
  readonly onStep: (by: number) => void
  readonly onBack: () => void
  readonly onCategory: (category: string) => void
}

/** One example: what came of it, and the ways to begin with it. */
export function ExampleDetail(props: ExampleDetailProps) {
  const { entry } = props
  const t = useTexts('shell')
  const title = useRef<HTMLHeadingElement>(null)
  // Puts the focus on the title when the page appears, which the heading allows through its
  // tabIndex of -1. The empty dependency list means that a new entry in the same mounted component
  // does not move the focus again.
  useEffect(() => title.current?.focus(), [])
  return (
    <>
      <Head {...props} />
      <div className="gallery-page">
        <figure className="gallery-picture">
          <Picture src={entry.thumbnail} />
          {entry.address && (
            <figcaption>
              <button
                type="button"
                className="gallery-play"
                onClick={() => openAddress(entry.address ?? '')}
              >
                <Icon of="externalLink" />
                {t('gallery.playInBrowser')}
              </button>
            </figcaption>
          )}
        </figure>
        <h2 ref={title} className="gallery-title" tabIndex={-1} data-starts="">
          {entry.title}
        </h2>
        {entry.description && <p className="gallery-about">{entry.description}</p>}
        {entry.answer && <Answer id={entry.id} answer={entry.answer} />}
        <Files entry={entry} />
        <p className="gallery-facts">{exampleOrigin(entry)}</p>
      </div>
      <Actions entry={entry} />
    </>
  )
}

/**
 * Both the arrow and the gallery's name in the path call onBack. Only the arrow's label tells
 * whether that leads to search results or to the whole gallery; an empty query counts as no
 * search.
 */
function Head(props: ExampleDetailProps) {
  const { entry, position, query, onStep, onBack, onCategory } = props
  const t = useTexts('shell')
  return (
    <header className="gallery-head">
      <IconButton
        of="arrowLeft"
        size="sm"
        iconSize={16}
        label={query ? t('gallery.backToResults', { query }) : t('gallery.backToAll')}
        onClick={onBack}
      />
      <nav className="gallery-path" aria-label={t('gallery.breadcrumb')}>
        <BreadcrumbButton label={t('gallery.title')} onClick={onBack} />
        {entry.category && (
          <>
            <BreadcrumbSeparator />
            <BreadcrumbButton label={entry.category} onClick={() => onCategory(entry.category)} />
          </>
        )}
      </nav>
      <span className="gallery-at">{t('gallery.position', position)}</span>
      <IconButton
        of="chevLeft"
        size="sm"
        label={t('gallery.previous')}
        disabled={position.current <= 1}
        onClick={() => onStep(-1)}
      />
      <IconButton
        of="chevRight"
        size="sm"
        label={t('gallery.next')}
        disabled={position.current >= position.total}
        onClick={() => onStep(1)}
      />
      <IconButton
        of="close"
        size="sm"
        label={t('gallery.hide')}
        onClick={() => hideGallery('button')}
      />
    </header>
  )
}

interface AnswerProps {
  readonly id: string
  readonly answer: ExampleAnswer
}

/**
 * Blocks and draft are independent, so either may be missing while the heading stays. The blocks
 * are turned into Markdown and shown with forms, charts and word animation off, as this is a
 * finished answer and not a running one.
 */
function Answer({ id, answer: { blocks, draft } }: AnswerProps) {
  const t = useTexts('shell')
  return (
    <>
      <h3 className="gallery-label">{t('gallery.whatItMade', { product: brandProductName() })}</h3>
      {blocks.length > 0 && (
        <MarkdownContent
          id={`example ${id}`}
          text={answerMarkdown(blocks)}
          variant="user"
          size="dense"
          enableForms={false}
          enableCharts={false}
          animateStreamingWords={false}
        />
      )}
      {draft && (
        <div className="gallery-draft">
          {draft.label && <b>{draft.label}</b>}
          {draft.text}
        </div>
      )}
    </>
  )
}

function Files({ entry: { files, sampleInput } }: { readonly entry: GalleryEntry }) {
  const t = useTexts('shell')
  // The sample input becomes a list of none or one, so that it can be drawn like the files made by
  // the example. Without a description of its own it gets a general one, which tells it apart from
  // the results.
  const given: readonly ExampleFile[] = sampleInput
    ? [{ ...sampleInput, what: sampleInput.what || t('gallery.sampleInput') }]
    : []
  const all = [...files, ...given]
  // Leaves out the list element altogether when there is nothing to download.
  if (all.length === 0) return null
  return (
    <ul className="gallery-files">
      {all.map(({ label, name, what, href }) => (
        <li key={href}>
          <Icon of="doc" />
          <span className="grow">
            <span className="cut">{label || name || what}</span>
            {what && (label || name) && <span className="gallery-what cut">{what}</span>}
          </span>
          <Button variant="subtle" size="sm" onClick={() => openAddress(href)}>
            {t('gallery.download')}
          </Button>
        </li>
      ))}
    </ul>
  )
}

/** What is attached goes with the message, so that nothing may be sent over the person's head. */
const useHasFiles = (): boolean =>
  useSyncExternalStore(subscribeDraftAttachments, () => getDraftAttachments('new').length > 0)

function Actions({ entry }: { readonly entry: GalleryEntry }) {
  const t = useTexts('shell')
  // Anything but a plain true counts as not ready, including a health answer that lacks the field.
  const isReady = useStore(health)['config_ready'] === true
  const hasFiles = useHasFiles()
  // Sending at once takes three things: an entry meant for it, no attached files and a ready
  // configuration. An entry with start set to send and one file waiting in the new draft gives
  // false, so the button reads as a start and not as a try. The label, the note and the call all
  // use this one value, which keeps what is said in step with what is asked for.
  const sends = entry.start === 'send' && !hasFiles && isReady
  return (
    <footer className="gallery-foot">
      <div className="gallery-actions">
        <Button variant="primary" onClick={() => startExample(entry, sends)}>
          {t(sends ? 'gallery.tryIt' : 'gallery.start')}
        </Button>
        {entry.start === 'fill' && <Button onClick={startOwnWork}>{t('gallery.ownFile')}</Button>}
      </div>
      <p>{t(sends ? 'gallery.tryItNote' : 'gallery.startNote')}</p>
    </footer>
  )
}
