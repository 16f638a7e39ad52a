/*
 * Runs BrowserStore on real files in a temporary folder that is made for each test and removed
 * after it. The store gets a clock that moves one minute per call, so that the order of entries by
 * time is certain. The tests look both at what the store returns and at the text it leaves on
 * disk.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { BrowserStore } from './browser-store'

let root: string
let store: BrowserStore
let minute = 0
/**
 * The folder "new" doesn't exist yet, so the first write has to make it.
 */
const file = () => join(root, 'new', 'browser-host.json')

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'brisel-browser-store-'))
  store = new BrowserStore(file(), () => new Date(Date.UTC(2026, 0, 5, 9, minute++)))
})
afterEach(() => rmSync(root, { recursive: true }))

const tab = (name: string) => ({ name, url: 'https://a.b/', notes: '' })

test('keeps a project’s tabs, the latest first and each name once', () => {
  expect(store.savedTabs('p')).toEqual([])
  store.saveTab('p', tab('one'))
  store.saveTab('p', tab('two'))
  const again = store.saveTab('p', { ...tab('one'), notes: 'again' })
  expect(store.savedTabs('p')).toEqual([again, expect.objectContaining({ name: 'two' })])
  // On a plain object, assigning to this key would set the prototype and the tabs would be lost.
  store.saveTab('__proto__', tab('odd'))
  expect(store.savedTabs('__proto__')).toHaveLength(1)

  const text = readFileSync(file(), 'utf8')
  expect(text).toMatch(/^\{\n {2}"version": 1,[^]*\}\n$/)
  // Only the owner may read and write. Windows has no such mode bits.
  if (process.platform !== 'win32') expect(statSync(file()).mode & 0o777).toBe(0o600)
  store.deleteSavedTab('p', 'one')
  store.deleteSavedTab('p', 'two')
  expect(Object.keys(JSON.parse(readFileSync(file(), 'utf8')).saved_tabs)).toEqual(['__proto__'])
})

test('a full project takes no new name', () => {
  for (let count = 0; count < 100; count++) store.saveTab('p', tab(`${count}`))
  expect(() => store.saveTab('p', tab('more'))).toThrow('at most 100 saved tabs')
  // With 100 tabs kept, saving "7" again leaves 99 others, so it passes and moves to the front.
  expect(store.saveTab('p', tab('7'))).toEqual(store.savedTabs('p')[0])
})

test('forgets sites, and keeps the tabs', () => {
  store.saveTab('p', tab('one'))
  store.noteSite('a.b', 'ann')
  store.noteSite('c.d', '')
  store.noteSite('a.b', 'ben')
  expect(store.sites().map(({ site, account_hint }) => [site, account_hint])).toEqual([
    ['a.b', 'ben'],
    ['c.d', ''],
  ])
  store.forgetSite('c.d')
  store.forgetSites()
  expect(store.sites()).toEqual([])
  expect(store.savedTabs('p')).toHaveLength(1)
})

test.each([
  ['{"version":2,"saved_tabs":{},"sites":{}}', 'expected shape'],
  ['{"version":1,"saved_tabs":[],"sites":{}}', 'expected shape'],
  ['{"version":1,"saved_tabs":{"p":[{"name":"a"}]},"sites":{}}', 'malformed saved tab'],
  ['{"version":1,"saved_tabs":{},"sites":{"a.b":{}}}', 'malformed site'],
  ['{', 'JSON'],
])('leaves what it cannot read as it is: %s', (text, message) => {
  const broken = join(root, 'broken.json')
  writeFileSync(broken, text)
  // A save reads before it writes, so the failed read leaves the file untouched.
  expect(() => new BrowserStore(broken).saveTab('p', tab('a'))).toThrow(message)
  expect(readFileSync(broken, 'utf8')).toBe(text)
})
