/*
 * Reads and changes how the agent is connected to chat services, through the `/channels` routes of
 * the local server. The lists, the status and the agent fall back to empty values when the request
 * fails, while reading a config and making any change let the failure reach the caller. A
 * channel's type ties the parts together: it fills the path of one channel and narrows the list of
 * bindings.
 */
import { type JsonRecord, recordsOf } from '../../../shared/json'
import { identified, type Identified } from '../lib/records'
import { apiJson, apiRecord, route, sending, withQuery } from './core'

/** The chat services that the agent can answer in. A channel's type names its plugin. */
export const fetchChannelPlugins = async (): Promise<readonly JsonRecord[]> =>
  recordsOf(await apiJson('/channels/plugins').catch(() => []))

/**
 * A failed request looks the same as a server with no plugins and no installations, so zero counts
 * do not prove that nothing is set up.
 */
export const fetchChannelStatus = (): Promise<JsonRecord> =>
  apiRecord('/channels/status').catch(() => ({
    plugin_count: 0,
    installation_count: 0,
    channels: [],
  }))

/** Which agent answers there, and which could. */
export const fetchChannelAgent = (): Promise<JsonRecord> =>
  apiRecord('/channels/agent').catch(() => ({ harness: '', options: [] }))

export const setChannelAgent = (harness: string): Promise<unknown> =>
  apiJson('/channels/agent', sending('PUT', { harness }))

// --- One channel ----------------------------------------------------------------------------

export const fetchChannelConfig = (type: string): Promise<JsonRecord> =>
  apiRecord(route`/channels/${type}/config`)

/**
 * The values travel inside a `values` object, unlike those of a binding, which are the body
 * itself. With no argument, `{"values":{}}` is sent.
 */
export const saveChannelConfig = (type: string, values: JsonRecord = {}): Promise<unknown> =>
  apiJson(route`/channels/${type}/config`, sending('PUT', { values }))

export const deleteChannelConfig = (type: string): Promise<unknown> =>
  apiJson(route`/channels/${type}/config`, { method: 'DELETE' })

/**
 * Makes one function for each action: `asking('reload')` gives one that posts to
 * `/channels/{type}/reload` without a body.
 */
const asking =
  (what: string) =>
  (type: string): Promise<JsonRecord> =>
    apiRecord(route`/channels/${type}/${what}`, { method: 'POST' })

export const reloadChannel = asking('reload')
export const setupChannel = asking('setup')
export const teardownChannel = asking('teardown')
export const testChannelConnection = asking('test-connection')

// --- Bindings: which chats the agent answers in, and when -----------------------------------

export const fetchChannelBindings = async (type?: string): Promise<readonly Identified[]> =>
  identified(await apiJson(withQuery('/channels/bindings', { channel_type: type })).catch(() => []))

export const createChannelBinding = (binding: JsonRecord = {}): Promise<unknown> =>
  apiJson('/channels/bindings', sending('POST', binding))

/**
 * The changes are the whole body, sent as a PATCH, with the id in the path.
 */
export const updateChannelBinding = (id: string, changes: JsonRecord = {}): Promise<unknown> =>
  apiJson(route`/channels/bindings/${id}`, sending('PATCH', changes))

export const deleteChannelBinding = (id: string): Promise<unknown> =>
  apiJson(route`/channels/bindings/${id}`, { method: 'DELETE' })
