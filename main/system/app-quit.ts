import { createListeners } from '../../shell/listeners'

/** How rooms below the app's spine end the app, and hear that it ends. */
const quits = createListeners<[]>()
let quit: () => void = () => {}

export const onQuit = quits.add
export const tellQuit = quits.emit

export function provideQuit(way: () => void): void {
  quit = way
}

/** As if the person had chosen it: the work ends in good order first. */
export const quitApp = (): void => quit()
