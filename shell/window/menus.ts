/*
 * Shows a window's menu bar and popup menus through the page around its views, and runs the items
 * that are picked there or called by their keys. The items stay on this side: the page gets plain
 * entries with numbers for ids, and a number that comes back is looked up in the list made by the
 * same drawing. The bar's list is kept until the next bar is set, while a popup holds its own
 * until it is answered. Picks and chords both end in the same function, which decides whether and
 * how an item runs.
 */
import type { Chord, HostPage, MenuEntry, Report } from '../host-page/calls'
import type { MenuItem, MenuRole, Point } from '../types'
import type { InnerView } from '../view/inner-view'
import type { WindowFrame } from './frame'
import { pressForPerson } from './keyboard'
import { describeKeys, findByChord, type Command } from './keys'

/** The editing commands, as the browser calls them and as their keys are. */
const editing: Readonly<Partial<Record<MenuRole, readonly [command: string, key: string]>>> = {
  undo: ['undo', 'z'],
  redo: ['redo', 'y'],
  cut: ['cut', 'x'],
  copy: ['copy', 'c'],
  paste: ['paste', 'v'],
  selectAll: ['selectAll', 'a'],
}

/** The menus of one window: the bar, those that pop up, and the keys that stand for their items. */
export function createMenus(
  page: HostPage,
  main: InnerView,
  views: () => readonly InnerView[],
  frame: WindowFrame,
) {
  let bar: readonly MenuItem[] = []
  let barItems: readonly Command[] = []

  // The editing command travels with a key press, so it works on whatever has the focus inside the
  // view. The view must therefore have the focus before the key is sent. Undo, for one, is sent as
  // z with the code KeyZ.
  const edit = async ([command, key]: readonly [string, string]) => {
    const focused = await page.call('focusedView')
    // The views are asked for anew each time, as they come and go. With none of them focused, the
    // app's page gets the command.
    const view = views().find(({ id }) => id === focused) ?? main
    await page.call('focusView', view.id)
    const code = `Key${key.toUpperCase()}`
    pressForPerson(view, { type: 'rawKeyDown', key, code, commands: [command] })
    pressForPerson(view, { type: 'keyUp', key, code })
  }
  const act = async (role: MenuRole): Promise<unknown> => {
    const editor = editing[role]
    if (editor) return edit(editor)
    if (role === 'reload' || role === 'forceReload')
      return main.reload({ ignoreCache: role === 'forceReload' })
    if (role === 'toggleDevTools') return main.toggleDevTools()
    if (role === 'zoomIn') return page.call('zoomView', main.id, 1)
    if (role === 'zoomOut') return page.call('zoomView', main.id, -1)
    if (role === 'resetZoom') return page.call('zoomView', main.id, 0)
    if (role === 'togglefullscreen') return frame.toggleFullScreen()
    if (role === 'minimize') return frame.minimise()
    if (role === 'close') return page.session.send('Page.close')
    if (role === 'hide' || role === 'hideOthers' || role === 'unhide') return frame.showApps(role)
    return undefined
  }
  const run = (item: Command | undefined) => {
    // Only an explicit false disables an item, the same rule by which the entries are drawn.
    if (!item || item.enabled === false) return
    // An item with both a click and a role runs its click alone. Nobody waits for a role's work,
    // so its failure ends here.
    if (item.click) item.click()
    else if (item.role) act(item.role).catch(() => undefined)
  }
  // Chords are looked up in the bar only, not in popups. An item that has F10 for itself goes
  // before the opening of the bar.
  const press = (chord: Chord) => {
    const item = findByChord(bar, chord)
    if (item) run(item)
    else if (chord.key === 'F10') page.tell('openMenuBar')
  }
  const report = (view: InnerView) => async (seen: Report) => {
    if (seen.kind === 'key' && !view.takesShortcut(seen.chord)) press(seen.chord)
    if (seen.kind !== 'menu') return
    const { editable, selection, linkUrl, secret } = seen
    const at = await page.call('locate', view.id, seen)
    // In a secret field with text selected, cut and copy are both off and paste stays on.
    const copy = selection !== '' && !secret
    const can = { cut: editable && copy, copy, paste: editable }
    view.showMenu({ at, editable, selection, linkUrl, can })
  }
  main.onReport(report(main))

  return {
    press,
    report,
    // An id that fits no item gives undefined, which is ignored.
    pick: (id: string) => run(barItems[Number(id)]),
    setBar(items: readonly MenuItem[]) {
      // Chords search the items as they were given, so a hidden item still answers to its keys
      // although it isn't drawn.
      bar = items
      const drawn = draw(items)
      barItems = drawn.commands
      page.tell('setMenuBar', drawn.entries)
    },
    // The item runs before its id is returned. Null means that nothing was picked, or that the
    // item has no id.
    async popup(items: readonly MenuItem[], at: Point): Promise<string | null> {
      const { entries, commands } = draw(items)
      // Separators and empty submenus alone make no menu worth opening.
      if (commands.length === 0) return null
      const picked = await page.call('popupMenu', entries, at)
      const item = picked === null ? undefined : commands[Number(picked)]
      run(item)
      return item?.id ?? null
    },
  }
}

const isShown = (item: MenuItem): boolean => item.kind !== 'item' || !item.hidden

/** Numbers the items of a menu at every depth, so that a pick can be told in one number. */
function draw(items: readonly MenuItem[]): {
  readonly entries: readonly MenuEntry[]
  readonly commands: readonly Command[]
} {
  const commands: Command[] = []
  const entryOf = (item: MenuItem): MenuEntry => {
    if (item.kind === 'separator') return item
    if (item.kind === 'submenu') return { ...item, items: item.items.filter(isShown).map(entryOf) }
    // The item is added first, so its number is the length less one. Hidden items are filtered out
    // before this and use up no number: Reload, Zoom In in a submenu and then Settings get 0, 1
    // and 2.
    commands.push(item)
    return {
      kind: 'item',
      id: String(commands.length - 1),
      label: item.label,
      keys: describeKeys(item),
      enabled: item.enabled !== false,
    }
  }
  return { entries: items.filter(isShown).map(entryOf), commands }
}
