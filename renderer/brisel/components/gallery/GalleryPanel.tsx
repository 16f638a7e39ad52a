import { useEffect, useRef, type RefObject } from 'react'
import { isOfInputMethod } from '../../../../shared/input-method'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import { changerOf, useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import {
  Button,
  cx,
  Icon,
  IconButton,
  Input,
  Tabs,
  TabsList,
  TabsTab,
  useInFront,
  useSwipeAway,
  useWayBack,
} from '../../../ui'
import { trackHomeGalleryExampleOpened, trackHomeGallerySearched } from '../../lib/analytics/tasks'
import type { GalleryEntry, GalleryManifest } from '../../lib/gallery/manifest'
import {
  ALL_CATEGORIES,
  filterGalleryEntries,
  isSearching,
  type FoundExamples,
  type GalleryPlace,
} from '../../lib/gallery/search'
import { gallery, galleryPlace, hideGallery, loadGallery } from '../../state/gallery'
import { workspace } from '../../state/store/frame'
import { ExampleDetail } from './ExampleDetail'
import { Picture } from './Picture'
import { exampleFacts } from './texts'
import './gallery.css'

const go = changerOf(galleryPlace)

/** What the agent made of one message, to look at and to begin with. */
export function GalleryPanel() {
  const t = useTexts('shell')
  const { manifest } = useStore(gallery)
  const place = useStore(galleryPlace)
  const panel = useRef<HTMLElement>(null)
  const found = manifest && filterGalleryEntries(manifest, place)
  const list = found?.entries ?? []
  const at = list.findIndex(({ id }) => id === place.openId)
  const open = manifest?.entries.find(({ id }) => id === place.openId)
  const step = (by: number) => {
    const next = list[at + by]
    if (!next) return
    trackHomeGalleryExampleOpened(next.id, 'step')
    go({ openId: next.id })
  }
  const { isMobile } = useViewportBreakpoints()
  const hide = () => hideGallery('button')
  const toList = () => go({ openId: null })
  useInFront(panel, isMobile)
  useWayBack(isMobile, hide)
  useWayBack(isMobile && open !== undefined, toList)
  const swipe = useSwipeAway(isMobile ? 'bottom' : null, hide)
  useGalleryKeys(open ? step : null)
  useSearchFocus(panel)
  useSearchNotes(place.query, list.length)
  return (
    <section ref={panel} className="gallery" aria-label={t('gallery.title')} {...swipe}>
      {open ? (
        <ExampleDetail
          key={open.id}
          entry={open}
          position={{ current: at + 1, total: list.length }}
          query={isSearching(place.query) ? place.query.trim() : ''}
          onStep={step}
          onBack={toList}
          onCategory={(category) => go({ category, query: '', openId: null })}
        />
      ) : (
        <ExampleList manifest={manifest} found={found} place={place} />
      )}
    </section>
  )
}

/** Escape puts the gallery away; the arrows lead from one example to the next. */
function useGalleryKeys(step: ((by: number) => void) | null): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isOfInputMethod(event)) return
      if (event.ctrlKey || event.metaKey || event.altKey) return
      const isTyping = event.target instanceof Element && event.target.closest('input, textarea')
      // A menu or a dialog above has the key, or the other workspace.
      if (
        workspace.get() !== 'brisel' ||
        document.querySelector('.popup[data-open], [role=dialog]')
      )
        return
      if (event.key === 'Escape') hideGallery('escape')
      else if (!isTyping && event.key === 'ArrowLeft') step?.(-1)
      else if (!isTyping && event.key === 'ArrowRight') step?.(1)
    }
    return onEvent(window, 'keydown', onKeyDown)
  }, [step])
}

/** Whoever called the gallery can type at once. */
function useSearchFocus(panel: RefObject<HTMLElement | null>): void {
  const { searches } = useStore(gallery)
  useEffect(() => {
    if (searches > 0) panel.current?.querySelector<HTMLElement>('[data-starts]')?.focus()
  }, [searches, panel])
}

const NOTED_AFTER_MS = 1000

function useSearchNotes(query: string, results: number): void {
  useEffect(() => {
    if (!isSearching(query)) return undefined
    const note = () => trackHomeGallerySearched(query.trim().length, results)
    const timer = setTimeout(note, NOTED_AFTER_MS)
    return () => clearTimeout(timer)
  }, [query, results])
}

interface ExampleListProps {
  readonly manifest: GalleryManifest | null
  readonly found: FoundExamples | null
  readonly place: GalleryPlace
}

function ExampleList({ manifest, found, place }: ExampleListProps) {
  const t = useTexts('shell')
  const { isWelcome } = useStore(gallery)
  const product = brandProductName()
  return (
    <>
      <header className="gallery-head is-list">
        <h2>{t('gallery.title')}</h2>
        <IconButton
          of="close"
          size="sm"
          label={t('gallery.hide')}
          onClick={() => hideGallery('button')}
        />
      </header>
      <div className="gallery-page">
        {isWelcome && <h3 className="gallery-welcome">{t('gallery.welcomeTitle', { product })}</h3>}
        <p className="gallery-intro">
          {t(isWelcome ? 'gallery.welcomeIntro' : 'gallery.intro', { product })}
        </p>
        {manifest && found ? <Examples {...{ manifest, found, place }} /> : <NoExamples />}
      </div>
    </>
  )
}

function NoExamples() {
  const t = useTexts('shell')
  const { failure } = useStore(gallery)
  if (!failure) return <p className="gallery-note">{t('gallery.loading')}</p>
  return (
    <div className="gallery-note" role="alert">
      <p>{t('gallery.unavailable')}</p>
      <Button size="sm" onClick={() => void loadGallery()}>
        {t('gallery.retry')}
      </Button>
    </div>
  )
}

interface ExamplesProps {
  readonly manifest: GalleryManifest
  readonly found: FoundExamples
  readonly place: GalleryPlace
}

function Examples({ manifest, found, place: { query, category } }: ExamplesProps) {
  const t = useTexts('shell')
  const isSearch = isSearching(query)
  const product = brandProductName()
  const open = (from: 'start_here' | 'search' | 'list') => (entry: GalleryEntry) => {
    trackHomeGalleryExampleOpened(entry.id, from)
    go({ openId: entry.id })
  }
  const tabs = [
    { value: ALL_CATEGORIES, label: t('gallery.all') },
    ...manifest.sections.map((section) => ({ value: section.category, label: section.category })),
  ]
  return (
    <>
      <Input
        wrapperClassName="gallery-search"
        data-starts=""
        trailing={<Icon of="search" size={14} />}
        aria-label={t('gallery.searchLabel')}
        placeholder={t('gallery.searchPlaceholder')}
        spellCheck={false}
        value={query}
        onChange={(next: string) => go({ query: next })}
      />
      <Tabs value={category} onValueChange={(next: string) => go({ category: next })}>
        <TabsList aria-label={t('gallery.tabsLabel')}>
          {tabs.map(({ value, label }) => {
            const count = found.counts.get(value) ?? 0
            return (
              <TabsTab key={value} value={value} className={cx(count === 0 && 'is-none')}>
                {label} <span className="num">{count}</span>
              </TabsTab>
            )
          })}
        </TabsList>
      </Tabs>
      {isSearch && found.entries.length > 0 && (
        <output className="gallery-label">
          {t('gallery.results', { count: found.entries.length })}
        </output>
      )}
      {found.startHere.length > 0 && (
        <>
          <h3 className="gallery-label">{t('gallery.startHere')}</h3>
          <Cards entries={found.startHere} onOpen={open('start_here')} />
          <h3 className="gallery-label">{t('gallery.allExamples')}</h3>
        </>
      )}
      <Cards entries={found.entries} onOpen={open(isSearch ? 'search' : 'list')} />
      {found.entries.length === 0 && (
        <p className="gallery-note">{t('gallery.noResults', { product })}</p>
      )}
    </>
  )
}

interface CardsProps {
  readonly entries: readonly GalleryEntry[]
  readonly onOpen: (entry: GalleryEntry) => void
}

const Cards = ({ entries, onOpen }: CardsProps) => (
  <div className="examples">
    {entries.map((entry) => (
      <button key={entry.id} type="button" className="example" onClick={() => onOpen(entry)}>
        <Picture src={entry.thumbnail} />
        <span>
          <span className="example-name">{entry.title}</span>
          <span className="example-facts">{exampleFacts(entry)}</span>
        </span>
      </button>
    ))}
  </div>
)
