import { type Display, openDisplay } from './x11'

/** For each size its width, its height, and then each point as one number. */
export type IconPixels = readonly number[]

/** Enough of an icon to tell it from another. */
const BEGINNING = 300

/**
 * Gives the windows of a program another icon, where the desktop takes it from the window: that is so under
 * X11 alone. Elsewhere they keep the one that they have.
 */
export function createWindowIcon(pid: number): (icon: IconPixels, isOwn: boolean) => Promise<void> {
  let kept: Display | null = null
  let last = Promise.resolve()
  const show = async (icon: IconPixels, isOwn: boolean) => {
    kept?.close()
    kept = null
    if (process.platform !== 'linux' || !process.env.DISPLAY) return
    const display = await openDisplay(process.env.DISPLAY)
    const property = await display.atom('_NET_WM_ICON')
    const windows = await windowsOf(display, pid)
    for (const window of windows) display.write(window, property, icon)
    if (isOwn) {
      // Its answer tells that all before it is done.
      await display.atom('_NET_WM_ICON')
      display.close()
      return
    }
    // The browser puts its own icon back whenever something loads.
    kept = display
    for (const window of windows)
      display.onChange(window, (changed) => {
        if (changed === property) void restore(display, window, property, icon).catch(() => {})
      })
  }
  return (icon, isOwn) => {
    last = last.then(() => show(icon, isOwn)).catch(() => {})
    return last
  }
}

async function windowsOf(display: Display, pid: number): Promise<readonly number[]> {
  const owner = await display.atom('_NET_WM_PID')
  const all = await display.read(display.root, await display.atom('_NET_CLIENT_LIST'))
  const owners = await Promise.all(all.map((window) => display.read(window, owner)))
  return all.filter((_, index) => owners[index]?.[0] === pid)
}

/** Our own change is heard too, and needs no other. */
async function restore(
  display: Display,
  window: number,
  property: number,
  icon: IconPixels,
): Promise<void> {
  const shown = await display.read(window, property)
  const isOurs = icon.slice(0, BEGINNING).every((point, index) => point === shown[index])
  if (!isOurs) display.write(window, property, icon)
}
