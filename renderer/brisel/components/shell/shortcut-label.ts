import { host } from '../../../platform/host'

const isApple = (): boolean =>
  host.isMac() || /Mac|iPhone|iPod|iPad/.test(globalThis.navigator?.userAgent ?? '')

/** How the keys of a shortcut are written on this system. */
export const shortcutLabel = (letter: string): string =>
  isApple() ? `⌘${letter}` : `Ctrl+${letter}`
