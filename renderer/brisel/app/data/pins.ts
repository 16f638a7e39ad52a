/*
 * Keeps the fetched pins in a store; a failed fetch leaves them unchanged.
 */
import { createStore } from '../../../lib/store'
import { fetchPins, type Pin } from '../../api/conversations'

export const pins = createStore<readonly Pin[]>([])

export async function reloadPins(): Promise<void> {
  pins.set((await fetchPins()).pins)
}
