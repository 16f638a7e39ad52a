import { useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { createStore, useStore } from '../../../lib/store'
import {
  docShareAtPointer,
  docShareForKey,
  docShareOf,
  docSplitColumns,
  MAX_PERCENT,
  MIN_PERCENT,
  sharePercent,
} from './share'
import './beside.css'

/** The same for all documents, for as long as the window lives. */
const docShare = createStore(docShareOf())

/** The edge between a task and its document, to be drawn or moved by key. */
export function DocColumnResizer() {
  const t = useTexts('docs')
  const share = useStore(docShare)
  const edge = useRef<HTMLHRElement>(null)
  const [area, setArea] = useState<DOMRect | null>(null)
  const around = () => edge.current?.closest<HTMLElement>('.screen')
  useLayoutEffect(() => {
    around()?.style.setProperty('--beside-columns', docSplitColumns(share))
  }, [share])
  const end = () => setArea(null)
  return (
    // A separator that can be moved is a control.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <hr
      ref={edge}
      className="doc-resizer"
      aria-orientation="vertical"
      aria-label={t('column.resize')}
      aria-valuemin={MIN_PERCENT}
      aria-valuemax={MAX_PERCENT}
      aria-valuenow={sharePercent(share)}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
      data-active={area !== null || undefined}
      onKeyDown={(event) => {
        const next = docShareForKey(share, event.key)
        if (next === null) return
        event.preventDefault()
        docShare.set(next)
      }}
      onPointerDown={(event) => {
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        setArea(around()?.getBoundingClientRect() ?? null)
      }}
      onPointerMove={(event) => {
        if (area) docShare.set(docShareAtPointer(area, event.clientX))
      }}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    />
  )
}
