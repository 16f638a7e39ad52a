/*
 * Draws the tabs in one scrolling line, with a pointer button at either side when a changed tab
 * lies beyond that edge. Which tabs those are is measured from the drawn dots, not worked out from
 * the props: the effect calls `outOfSight` after drawing, on scrolling and on resizing, and keeps
 * the ids in `hidden`. `pointerTo` turns each id into a button that scrolls the tab into view.
 */
import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { IconButton } from '../../../ui'
import { ChangedDot } from './DocTabList'
import { moveAmongTabs, tabAttributes, type TabsProps } from './tab-keys'
import { tabTitle } from './tab-title'
import './tabs.css'

interface DocTabStripProps extends TabsProps {
  /**
   * Without it there is no add button.
   */
  readonly onAdd?: () => void
}

/** Changed tabs that cannot be seen, by the id of their buttons. */
interface OutOfSight {
  readonly left: string | null
  readonly right: string | null
}

const NONE: OutOfSight = { left: null, right: null }

function outOfSight(strip: HTMLElement): OutOfSight {
  const edge = strip.getBoundingClientRect()
  // The dots come in document order, so the last one beyond the left edge and the first one beyond
  // the right edge are the nearest on each side. One pixel of tolerance absorbs fractions: with
  // the left edge at 100, a dot at 99.5 counts as visible and one at 98.5 does not.
  const dots = Array.from(strip.querySelectorAll('.doc-tab-dot'))
  const tabOf = (dot: Element | undefined) => dot?.closest('[role="tab"]')?.id ?? null
  return {
    left: tabOf(dots.findLast((dot) => dot.getBoundingClientRect().left < edge.left - 1)),
    right: tabOf(dots.find((dot) => dot.getBoundingClientRect().right > edge.right + 1)),
  }
}

/** The tabs of a document in one line above its page, where there is no room beside it. */
export function DocTabStrip(props: DocTabStripProps) {
  const { tabs, activeId, unseen, onSelect } = props
  const t = useTexts('docs')
  const strip = useRef<HTMLDivElement>(null)
  const [hidden, setHidden] = useState(NONE)
  // The observer sees only the strip's own size, so a change of tabs, selection or marks has to
  // start the effect again.
  useEffect(() => {
    const list = strip.current
    if (!list) return undefined
    const measure = () => {
      const now = outOfSight(list)
      // Each measurement makes a new object. Keeping the old one when both ids are equal spares a
      // redraw on every scroll event.
      setHidden((before) => (before.left === now.left && before.right === now.right ? before : now))
    }
    measure()
    const watcher = new ResizeObserver(measure)
    watcher.observe(list)
    list.addEventListener('scroll', measure, { passive: true })
    return () => {
      watcher.disconnect()
      list.removeEventListener('scroll', measure)
    }
  }, [tabs, activeId, unseen])
  const pointerTo = (side: 'left' | 'right') => {
    const id = hidden[side]
    if (id === null) return null
    // Only scrolls and does not select, so the tab stays marked as changed. The scroll event then
    // measures again, which takes the pointer away.
    const show = () =>
      document.querySelector(`#${CSS.escape(id)}`)?.scrollIntoView({ block: 'nearest' })
    return (
      <button
        type="button"
        className="doc-strip-pointer"
        aria-label={t('tabs.showChanged')}
        title={t('tabs.showChanged')}
        onClick={show}
      >
        <span className="doc-tab-dot" />
      </button>
    )
  }
  return (
    <div className="doc-strip">
      {pointerTo('left')}
      {/* oxlint-disable-next-line jsx-a11y/interactive-supports-focus */}
      <div
        ref={strip}
        role="tablist"
        aria-label={t('tabs.label')}
        onKeyDown={(event) => moveAmongTabs(event, props, 'horizontal')}
      >
        {tabs.map((tab) => (
          <button key={tab.id} {...tabAttributes(props, tab)} onClick={() => onSelect(tab.id)}>
            {tabTitle(tab)}
            {unseen.has(tab.id) && tab.id !== activeId && <ChangedDot />}
          </button>
        ))}
      </div>
      {pointerTo('right')}
      {props.onAdd && (
        <IconButton of="plus" size="sm" label={t('tabs.add')} onClick={props.onAdd} />
      )}
    </div>
  )
}
