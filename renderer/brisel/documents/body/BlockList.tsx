import { memo, useCallback, useLayoutEffect, useSyncExternalStore, type FocusEvent } from 'react'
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
import { TableBlock } from '../table/TableBlock'
import type { DocEditableProps } from '../text/DocEditable'
import { BlockGutter, letTabFindHandles } from './BlockGutter'
import type { DocEditor } from './editor'
import type { Row } from './rows'
import './body.css'

export interface BlockHandlers {
  readonly editFor: (id: string) => Omit<DocEditableProps, 'value'>
  readonly addBelow: (id: string) => void
}

interface BlockListProps {
  readonly editor: DocEditor
  readonly handlers: BlockHandlers
}

type BlockRowProps = BlockListProps & Row

const showBlock = (id: string): void =>
  document
    .querySelector(`[data-block-id="${id}"]`)
    ?.scrollIntoView({ block: 'center', behavior: 'smooth' })

function BlockContent(props: BlockRowProps) {
  const { block, editor, editable } = props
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

function BlockRow(props: BlockRowProps) {
  const { block, editor, handlers, editable } = props
  const { id, type } = block
  const isAlone = type === 'divider' || type === 'pending'
  const follow = (event: FocusEvent<HTMLElement>) => {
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
          onAdd={() => handlers.addBelow(id)}
          onOpen={() => editor.menuOf.set(id)}
        />
      )}
      <BlockContent {...props} />
    </div>
  )
}

const RowOf = memo(function RowOf({ id, ...props }: BlockListProps & { readonly id: string }) {
  const { rows } = props.editor
  const follow = useCallback((changed: () => void) => rows.follow(id, changed), [rows, id])
  const row = useSyncExternalStore(follow, () => rows.get(id))
  return row && <BlockRow {...props} {...row} />
})

const GroupOf = memo(function GroupOf({
  ids,
  ...props
}: BlockListProps & { readonly ids: readonly string[] }) {
  return ids.map((id) => <RowOf key={id} id={id} {...props} />)
})

/** The blocks of a tab with their handles. A change draws only those that it is about. */
export const BlockList = memo(function BlockList(props: BlockListProps) {
  const { editor } = props
  const groups = useStore(editor.rows.groups)
  useLayoutEffect(() => editor.settleFocus())
  return groups.map(({ key, ids }) => <GroupOf key={key} ids={ids} {...props} />)
})
