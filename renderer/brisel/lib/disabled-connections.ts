/** Which connections a chat may not use. */
import type { ConnectionRef } from './turn/types'

type Connections = readonly ConnectionRef[]

export const connectionKey = (engine = '', name = ''): string =>
  `${engine.trim().toLowerCase()}\t${name.trim()}`

const keyOf = ({ engine, name }: ConnectionRef): string => connectionKey(engine, name)

export const isConnectionDisabled = (list: Connections, connector: ConnectionRef): boolean =>
  list.some((entry) => keyOf(entry) === keyOf(connector))

export const normalizeDisabledConnections = (list: Connections): Connections =>
  list
    .map(({ engine, name }) => ({ engine: engine.trim(), name: name.trim() }))
    .filter(({ engine, name }) => engine !== '' && name !== '')

/** @param currentlyDisabled as the person saw it: a list that has moved on since stays as it is */
export function toggleDisabledConnection(
  list: Connections,
  connector: ConnectionRef,
  currentlyDisabled: boolean,
): Connections {
  const [known] = normalizeDisabledConnections([connector])
  if (!known || isConnectionDisabled(list, known) !== currentlyDisabled) return list
  const normalized = normalizeDisabledConnections(list)
  return currentlyDisabled
    ? normalized.filter((entry) => keyOf(entry) !== keyOf(known))
    : [...normalized, known]
}
