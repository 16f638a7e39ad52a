/** Messages that the system shows, also while the person is in another window. */

/** "default" until the person has said whether they want any. */
export const notificationPermission = (): NotificationPermission | 'unsupported' =>
  globalThis.Notification?.permission ?? 'unsupported'

/** Asks once. Who has answered is not asked again. */
export async function requestNotificationPermission(): Promise<void> {
  if (notificationPermission() !== 'default') return
  await Notification.requestPermission().catch(() => undefined)
}

interface DesktopNotification {
  readonly title: string
  readonly body: string
  /** A newer one takes the place of one with the same. */
  readonly tag: string
  /** Pressed, it leads back to the app. */
  readonly onOpen: () => void
}

/** Answers how to take it away again. */
export function showDesktopNotification(message: DesktopNotification): () => void {
  const { title, body, tag, onOpen } = message
  const shown = new Notification(title, { body, tag })
  shown.addEventListener('click', () => {
    window.focus()
    onOpen()
    shown.close()
  })
  return () => shown.close()
}
