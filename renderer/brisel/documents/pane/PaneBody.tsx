/*
 * Lays out the tabs of a document, the page of the chosen one and, with a review, the side that
 * belongs to it. From the pane and the marks it is settled here whether the page can be edited or
 * takes comments, and the children get the answer as props. A wide pane has a tab list that can be
 * hidden, a narrow one a strip. DocBody is keyed by tab and preview revision, so a change of
 * either mounts it afresh. A preview shows no flashes, marks or unseen tabs.
 */
import { useId, useState, type ReactNode, type RefObject } from 'react'
import { textOf } from '../../../../shared/json'
import type { DocRecord, DocTab } from '../../../../shared/documents/document'
import { cx } from '../../../ui'
import { useDraftImageLoader } from '../../components/artifact/draft-images'
import { DocImageLoaderContext } from '../blocks/image-loader'
import { DocBody } from '../body/DocBody'
import type { AskFromDoc } from '../body/requests'
import type { DocSelection } from '../../lib/artifacts/doc-request'
import type { DocReview } from '../review/doc-review'
import { CommentModeToggle, ReviewSide } from '../review/ReviewSide'
import type { DocMarks } from '../review/use-doc-marks'
import { addTab, DocTabList, ShowTabsButton } from '../tabs/DocTabList'
import { DocTabStrip } from '../tabs/DocTabStrip'
import { tabElementId, tabPanelId } from '../tabs/tab-keys'
import { useTabsHidden } from '../tabs/use-tabs-hidden'
import { useUnseenTabs } from '../tabs/use-unseen-tabs'
import { changedBlockIds } from '../versions/changed-blocks'
import type { DocPaneState } from './use-doc-pane'
import { useIsNarrow } from './use-is-narrow'
import '../document-pane.css'

interface PaneBodyProps {
  readonly pane: DocPaneState
  readonly shown: DocRecord
  readonly tab: DocTab
  readonly root: RefObject<HTMLElement | null>
  readonly marks: DocMarks
  readonly review?: DocReview
  readonly canComment?: boolean
  readonly reviewActions?: ReactNode
  readonly onAskAgent?: AskFromDoc
  readonly onSelectionChange: (selection: DocSelection | null) => void
}

/**
 * One shared set, so that a preview passes on the same object at every render.
 */
const NOTHING: ReadonlySet<string> = new Set()

/** The tabs of a document, and the page of the one that is looked at. */
export function PaneBody(props: PaneBodyProps) {
  const { pane, shown, tab, root, marks, review } = props
  const { store, preview, apply, chooseTab } = pane
  // Somebody who can edit takes up commenting only while placing a comment; for somebody who
  // cannot, open marks are enough. So with canEdit false and no preview this is true even when
  // isPlacing is false.
  const commenting = marks.isOpen && !preview && (marks.isPlacing || !pane.canEdit)
  const editable = pane.editable && !commenting
  const idBase = useId()
  const isNarrow = useIsNarrow(root)
  const [isHidden, setIsHidden] = useTabsHidden()
  const [naming, setNaming] = useState<string | null>(null)
  const flashed = useUnseenTabs(store.doc, store.flash, tab.id)
  // The hook above runs in a preview too, as hooks must run at every render; only its result is
  // dropped.
  const unseen = preview ? NOTHING : flashed
  const loader = useDraftImageLoader(textOf(store.card?.['draftUrl']))

  const hasTabs = shown.tabs.length > 1
  const add = async () => {
    const id = await addTab(shown.tabs, apply)
    // Without a new id, the chosen tab, the naming and the list stay as they were.
    if (id === null) return
    chooseTab(id)
    // Turns on nameTitle for the body of the new tab until onNamed clears it.
    setNaming(id)
    setIsHidden(false)
  }
  // With a review, the list, the strip and the body offer no adding; ReviewSide does it through
  // addFromRail.
  const canAddHere = editable && !review
  const addFromRail = () => {
    // Placing ends first: while marks.isPlacing holds, commenting keeps the page from being
    // edited, and the new tab is about to be named.
    review?.isPlacing.set(false)
    void add()
  }
  /** The focus goes along with what it was on. */
  const hide = (next: boolean) => {
    setIsHidden(next)
    const target = next ? '.doc-tabs-show > button' : '.doc-tabs [aria-selected="true"]'
    // The button that shows the tabs is drawn only once isHidden has rendered, so the search waits
    // for the next frame. If it finds nothing, the focus is not moved.
    requestAnimationFrame(() => root.current?.querySelector<HTMLElement>(target)?.focus())
  }
  const tabs = { tabs: shown.tabs, activeId: tab.id, unseen, idBase, onSelect: chooseTab }
  // The list and the strip never stand together: the strip needs isNarrow, the list its opposite.
  const hasList = hasTabs && !isNarrow
  return (
    <div
      className={cx('doc-body', !hasList && 'is-single')}
      data-tabs-hidden={(hasList && isHidden) || undefined}
    >
      {hasList && (
        <DocTabList
          {...tabs}
          editable={editable}
          apply={apply}
          isHidden={isHidden}
          onHide={() => hide(true)}
          addable={!review}
        />
      )}
      {hasList && isHidden && (
        <ShowTabsButton changed={unseen.size > 0} onShow={() => hide(false)} />
      )}
      <div className="doc-main">
        <div className="doc-scroll">
          {hasTabs && isNarrow && (
            <DocTabStrip {...tabs} onAdd={canAddHere ? () => void add() : undefined} />
          )}
          <div
            className="doc-panel"
            {...(hasTabs && {
              role: 'tabpanel',
              id: tabPanelId(idBase),
              'aria-labelledby': tabElementId(idBase, tab.id),
            })}
          >
            <DocImageLoaderContext value={loader}>
              <DocBody
                key={`${tab.id} ${preview?.entry.rev ?? ''}`}
                doc={shown}
                tab={tab}
                editable={editable}
                apply={apply}
                noteTyping={(blockId, ops) => store.noteTyping(blockId, ops, tab.id)}
                flash={preview ? undefined : store.flash}
                changed={preview && store.doc ? changedBlockIds(preview.doc, store.doc) : undefined}
                agentLive={store.agentActive}
                onAddTab={canAddHere ? () => void add() : undefined}
                nameTitle={naming === tab.id}
                onNamed={() => setNaming(null)}
                onAskAgent={preview ? undefined : props.onAskAgent}
                onSelectionChange={props.onSelectionChange}
                onUploadImage={pane.uploadImage}
                commenting={commenting}
                commented={preview ? undefined : marks.commented}
                highlighted={preview ? undefined : marks.highlighted}
                onComment={
                  review && props.canComment && !preview
                    ? (comment) => review.post(comment, comment.text)
                    : undefined
                }
              />
            </DocImageLoaderContext>
          </div>
        </div>
        {review && marks.isOpen && pane.editable && <CommentModeToggle review={review} />}
      </div>
      {review && (
        <ReviewSide
          {...{ review, marks }}
          tabId={tab.id}
          canAsk={props.onAskAgent !== undefined}
          canComment={props.canComment === true}
          onShowTab={chooseTab}
          onAddTab={pane.editable ? addFromRail : undefined}
          actions={props.reviewActions}
        />
      )}
    </div>
  )
}
