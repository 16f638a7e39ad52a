import { readFile } from 'node:fs/promises'
import type { HostPage } from '../host-page/calls'
import type { IconPixels } from '../os/window-icon'

/**
 * Gives a window the icon that was wished for last, however long an image takes to be drawn. One that can't
 * be drawn leaves the window its own: the icon before may be that of somebody else.
 * @param own the file with the window's own icon
 */
export function createIcon(
  { call }: Pick<HostPage, 'call'>,
  own: string | undefined,
  show: (icon: IconPixels, isOwn: boolean) => Promise<void>,
): (image: string | null) => Promise<void> {
  let newest = 0
  return async (image) => {
    newest += 1
    const mine = newest
    const wished = image && (await call('iconPixels', image).catch(() => null))
    const data = wished ? null : await dataOf(own)
    const icon = wished || (data && (await call('iconPixels', data)))
    if (icon && mine === newest) await show(icon, !wished)
  }
}

async function dataOf(icon: string | undefined): Promise<string | null> {
  const data = icon === undefined ? null : await readFile(icon).catch(() => null)
  return data && `data:image/png;base64,${data.toString('base64')}`
}
