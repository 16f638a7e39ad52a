/** What new comparisons were made for, until both models have been asked: it outlives their page. */
import { createStore } from '../../../lib/store'

export interface FirstSend {
  readonly comparisonId: string
  readonly text: string
  readonly files: readonly File[]
}

export const firstSends = createStore<readonly FirstSend[]>([])

export const keepFirstSend = (firstSend: FirstSend): void =>
  firstSends.set([...firstSends.get(), firstSend])

export const forgetFirstSend = (firstSend: FirstSend): void =>
  firstSends.set(firstSends.get().filter((one) => one !== firstSend))
