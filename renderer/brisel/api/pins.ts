/** Tasks that stay at hand: by a pin, or because they are opened often. */
import { recordsOf } from '../../../shared/json'
import { shaped, type Shaped } from '../lib/records'
import type { TaskRecord } from '../lib/turn/types'
import { apiJson, apiRecord, route, sending, withQuery } from './core'

const PIN = { item_type: 'text', item_id: 'text', title: 'text' } as const
export type Pin = Shaped<typeof PIN>

export interface PinList {
  readonly pins: readonly Pin[]
  /** The list could not be had: that it is empty says nothing. */
  readonly error?: true
}

export async function fetchPins(): Promise<PinList> {
  try {
    const { pins } = await apiRecord('/pins/')
    return { pins: recordsOf(pins).map((pin) => shaped(pin, PIN)) }
  } catch {
    return { pins: [], error: true }
  }
}

type NamedTask = Pick<TaskRecord, 'id' | 'title'>

export const pinTask = ({ id, title }: NamedTask): Promise<unknown> =>
  apiJson('/pins/', sending('POST', { item_type: 'conversation', item_id: id, title }))

export const unpinTask = (id: string): Promise<unknown> =>
  apiJson(withQuery(route`/pins/${id}`, { item_type: 'conversation' }), { method: 'DELETE' })

/** Tells that a task was opened. The server may pin it, when it is opened often. */
export const recordTaskVisit = ({ id, title }: NamedTask, autoPin: boolean): Promise<unknown> => {
  const query = { auto_pin: autoPin, title: title || undefined }
  return apiJson(withQuery(route`/pins/${id}/visit`, query), { method: 'POST' })
}
