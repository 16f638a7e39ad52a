/** Whether people can call the agent, and in which voice it speaks. It stays on this device. */
import { isRecord } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'

const KEY = 'brisel.voiceCall'

/** Their accents, by which people tell them apart, are names as well. */
export const VOICES = [
  { id: 'cinder', label: 'Cinder', accent: 'Southern U.S. · default' },
  { id: 'marin', label: 'Marin', accent: 'North American' },
  { id: 'cedar', label: 'Cedar', accent: 'North American' },
  { id: 'gleam', label: 'Gleam', accent: 'North American' },
  { id: 'meridian', label: 'Meridian', accent: 'North American' },
  { id: 'vesper', label: 'Vesper', accent: 'British' },
  { id: 'willow', label: 'Willow', accent: 'Irish' },
  { id: 'stone', label: 'Stone', accent: 'Irish' },
  { id: 'quartz', label: 'Quartz', accent: 'Australian' },
  { id: 'ripple', label: 'Ripple', accent: 'Australian' },
  { id: 'delta', label: 'Delta', accent: 'Southern U.S.' },
  { id: 'beacon', label: 'Beacon', accent: 'Filipino' },
  { id: 'bossa', label: 'Bossa', accent: 'Portuguese' },
  { id: 'tempo', label: 'Tempo', accent: 'Portuguese' },
  { id: 'brise', label: 'Brise', accent: 'French' },
  { id: 'sillage', label: 'Sillage', accent: 'French' },
  { id: 'nuri', label: 'Nuri', accent: 'German' },
  { id: 'juni', label: 'Juni', accent: 'German' },
  { id: 'flitz', label: 'Flitz', accent: 'German' },
  { id: 'nira', label: 'Nira', accent: 'Hindi' },
  { id: 'harema', label: 'Harema', accent: 'Japanese' },
  { id: 'shida', label: 'Shida', accent: 'Japanese' },
  { id: 'noeul', label: 'Noeul', accent: 'Korean' },
] as const

const STANDARD = VOICES[0].id

export interface VoicePreference {
  readonly enabled: boolean
  readonly voice: string
}

const knownVoice = (id: unknown): string => VOICES.find((voice) => voice.id === id)?.id ?? STANDARD

/** @public for the voice call */
export const voiceLabel = (id: string): string =>
  (VOICES.find((voice) => voice.id === id) ?? VOICES[0]).label

function readKept(): VoicePreference {
  const kept = readStoredJson(KEY)
  const { enabled, voice } = isRecord(kept) ? kept : {}
  return { enabled: enabled !== false, voice: knownVoice(voice) }
}

const preference = createStore(readKept())

export const readVoicePreference = preference.get

type Listener = (now: VoicePreference, change: { readonly voiceChanged: boolean }) => void
const listeners = new Set<Listener>()

export function updateVoicePreference(changes: Partial<VoicePreference>): void {
  const before = readVoicePreference()
  const now = { ...before, ...changes }
  preference.set(now)
  writeStored(KEY, JSON.stringify(now))
  for (const listener of listeners) listener(now, { voiceChanged: now.voice !== before.voice })
}

/**
 * Tells of every choice, also of one that was in effect already.
 * @public for the voice call
 */
export function subscribeVoicePreference(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const useVoicePreference = (): VoicePreference => useStore(preference)
