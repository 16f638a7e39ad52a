/*
 * Draws one block with its handles, its state classes and the component for its kind. All that the
 * row shows comes in through props, and memo skips the draw while they are the same. BlockContent
 * sends text blocks to TextBlock and tells the others apart by type; edits leave through
 * editor.post, and the handles call addBelow or set the id in editor.menuOf.
 */
import { memo } from 'react'
import type { DocBlock, DocTab } from '../../../../shared/documents/document'
import { isTextBlock } from '../../../../shared/documents/document'
import { cx } from '../../../ui'
import { CodeBlock } from '../blocks/CodeBlock'
import { DividerBlock } from '../blocks/DividerBlock'
import { ImageFigure } from '../blocks/ImageFigure'
import { MetricsBlock } from '../blocks/MetricsBlock'
import { PendingBlock } from '../blocks/PendingBlock'
import { TextBlock } from '../blocks/TextBlock'
import { ChartBlock } from '../chart/ChartBlock'
import { blockLabel } from '../insert/block-label'
import { TableBlock } from '../table/TableBlock'
import type { DocEditableProps } from '../text/DocEditable'
import { BlockGutter } from './BlockGutter'
import type { DocEditor } from './editor'

export interface BlockHandlers {
  /**
   * Gives the wiring of a text field without its value, which BlockContent adds from the block so
   * that the field shows the current text.
   */
  readonly editFor: (id: string) => Omit<DocEditableProps, 'value'>
  readonly addBelow: (id: string) => void
}

export interface BlockRowProps {
  readonly block: DocBlock
  readonly editor: DocEditor
  readonly handlers: BlockHandlers
  readonly editable: boolean
  /**
   * Passed on to the text block, where it becomes the sign of a numbered item.
   */
  readonly number?: number
  readonly lonely: boolean
  /**
   * Reaches only the pending block, which shows by it whether the writing is under way.
   */
  readonly agentLive: boolean
  /** Only for what draws from other blocks of its tab. */
  readonly tab?: DocTab
  /**
   * This and the next three flags only add classes to the outer element, and several can hold at
   * once.
   */
  readonly flashing: boolean
  readonly changed: boolean
  readonly commented: boolean
  readonly selected: boolean
}

/**
 * Finds a block by the data-block-id that BlockRow puts on its element. If no such element is in
 * the page, nothing happens.
 */
const showBlock = (id: string): void =>
  document
    .querySelector(`[data-block-id="${id}"]`)
    ?.scrollIntoView({ block: 'center', behavior: 'smooth' })

function BlockContent(props: BlockRowProps) {
  const { block, editor, editable } = props
  // This test comes first because it covers several types at once and narrows the block for the
  // switch below. In edit, value and editable stand after the spread, so they win over whatever
  // editFor returns.
  if (isTextBlock(block)) {
    return (
      <TextBlock
        block={block}
        editable={editable}
        number={props.number}
        lonely={props.lonely}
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
      return <CodeBlock block={block} editable={editable} onOps={editor.post} />
    case 'image':
      return <ImageFigure block={block} editable={editable} onOps={editor.post} />
    case 'table':
      return <TableBlock block={block} editable={editable} onOps={editor.post} />
    // A chart needs its tab to read from other blocks; without one nothing is drawn in its place.
    case 'chart':
      return (
        props.tab && (
          <ChartBlock
            block={block}
            tab={props.tab}
            editable={editable}
            onOps={editor.post}
            onShowTable={showBlock}
          />
        )
      )
  }
}

/** A block with its handles. It is drawn anew only when something about it changed. */
export const BlockRow = memo(function BlockRow(props: BlockRowProps) {
  // memo compares each prop by identity. A changed block must therefore arrive as a new object,
  // and editor and handlers should stay the same objects between draws, or every row would be
  // drawn again.
  const { block, editor, handlers, editable } = props
  const { id, type } = block
  return (
    <div
      data-block-id={id}
      data-type={type}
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
          onAdd={() => handlers.addBelow(id)}
          onOpen={() => editor.menuOf.set(id)}
        />
      )}
      <BlockContent {...props} />
    </div>
  )
})
