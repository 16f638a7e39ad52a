import type { HostEvent, ProgramKeys, Report } from '../host-page/calls'
import type { Session } from '../browser/pipe'
import type { Chord, MenuContext, Off, View } from '../types'

/** A view as the rest of the shell knows it. */
export interface InnerView extends View {
  readonly targetId: string
  /** As the engine names it. */
  readonly partition: string
  /** Whether it shows the app's own page: only that has a start-up script. */
  readonly isAppPage: boolean
  readonly session: Session
  readonly programKeys: ProgramKeys
  /** Lets its hidden script tell when it has handed back all keys. */
  askForKeys(): Promise<void>
  /** Lets each of its frames remember which one within it has the focus. */
  noteFocus(): Promise<void>
  hasFrame(frameId: string): boolean
  toggleDevTools(): Promise<void>
  /** Gives the app's page its cookie, and any other view nothing. */
  identify(): Promise<void>
  onPainted(listener: () => void): Off
  onReport(listener: (report: Report) => void): Off
  showMenu(context: MenuContext): void
  /** Whether the view keeps the shortcut for itself. */
  takesShortcut(chord: Chord): boolean
  /** Something that the host page saw at this view. */
  take(event: HostEvent): void
  /** The view's element is gone. */
  end(): void
}
