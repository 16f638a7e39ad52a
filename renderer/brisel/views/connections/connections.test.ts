/*
 * Checks the list and the drawer's fields on plain data, without drawing anything. The first test
 * builds entries from saved connections and compares the titles after sorting and searching; the
 * second compares storedFields with what it should list.
 */
import { expect, test } from 'vitest'
import type { SavedConnection } from '../../api/connections/connectors'
import { connectionEntries, findConnections, sortConnections } from './connection-entries'
import { storedFields } from './drawer/stored-fields'

const saved = (engine: string, name: string, more: object = {}): SavedConnection => ({
  engine,
  name,
  ...more,
})

test('connections are found and sorted by what people see of them', () => {
  const entries = connectionEntries({
    saved: [
      saved('postgres', 'till', { user_label: 'Orders', updatedAt: '2026-08-01T00:00:00Z' }),
      saved('google_drive', 'mara', { updatedAt: 'no date' }),
      saved('custom_mcp', `cm-${'a'.repeat(32)}`, { user_label: 'Café Möhre!' }),
    ],
    datasources: [],
    custom: [],
  })
  const titles = (list: typeof entries) => list.map(({ title }) => title)
  // Only this entry has a readable date; the unreadable and the missing one must not come before
  // it.
  expect(titles(sortConnections(entries, 'recent'))[0]).toBe('Postgres')
  expect(titles(sortConnections(entries, 'name'))).toEqual([
    'Café Möhre!',
    'Google Drive',
    'Postgres',
  ])
  // Sorted by the engine's id, custom_mcp, not by the title shown.
  expect(titles(sortConnections(entries, 'engine'))[0]).toBe('Café Möhre!')
  // The word is in neither title, name nor engine, so it is found through the subtitle, whatever
  // the case or the blanks around it.
  expect(titles(findConnections(entries, ' ORDERS '))).toEqual(['Postgres'])
  expect(titles(findConnections(entries, 'café-möhre'))).toEqual(['Café Möhre!'])
})

test('a drawer lists what is stored, and never a secret', () => {
  const method = (...names: string[]) => ({ fields: names.map((name) => ({ name })) })
  // The host is in two methods but may be listed once; the token is in the form but not stored, so
  // it is left out.
  const form = { methods: [method('token'), method('host', 'port'), method('host', 'user')] }
  const detail = saved('postgres', 'till', {
    fields: { host: 'db', port: 5432, note: 'VEKKO_VAULT_KEEP', _picked_files: '[]', user: '' },
    secureKeys: ['port'],
  })
  // The port becomes text and is secret through secureKeys, the note through its value alone.
  // _picked_files is dropped, while an empty user stays.
  expect(storedFields(form, detail)).toEqual([
    { name: 'host', label: 'Host', value: 'db', isSecret: false },
    { name: 'port', label: 'Port', value: '5432', isSecret: true },
    { name: 'note', label: 'Note', value: 'VEKKO_VAULT_KEEP', isSecret: true },
    { name: 'user', label: 'User', value: '', isSecret: false },
  ])
})
