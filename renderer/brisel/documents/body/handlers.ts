import type { InsertItem } from '../insert/catalogue'
import type { BlockHandlers } from './BlockList'
import { chooseInsertItem } from './choose-item'
import type { DocEditor } from './editor'
import { onTextWritten, onTextKeyDown } from './text-keys'

/** A press on the insert menu takes the focus off the text first. */
const MENU_GRACE_MS = 120

export interface BodyHandlers extends BlockHandlers {
  readonly choose: (id: string, item: InsertItem) => void
}

/** What every text field of the body does, told once. */
export function handlersFor(editor: DocEditor): BodyHandlers {
  const choose = (id: string, item: InsertItem) => chooseInsertItem(editor, id, item)
  return {
    choose,
    editFor: (id) => ({
      ref: editor.fieldRef(id),
      dataBlock: id,
      onCommit: (text) => editor.commitText(id, text),
      onTyping: (text) => editor.noteTyping(id, text === null ? null : { text }),
      onKeyDown: (event, field) => onTextKeyDown(editor, id, event, field, choose),
      onWritten: (field, length) => onTextWritten(editor, id, field, length),
      onPaste: (_event, text) => editor.pasteBlocks(id, text),
      onPasteImages: (files) => editor.insertImages(files, { blockId: id }),
      onBlur: () => {
        setTimeout(() => {
          if (editor.slash.get()?.blockId === id) editor.slash.set(null)
        }, MENU_GRACE_MS)
      },
    }),
    addBelow: (id) =>
      editor.addParagraph(id, (field) =>
        editor.slash.set({
          blockId: editor.idOf(field) ?? '',
          query: '',
          index: 0,
          fromButton: true,
          rect: field.el?.getBoundingClientRect(),
        }),
      ),
  }
}
