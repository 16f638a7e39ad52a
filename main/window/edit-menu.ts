import type { MenuContext, MenuItem } from '../../shell/types'

const SEPARATOR: MenuItem = { kind: 'separator' }

export const EDIT_MENU: MenuItem = {
  kind: 'submenu',
  label: 'Edit',
  items: [
    { kind: 'item', label: 'Undo', role: 'undo' },
    { kind: 'item', label: 'Redo', role: 'redo' },
    SEPARATOR,
    { kind: 'item', label: 'Cut', role: 'cut' },
    { kind: 'item', label: 'Copy', role: 'copy' },
    { kind: 'item', label: 'Paste', role: 'paste' },
    { kind: 'item', label: 'Select All', role: 'selectAll' },
  ],
}

/** What a right click offers: editing in a field, copying from a selection, else nothing. */
export function contextMenuFor({ editable, selection, can }: MenuContext): readonly MenuItem[] {
  const copy: MenuItem = { kind: 'item', label: 'Copy', role: 'copy', enabled: can.copy }
  if (!editable) return selection === '' ? [] : [copy]
  return [
    { kind: 'item', label: 'Cut', role: 'cut', enabled: can.cut },
    copy,
    { kind: 'item', label: 'Paste', role: 'paste', enabled: can.paste },
    SEPARATOR,
    { kind: 'item', label: 'Select All', role: 'selectAll' },
  ]
}
