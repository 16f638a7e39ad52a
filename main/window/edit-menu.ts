import type { Translate } from '../../shared/i18n/translate'
import type { AppWindow, MenuContext, MenuItem } from '../../shell/types'
import { texts } from '../system/language'

const SEPARATOR: MenuItem = { kind: 'separator' }

/** Many people on a Mac redo with the key of other systems. */
const secondRedo = (t: Translate<'desktop'>): MenuItem => ({
  kind: 'item',
  label: t('menu.redo'),
  role: 'redo',
  accelerator: 'Cmd+Y',
  hidden: true,
})

export const editMenu = (t: Translate<'desktop'>, platform: string): MenuItem => ({
  kind: 'submenu',
  label: t('menu.edit'),
  items: [
    { kind: 'item', label: t('menu.undo'), role: 'undo' },
    { kind: 'item', label: t('menu.redo'), role: 'redo' },
    SEPARATOR,
    { kind: 'item', label: t('menu.cut'), role: 'cut' },
    { kind: 'item', label: t('menu.copy'), role: 'copy' },
    { kind: 'item', label: t('menu.paste'), role: 'paste' },
    { kind: 'item', label: t('menu.selectAll'), role: 'selectAll' },
    ...(platform === 'darwin' ? [secondRedo(t)] : []),
  ],
})

/** What a right click offers: editing in a field, copying from a selection, else nothing. */
function contextMenuFor(
  { editable, selection, can }: MenuContext,
  t: Translate<'desktop'>,
): readonly MenuItem[] {
  const copy: MenuItem = {
    kind: 'item',
    label: t('menu.copy'),
    role: 'copy',
    enabled: can.copy,
  }
  if (!editable) return selection === '' ? [] : [copy]
  return [
    { kind: 'item', label: t('menu.cut'), role: 'cut', enabled: can.cut },
    copy,
    { kind: 'item', label: t('menu.paste'), role: 'paste', enabled: can.paste },
    SEPARATOR,
    { kind: 'item', label: t('menu.selectAll'), role: 'selectAll' },
  ]
}

/** Opens the menu of a right click, in the app's page or one of the browser's. */
export function showContextMenu(window: AppWindow, context: MenuContext): void {
  const items = contextMenuFor(context, texts())
  if (items.length > 0) void window.popupMenu(items, context.at).catch(() => undefined)
}
