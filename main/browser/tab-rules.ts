import type { Chord, View, ViewRules } from '../../shell/types'
import { guardNavigation, navigationAllowed } from './navigation-guards'
import type { TabDialogs } from './tab-dialogs'
import type { TabHooks } from './tab-types'

/** Whether the letter's key was pressed. Keyboards without Latin letters go by its place. */
const isLetterKey = ({ key, code }: Chord, letter: string): boolean =>
  key.toLowerCase() === letter || (!/^[a-z]$/i.test(key) && code === `Key${letter.toUpperCase()}`)

/** What a site may do, and whom it has to ask. Every permission is refused. */
export function tabRules(
  view: View,
  {
    hooks,
    closedPorts,
  }: { readonly hooks: TabHooks; readonly closedPorts: () => readonly number[] },
  dialogs: TabDialogs,
): ViewRules {
  return {
    navigate: guardNavigation(closedPorts),
    popup: (url) =>
      navigationAllowed(url === '' ? 'about:blank' : url) && hooks.popupAllowed()
        ? 'adopt'
        : 'deny',
    permission: () => false,
    dialog: (dialog) => dialogs.ask(dialog, URL.canParse(view.url) ? new URL(view.url).host : ''),
    login: ({ url }) =>
      new Promise((resolve) => hooks.login({ host: new URL(url).host, respond: resolve })),
    /** The app's own would close its window, or load its page anew, which forgets the browser. */
    shortcut(chord) {
      if (chord.alt) return false
      const isMac = process.platform === 'darwin'
      if (isLetterKey(chord, 'r') && (isMac ? chord.meta : chord.ctrl)) {
        view.reload({ ignoreCache: chord.shift }).catch(() => undefined)
        return true
      }
      return !isMac && chord.ctrl && isLetterKey(chord, 'w')
    },
  }
}
