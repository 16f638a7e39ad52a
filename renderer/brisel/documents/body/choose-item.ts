import { insertObjectBlock } from '../editing/turn-into'
import { isTextType } from '../../../../shared/documents/document'
import type { InsertItem } from '../insert/catalogue'
import type { DocEditor } from './editor'
import { insertCodeBlock } from './text-keys'

/** What the insert menu does to the line that it stands under. */
export function chooseInsertItem(editor: DocEditor, id: string, { type, level }: InsertItem): void {
  const block = editor.textBlockOf(id)
  if (!block) return
  const field = editor.field(id)
  const typed = { ...block, text: editor.textIn(id) }
  if (type === 'image') {
    // The typed text stays until there are pictures: the picker can be left without any.
    editor.pickImages(id)
    return
  }
  if (type === 'ask') {
    editor.edit({
      ops: typed.text === '' ? [] : [{ op: 'update', id, set: { text: '' } }],
      write: { id, text: '' },
    })
    const rect = field?.el?.getBoundingClientRect()
    editor.composer.set({ mode: 'write', rect, blockIds: [id], quote: '' })
    return
  }
  if (type === 'code') insertCodeBlock(editor, typed)
  else if (isTextType(type)) {
    editor.turnInto(id, { type, level }, '')
    field?.set('')
    editor.focus(id, 'start')
  } else editor.edit(insertObjectBlock(typed, type))
}
