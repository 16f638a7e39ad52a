/*
 * Draws the page into the given element: the App when isAtHome is true, otherwise a part that is
 * loaded separately.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import '../../ui/sheets'
import { AppRoot } from './AppRoot'
import { createPart } from '../../lib/part'

const DesktopOnly = createPart(async () => (await import('./boot/DesktopOnly')).DesktopOnly)

export function drawPage(root: HTMLElement, isAtHome: boolean): void {
  createRoot(root).render(<StrictMode>{isAtHome ? <AppRoot /> : <DesktopOnly />}</StrictMode>)
}
