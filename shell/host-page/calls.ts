import type { Session } from '../browser/pipe'
import type {
  Bounds,
  Chord,
  ClosedPlaces,
  LoginChallenge,
  Off,
  Point,
  Question,
  Size,
  ViewStatus,
} from '../types'

export type { Chord, Question } from '../types'

/** What the main process asks of the host page, and what that and the scripts in views tell it. */

export type MenuEntry =
  | { readonly kind: 'separator' }
  | {
      readonly kind: 'item'
      readonly id: string
      readonly label: string
      readonly keys: string
      readonly enabled: boolean
    }
  | { readonly kind: 'submenu'; readonly label: string; readonly items: readonly MenuEntry[] }

export interface ElementOptions {
  readonly id: string
  readonly partition: string
  /** Its first page; the address tells the main process which of the browser's targets is this view. */
  readonly src: string
  /** Marks the view's requests to the local server, so that the relay knows who asks. */
  readonly tag: {
    readonly header: string
    readonly secret: string
    readonly urls: readonly string[]
  }
  /** Where its pages may not go. Null for the app's own, which is trusted. */
  readonly closed: ClosedPlaces | null
}

/** A place beside the main view's own, above or behind it. */
export type Placement =
  | { readonly kind: 'fills' }
  | { readonly kind: 'shown'; readonly bounds: Bounds }
  /** Without a size it keeps its last one, or fills the window. */
  | { readonly kind: 'parked'; readonly size?: Size }

export interface HostCalls {
  tellReady(): void
  dress(look: { readonly title: string; readonly background: string; readonly ink: string }): void
  createView(options: ElementOptions, placement: Placement): Promise<void>
  /** Gives a pop-up that waits an element of its own. */
  adoptView(requestId: number, options: ElementOptions, placement: Placement): void
  removeView(id: string): void
  placeView(id: string, placement: Placement): void
  focusView(id: string): void
  /** As `focusView`, but false while a menu has the keyboard. */
  lendKeyboard(id: string): boolean
  /** The view that has the keyboard. */
  focusedView(): string | null
  /** Where in the window the person clicked, told by a frame of a view. */
  locate(id: string, click: Pick<Click, 'isTop' | 'client' | 'screen'>): Promise<Point>
  moveView(id: string, how: 'back' | 'forward' | 'reload' | 'stop'): Promise<void>
  zoomView(id: string, step: -1 | 0 | 1): Promise<void>
  zoomOf(id: string): Promise<number>
  /** The engine draws the host page larger by this: it is to look as ever. */
  holdZoom(zoom: number): void
  close(partition: string, places: ClosedPlaces): void
  clearData(id: string, types: Readonly<Record<string, boolean>>): Promise<void>
  /** Answers a permission, dialog or new window that waits. */
  answer(requestId: number, accept: boolean, text?: string): void
  reveal(): void
  setMenuBar(menus: readonly MenuEntry[]): void
  /** Opens the first menu, for the keyboard. */
  openMenuBar(): void
  popupMenu(entries: readonly MenuEntry[], at: Point): Promise<string | null>
  /** What the desktop draws as the icon of a window. */
  iconPixels(image: string): Promise<readonly number[]>
  /** Asks in place of a view that shows nothing. */
  askInPlace(id: string, question: Question): Promise<string | null>
}

/** A window's own page, as the main process deals with it. */
export interface HostPage {
  /** False where the window shows the main view alone. */
  readonly embedsViews: boolean
  readonly targetId: string
  readonly session: Session
  call<Name extends keyof HostCalls>(
    name: Name,
    ...args: Parameters<HostCalls[Name]>
  ): Promise<Awaited<ReturnType<HostCalls[Name]>>>
  /** Calls without waiting. A window that is gone by then needs nothing. */
  tell<Name extends keyof HostCalls>(name: Name, ...args: Parameters<HostCalls[Name]>): void
  onEvent(listener: (event: HostEvent) => void): Off
}

/** Whether a view's history leads back, and forward. */
export type HistoryEnds = Pick<ViewStatus, 'canGoBack' | 'canGoForward'>

export type HostEvent =
  | { readonly kind: 'ready' }
  | ({ readonly kind: 'permission'; readonly requestId: number; readonly view: string } & {
      readonly name: string
      readonly url: string
    })
  | {
      readonly kind: 'dialog'
      readonly requestId: number
      readonly view: string
      readonly type: string
      readonly message: string
      readonly defaultText: string
    }
  | {
      readonly kind: 'login'
      readonly requestId: number
      readonly view: string
      readonly challenge: LoginChallenge
    }
  | {
      readonly kind: 'popup'
      readonly requestId: number
      readonly view: string
      readonly url: string
    }
  | {
      readonly kind: 'failed'
      readonly view: string
      readonly url: string
      readonly isMainFrame: boolean
      readonly code: number
      readonly reason: string
    }
  /** A report of the script in a frame, behind the mark of its view. */
  | { readonly kind: 'report'; readonly view: string; readonly message: string }
  | { readonly kind: 'responsive'; readonly view: string; readonly responsive: boolean }
  | { readonly kind: 'closed'; readonly view: string }
  | ({ readonly kind: 'history'; readonly view: string } & HistoryEnds)
  | { readonly kind: 'key'; readonly chord: Chord }
  | StrayKey
  /** The Tab key has left the views at their end, or back at their beginning. */
  | { readonly kind: 'turn'; readonly isBack: boolean }
  | { readonly kind: 'menu'; readonly id: string }
  | { readonly kind: 'resized'; readonly width: number; readonly height: number }

/** What the script in every frame tells of the person's doings. */
export type Report =
  | { readonly kind: 'key'; readonly chord: Chord }
  | Click
  /** The person types in the app's page, or begins or ends a word of an input method anywhere. */
  | { readonly kind: 'typing'; readonly isComposing: boolean }
  /** The person pressed a key in another page. */
  | { readonly kind: 'input' }
  /** The person pressed a button of the mouse, and has the keyboard there from now on. */
  | { readonly kind: 'press' }
  /** A program's key may come now: what was announced under this number has arrived. */
  | { readonly kind: 'announced'; readonly number: number }
  /** An announcement came to a view that it wasn't meant for. */
  | { readonly kind: 'astray'; readonly number: number }
  /** A program's key was announced to a frame that it isn't meant for. */
  | { readonly kind: 'refused'; readonly number: number }
  /** All keys that came to a view by mistake have been told. */
  | { readonly kind: 'handedBack' }
  | StrayKey
  | { readonly kind: 'colours'; readonly background: string; readonly ink: string }
  | { readonly kind: 'language'; readonly language: string }
  | { readonly kind: 'visible'; readonly visible: boolean }
  | { readonly kind: 'title'; readonly title: string }

/** A key of the person's that came while a view had the keyboard for a moment. */
export interface StrayKey {
  readonly kind: 'stray'
  readonly type: 'keydown' | 'keyup'
  /** When it was pressed, by which several find their order. */
  readonly at: number
  readonly key: string
  readonly code: string
  readonly keyCode: number
  readonly location: number
  readonly repeat: boolean
  /** As the browser's protocol numbers what is held: 1 Alt, 2 Control, 4 Meta, 8 Shift. */
  readonly modifiers: number
  /** Where the app's page held it back: which of them it is. */
  readonly heldCode?: number
}

/** Keys that no keyboard has, of each view its own. They speak to its hidden script. */
export interface ProgramKeys {
  /** The next key with the same time is a program's. */
  readonly announces: string
  /** The person's keys are meant for the page. */
  readonly opens: string
  /** The person's keys must wait, until the other comes. */
  readonly holds: string
  readonly releases: string
  /** No key, but by this the hidden script hears whether a program means its frame. */
  readonly admits: string
  /** And by this it tells whether a program's press has come to it. */
  readonly meets: string
}

/** A right click that the page did not take for itself. */
export interface Click {
  readonly kind: 'menu'
  readonly isTop: boolean
  readonly client: Point
  readonly screen: Point
  readonly editable: boolean
  readonly selection: string
  readonly linkUrl: string | null
  /** Whether it is in a field whose text nobody may copy. */
  readonly secret: boolean
}
