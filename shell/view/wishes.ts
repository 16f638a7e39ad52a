import type { HostEvent } from '../host-page/calls'
import { APP_HOST } from '../own-origin'
import type { Session } from '../browser/pipe'
import type { ViewRules } from '../types'
import type { InnerView } from './inner-view'

/** What a page wishes and the browser would ask a person about. */
export type Wish = Extract<HostEvent, { readonly requestId: number }>

interface Answer {
  readonly accept: boolean
  readonly text?: string
}

/** A download is judged by who saves it, once its name is known. */
const unasked: readonly string[] = ['download']
/** Browsers let a page copy at a click without asking. Other pages than the app's may be clicked by programs. */
const unaskedByApp: readonly string[] = [...unasked, 'clipboardSanitizedWrite']

/** What the rules say to a wish. Where they say nothing, the page gets nothing. */
export async function answerWish(
  wish: Wish,
  rules: ViewRules,
  view: Pick<InnerView, 'url' | 'isAppPage'>,
): Promise<Answer> {
  if (wish.kind === 'popup') return { accept: false }
  if (wish.kind === 'login') {
    const credentials = await rules.login?.(wish.challenge)
    return credentials ? { accept: true, text: JSON.stringify(credentials) } : { accept: false }
  }
  if (wish.kind === 'permission') {
    if ((view.isAppPage ? unaskedByApp : unasked).includes(wish.name)) return { accept: true }
    const origin = originOf(wish.url)
    // The browser names the site that asks, not the frame.
    const isMainFrame = origin === originOf(view.url)
    return { accept: rules.permission?.(wish.name, { origin, isMainFrame }) ?? false }
  }
  const kind = (['alert', 'confirm', 'prompt', 'beforeunload'] as const).find(
    (known) => known === wish.type,
  )
  if (!rules.dialog || !kind) return { accept: kind === 'alert' }
  const { message, defaultText } = wish
  return rules.dialog({ kind, message, defaultText }).catch(() => ({ accept: false }))
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : 'null')

/** The browser never asks about these in a view, so the app's page gets its answer beforehand. */
export function grantNotifications(root: Session, rules: ViewRules): void {
  const origin = `http://${APP_HOST}`
  const isAllowed = rules.permission?.('notifications', { origin, isMainFrame: true }) ?? false
  root.tell('Browser.setPermission', {
    origin,
    permission: { name: 'notifications' },
    setting: isAllowed ? 'granted' : 'denied',
  })
}
