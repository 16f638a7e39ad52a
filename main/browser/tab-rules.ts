import type { AppWindow, Chord, View, ViewRules } from '../../shell/types'
import { guardNavigation, navigationAllowed } from './navigation-guards'
import type { TabDialogs } from './tab-dialogs'
import type { ShowMenu, TabContext, TabHooks } from './tab-types'

/** Whether the letter's key was pressed. Keyboards without Latin letters go by its place. */
const isLetterKey = ({ key, code }: Chord, letter: string): boolean =>
  key.toLowerCase() === letter || (!/^[a-z]$/i.test(key) && code === `Key${letter.toUpperCase()}`)

/** As in every browser. */
function historyStep({ key, ctrl, meta, alt, shift }: Chord): 'back' | 'forward' | null {
  const onMac = process.platform === 'darwin'
  if (ctrl || shift || (onMac ? alt || !meta : meta || !alt)) return null
  if (key === (onMac ? '[' : 'ArrowLeft')) return 'back'
  return key === (onMac ? ']' : 'ArrowRight') ? 'forward' : null
}

/** Those of the app's page, which stand in no menu: to search, to begin a task, and to leave the page. */
const isForApp = (chord: Chord): boolean =>
  !chord.alt &&
  !chord.shift &&
  (isLetterKey(chord, 'k') || isLetterKey(chord, 'n') || chord.key === 'F6')

/** Presses in the app's page what the site has left. */
async function pressInApp(
  window: AppWindow | null,
  { key, code, ctrl: ctrlKey, meta: metaKey }: Chord,
): Promise<void> {
  const press = JSON.stringify({ key, code, ctrlKey, metaKey, bubbles: true, cancelable: true })
  await window?.main.focus()
  await window?.main.evaluate(
    `void document.body.dispatchEvent(new KeyboardEvent('keydown', ${press}))`,
  )
}

/** What a site may do, and whom it has to ask. Every permission is refused. */
export function tabRules(
  view: View,
  {
    context,
    hooks,
    closedPorts,
    showMenu,
    onPopup,
    onLeave,
    mayLeave,
  }: {
    readonly context: Pick<TabContext, 'window'>
    readonly hooks: TabHooks
    readonly closedPorts: () => readonly number[]
    readonly showMenu: ShowMenu
    /** One is on its way. */
    readonly onPopup: () => void
    /** The page goes on to another. */
    readonly onLeave: () => void
    readonly mayLeave: () => Promise<boolean>
  },
  dialogs: TabDialogs,
): ViewRules {
  const judge = guardNavigation(closedPorts)
  const leave = async (go: () => Promise<void>) => {
    if (await mayLeave()) await go()
  }
  return {
    async navigate(navigation) {
      const verdict = await judge(navigation)
      if (navigation.isMainFrame && verdict === 'allow') onLeave()
      return verdict
    },
    popup(url) {
      const isAllowed = navigationAllowed(url === '' ? 'about:blank' : url) && hooks.popupAllowed()
      if (isAllowed) onPopup()
      return isAllowed ? 'adopt' : 'deny'
    },
    permission: () => false,
    dialog: (dialog) => dialogs.ask(dialog, URL.canParse(view.url) ? new URL(view.url).host : ''),
    login: ({ url }) =>
      new Promise((resolve) => hooks.login({ host: new URL(url).host, respond: resolve })),
    contextMenu(menu) {
      const window = context.window()
      if (window) showMenu(window, menu)
    },
    /** The app's own would close its window, or load its page anew, which forgets the browser. */
    shortcut(chord) {
      const step = historyStep(chord)
      if (step) {
        leave(() => view[step]()).catch(() => undefined)
        return true
      }
      if (isForApp(chord)) {
        pressInApp(context.window(), chord).catch(() => undefined)
        return true
      }
      if (chord.alt) return false
      const isMac = process.platform === 'darwin'
      if (isLetterKey(chord, 'r') && (isMac ? chord.meta : chord.ctrl)) {
        leave(() => view.reload({ ignoreCache: chord.shift })).catch(() => undefined)
        return true
      }
      return !isMac && chord.ctrl && isLetterKey(chord, 'w')
    },
  }
}
