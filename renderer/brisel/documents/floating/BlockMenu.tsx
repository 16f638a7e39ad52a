/*
 * Opens the options menu for the block whose id is in editor.menuOf and carries out the choice.
 * Options become menu entries, whose clicks go through run: it posts operations, turns the block
 * into another kind, or opens the composer with a quote of the block. Closing sets menuOf back to
 * null, and the unmount then tidies up the handle and the focus.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, Menu, type MenuEntry } from '../../../ui'
import { isTextBlock } from '../../../../shared/documents/document'
import type { DocEditor } from '../body/editor'
import { handleOf } from './block-handle'
import { MENU_ICONS } from '../insert/block-icons'
import {
  blockOptionsItems,
  type BlockOption,
  type BlockOptionAction,
} from '../insert/block-options'
import { blockPlainText } from '../model/block-text'

const LONGEST_QUOTE = 600

function run(editor: DocEditor, id: string, action: BlockOptionAction): void {
  if (action.kind === 'change') {
    void editor.post(action.ops)
    // A deleted block cannot keep the focus, so it goes on to the block below, or to the one above
    // when goOn finds none there.
    const isGone = action.ops.some(({ op }) => op === 'delete')
    if (isGone && !editor.goOn(id, 'down')) editor.goOn(id, 'up')
  } else if (action.kind === 'turn') editor.turnInto(id, action.into, editor.textIn(id))
  else {
    // Measured now, as the composer opens only in a later task.
    const rect = handleOf(id)?.closest('[data-block-id]')?.getBoundingClientRect()
    const block = editor.blockOf(id)
    // The quote uses the text that textIn answers for the field, in place of the one stored in the
    // block.
    const text = isTextBlock(block) ? { ...block, text: editor.textIn(id) } : block
    const quote = blockPlainText(text).slice(0, LONGEST_QUOTE)
    // The menu gives the focus back first.
    setTimeout(() => editor.composer.set({ mode: 'edit', rect, blockIds: [id], quote }))
  }
}

/** The menu of the block whose handle was pressed. */
export function BlockMenu({ editor }: { readonly editor: DocEditor }) {
  const id = useStore(editor.menuOf)
  // The key makes a new menu for each block, so the former handle gets its cleanup before another
  // is looked up.
  return id && <OpenMenu key={id} editor={editor} id={id} />
}

function OpenMenu({ editor, id }: { readonly editor: DocEditor; readonly id: string }) {
  const t = useTexts('docs')
  // Looked up once and kept, so that the cleanup resets the same element that was marked as
  // expanded.
  const [handle] = useState(() => handleOf(id))
  useEffect(() => {
    handle?.setAttribute('aria-expanded', 'true')
    return () => {
      handle?.setAttribute('aria-expanded', 'false')
      // What was chosen may have taken the focus elsewhere.
      const { activeElement } = document
      // The handle takes the focus only if nobody else has it: it lies on the body or still in a
      // menu. After a deletion the handle is no longer in the page and is passed over.
      const isFree = activeElement === document.body || activeElement?.closest('[role="menu"]')
      if (isFree && handle?.isConnected) handle.focus({ preventScroll: true })
    }
  }, [handle])

  // Calls itself for submenus. An option without an action gets no click handler.
  const entryFor = ({ key, label, danger, action, submenu }: BlockOption): MenuEntry => {
    const icon = MENU_ICONS[key]
    return {
      key,
      label,
      danger,
      icon: icon && <Icon of={icon} size={14} />,
      submenu: submenu?.map(entryFor),
      onClick: action && (() => run(editor, id, action)),
    }
  }
  const at = editor.blocks.findIndex((block) => block.id === id)
  const groups = blockOptionsItems(editor.blocks, at, editor.can.canAsk)
  return (
    <Menu
      open
      anchor={handle}
      align="start"
      ariaLabel={t('block.optionsMenu')}
      items={groups.flatMap((group, number) => [
        number > 0 && { divider: true },
        ...group.map(entryFor),
      ])}
      onClose={() => editor.menuOf.set(null)}
    />
  )
}
