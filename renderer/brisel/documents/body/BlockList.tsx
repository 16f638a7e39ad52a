/*
 * Draws the blocks of a tab in segments, so that a long document need not have all its rows live
 * at once. useSegments splits the groups of the row store; a drawn segment becomes DrawnBlocks and
 * any other a RestingBlocks, and both get onDraw. Within a drawn segment each RowOf follows its
 * own id in the store, so a change to one block reaches its row without passing through the list.
 * BlockRow then adds the handles and state classes, and BlockContent picks the component for the
 * kind.
 */
import {
  memo,
  useCallback,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
  type FocusEvent,
} from 'react'
import { isTextBlock } from '../../../../shared/documents/document'
import { useStore } from '../../../lib/store'
import { cx } from '../../../ui'
import { CodeBlock } from '../blocks/CodeBlock'
import { DividerBlock } from '../blocks/DividerBlock'
import { ImageFigure } from '../blocks/ImageFigure'
import { MetricsBlock } from '../blocks/MetricsBlock'
import { PendingBlock } from '../blocks/PendingBlock'
import { TextBlock } from '../blocks/TextBlock'
import { ChartBlock } from '../chart/ChartBlock'
import { blockLabel } from '../insert/block-label'
import { showBlock } from '../near/show-block'
import {
  isSameSegment,
  useSegments,
  useWatchedSegment,
  type Segment,
  type Segments,
} from '../near/use-segments'
import { TableBlock } from '../table/TableBlock'
import type { DocEditableProps } from '../text/DocEditable'
import { BlockGutter, letTabFindHandles } from './BlockGutter'
import type { DocEditor } from './editor'
import type { Group } from './groups'
import { RestingBlocks } from './RestingBlocks'
import type { Row, RowStore } from './rows'
import { useLists } from './use-lists'
import './body.css'

export interface BlockHandlers {
  /**
   * Value is left out because BlockContent fills it in from the block itself.
   */
  readonly editFor: (id: string) => Omit<DocEditableProps, 'value'>
  readonly addBelow: (id: string) => void
}

interface BlockListProps {
  readonly editor: DocEditor
  readonly handlers: BlockHandlers
}

interface BlockRowProps extends BlockListProps, Row {
  /** The items of the list that begins here. */
  readonly items?: string
}

/**
 * Text blocks are taken first, which leaves the switch only the other kinds. Most edits go out
 * through editor.post; the code block also reports text that is not yet a change, with null once
 * there is none.
 */
function BlockContent(props: BlockRowProps) {
  const { block, editor, editable } = props
  if (isTextBlock(block)) {
    return (
      <TextBlock
        block={block}
        editable={editable}
        number={props.number}
        lonely={props.lonely}
        itemId={editor.rows.itemId(block.id)}
        onOps={editor.post}
        edit={{ ...props.handlers.editFor(block.id), value: block.text, editable }}
      />
    )
  }
  switch (block.type) {
    case 'divider':
      return <DividerBlock />
    case 'pending':
      return <PendingBlock block={block} live={props.agentLive} />
    case 'metrics':
      return <MetricsBlock block={block} editable={editable} onOps={editor.post} />
    case 'code':
      return (
        <CodeBlock
          block={block}
          editable={editable}
          onOps={editor.post}
          onTyping={(code) => editor.noteTyping(block.id, code === null ? null : { code })}
          onLeave={editor.leave}
        />
      )
    case 'image':
      return <ImageFigure block={block} editable={editable} onOps={editor.post} />
    case 'table':
      return (
        <TableBlock block={block} editable={editable} onOps={editor.post} onLeave={editor.leave} />
      )
    // A chart is drawn only when the row carries its sources; without them the block has handles
    // but no content.
    case 'chart':
      return (
        props.sources && (
          <ChartBlock
            block={block}
            tab={props.sources}
            editable={editable}
            onOps={editor.post}
            onShowTable={showBlock}
          />
        )
      )
  }
}

function BlockRow(props: BlockRowProps) {
  const { block, editor, handlers, editable } = props
  const { id, type } = block
  // These kinds hold nothing that can take the focus, so their handles must stay in the Tab order
  // by themselves.
  const isAlone = type === 'divider' || type === 'pending'
  const follow = (event: FocusEvent<HTMLElement>) => {
    // React's focus and blur bubble, so this hears every field in the block. A move within the
    // block first sets the handles to -1 and then back to 0; leaving it ends at -1. For a lone
    // block that last step would put its handles out of Tab's reach.
    if (!isAlone) letTabFindHandles(event.currentTarget, event.type === 'focus')
  }
  return (
    <div
      data-block-id={id}
      data-type={type}
      onFocus={follow}
      onBlur={follow}
      className={cx(
        'doc-block',
        props.flashing && 'is-flashing',
        props.changed && 'is-changed',
        props.commented && 'is-commented',
        props.selected && 'is-selected',
      )}
    >
      {editable && (
        <BlockGutter
          label={blockLabel(block)}
          isAlone={isAlone}
          className={type === 'table' ? 'doc-table-gutter' : undefined}
          onAdd={() => handlers.addBelow(id)}
          onOpen={() => editor.menuOf.set(id)}
        />
      )}
      {props.items && <ListAround items={props.items} rows={editor.rows} />}
      <BlockContent {...props} />
    </div>
  )
}

/**
 * An empty element that claims the items through aria-owns, as the blocks lie side by side and
 * have no common list element around them.
 */
function ListAround({ items, rows }: { readonly items: string; readonly rows: RowStore }) {
  // The block ids arrive as one string parted by spaces. Each must go through the same itemId that
  // BlockContent hands to TextBlock, or the list would point at nothing.
  const owned = items.split(' ').map(rows.itemId).join(' ')
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- its items stand elsewhere
  return <div role="list" aria-owns={owned} />
}

interface RowOfProps extends BlockListProps {
  readonly id: string
  readonly isFirst: boolean
  /**
   * A string rather than an array, so that memo sees equal lists as equal.
   */
  readonly items?: string
}

const RowOf = memo(function RowOf({ id, isFirst, ...props }: RowOfProps) {
  const { rows } = props.editor
  // Kept stable because useSyncExternalStore subscribes anew whenever it is given another
  // function.
  const follow = useCallback((changed: () => void) => rows.follow(id, changed), [rows, id])
  // The store has to return the same object until the row changes; a fresh one at each call would
  // make React draw without end. A row that is gone gives nothing to draw.
  const row = useSyncExternalStore(follow, () => rows.get(id))
  return (
    row && (
      <>
        {/* The distance between two blocks depends on both, and this one's neighbour is in another group. */}
        {isFirst && row.below && <div className="doc-block" data-type={row.below} hidden />}
        <BlockRow {...props} {...row} />
      </>
    )
  )
})

interface DrawnBlocksProps extends BlockListProps, Pick<Segments<Group>, 'onDraw'> {
  readonly segment: Segment<Group>
}

/**
 * Only the segments are compared, so a new onDraw, editor or handlers does not by itself draw the
 * blocks again. What those hold must stay valid across draws.
 */
const DrawnBlocks = memo(
  function DrawnBlocks({ segment, onDraw, ...props }: DrawnBlocksProps) {
    const box = useRef<HTMLDivElement>(null)
    useWatchedSegment(box, segment, onDraw)
    // Without a dependency list this runs after each draw of the segment, before the browser
    // paints, when new blocks are already in the page and can take the focus.
    useLayoutEffect(() => props.editor.settleFocus())
    // The groups are laid out as one flat run, so isFirst marks the first block of the segment and
    // not of each group.
    const ids = segment.groups.flatMap((group) => group.ids)
    const lists = useLists(props.editor.rows, segment.groups)
    return (
      <div ref={box} className="doc-group">
        {ids.map((id, at) => (
          <RowOf key={id} id={id} isFirst={at === 0} items={lists.get(id)} {...props} />
        ))}
      </div>
    )
  },
  (one, other) => isSameSegment(one.segment, other.segment),
)

/** The blocks of a tab with their handles. A change draws only those that it is about. */
export const BlockList = memo(function BlockList(props: BlockListProps) {
  const { rows } = props.editor
  // Following the groups here means that the list draws again when the grouping changes, while
  // changes within a row are left to RowOf.
  const { segments, heights, onDraw } = useSegments(useStore(rows.groups))
  return segments.map((segment) =>
    segment.isDrawn ? (
      <DrawnBlocks key={segment.key} {...{ segment, onDraw }} {...props} />
    ) : (
      <RestingBlocks key={segment.key} {...{ segment, rows, heights, onDraw }} />
    ),
  )
})
