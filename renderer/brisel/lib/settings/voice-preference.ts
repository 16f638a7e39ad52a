/** Whether people can call the agent, and in which voice it speaks. It stays on this device. */
import { asRecord } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'

const KEY = 'brisel.voiceCall'

/** Their names are the same everywhere. By their accents people tell them apart. */
export const VOICES = [
  { id: 'cinder', label: 'Cinder', accent: 'standard' },
  { id: 'marin', label: 'Marin', accent: 'northAmerican' },
  { id: 'cedar', label: 'Cedar', accent: 'northAmerican' },
  { id: 'gleam', label: 'Gleam', accent: 'northAmerican' },
  { id: 'meridian', label: 'Meridian', accent: 'northAmerican' },
  { id: 'vesper', label: 'Vesper', accent: 'british' },
  { id: 'willow', label: 'Willow', accent: 'irish' },
  { id: 'stone', label: 'Stone', accent: 'irish' },
  { id: 'quartz', label: 'Quartz', accent: 'australian' },
  { id: 'ripple', label: 'Ripple', accent: 'australian' },
  { id: 'delta', label: 'Delta', accent: 'southernUs' },
  { id: 'beacon', label: 'Beacon', accent: 'filipino' },
  { id: 'bossa', label: 'Bossa', accent: 'portuguese' },
  { id: 'tempo', label: 'Tempo', accent: 'portuguese' },
  { id: 'brise', label: 'Brise', accent: 'french' },
  { id: 'sillage', label: 'Sillage', accent: 'french' },
  { id: 'nuri', label: 'Nuri', accent: 'german' },
  { id: 'juni', label: 'Juni', accent: 'german' },
  { id: 'flitz', label: 'Flitz', accent: 'german' },
  { id: 'nira', label: 'Nira', accent: 'hindi' },
  { id: 'harema', label: 'Harema', accent: 'japanese' },
  { id: 'shida', label: 'Shida', accent: 'japanese' },
  { id: 'noeul', label: 'Noeul', accent: 'korean' },
] as const

const STANDARD = VOICES[0].id

export interface VoicePreference {
  readonly enabled: boolean
  readonly voice: string
}

const knownVoice = (id: unknown): string => VOICES.find((voice) => voice.id === id)?.id ?? STANDARD

export const voiceLabel = (id: string): string =>
  (VOICES.find((voice) => voice.id === id) ?? VOICES[0]).label

function readKept(): VoicePreference {
  const kept = readStoredJson(KEY)
  const { enabled, voice } = asRecord(kept)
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

/** Tells of every choice, also of one that was in effect already. */
export function subscribeVoicePreference(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const useVoicePreference = (): VoicePreference => useStore(preference)
