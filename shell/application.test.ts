import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { downloadsFolder, hasSwitch, ownFolder } from './application'

describe('hasSwitch', () => {
  it.each([
    [['--port=1'], true],
    [['--port', '1'], true],
    [['-port'], true],
    [['open', '--port'], true],
    [['--', '--port'], false],
    [['port'], false],
    [['--portable'], false],
    [['--other=--port'], false],
  ])('%j: %s', (args, found) => {
    expect(hasSwitch('port', args)).toBe(found)
  })
})

describe('the folders of the app', () => {
  const linux = { platform: 'linux' as const, env: {}, home: '/home/ann' }
  const mac = { platform: 'darwin' as const, env: {}, home: '/Users/ann' }
  const windows = { platform: 'win32' as const, env: {}, home: 'C:\\Users\\ann' }

  it('lie where each platform keeps them', () => {
    expect(ownFolder('userData', 'app', linux)).toBe('/home/ann/.config/app')
    expect(ownFolder('userData', 'app', { ...linux, env: { XDG_CONFIG_HOME: '/c' } })).toBe(
      '/c/app',
    )
    expect(ownFolder('logs', 'app', linux)).toBe('/home/ann/.config/app/logs')
    expect(ownFolder('userData', 'app', mac)).toBe('/Users/ann/Library/Application Support/app')
    expect(ownFolder('logs', 'app', mac)).toBe('/Users/ann/Library/Logs/app')
    expect(ownFolder('crashDumps', 'app', windows)).toBe(
      'C:\\Users\\ann\\AppData\\Roaming\\app\\Crashpad',
    )
  })

  it('follow user data that was moved, so that a trial leaves nothing elsewhere', () => {
    expect(ownFolder('logs', 'app', mac, '/trial')).toBe('/trial/logs')
    expect(ownFolder('crashDumps', 'app', linux, '/trial')).toBe('/trial/Crashpad')
  })

  it('can be named and moved only until one of them is read', async () => {
    vi.resetModules()
    const app = await import('./application')
    app.setApplicationName('app-dev')
    expect(app.folderPath('downloads')).toBeTruthy()
    app.setFolder('userData', '/trial')
    expect(app.folderPath('sessionData')).toBe('/trial')
    expect(() => app.setApplicationName('other')).toThrow('no longer be moved')
    expect(() => app.setFolder('userData', '/other')).toThrow('no longer be moved')
  })

  it('find the downloads folder that a person named', () => {
    const home = mkdtempSync(join(tmpdir(), 'brisel-folders-'))
    const place = { platform: 'linux' as const, env: {}, home }
    expect(downloadsFolder(place)).toBe(join(home, 'Downloads'))
    mkdirSync(join(home, '.config'))
    const choose = (value: string) =>
      writeFileSync(join(home, '.config/user-dirs.dirs'), `# x\nXDG_DOWNLOAD_DIR="${value}"\n`)
    choose('$HOME/Empfangen')
    expect(downloadsFolder(place)).toBe(join(home, 'Empfangen'))
    choose('/data/in')
    expect(downloadsFolder(place)).toBe('/data/in')
    choose('$HOME/')
    expect(downloadsFolder(place)).toBe(join(home, 'Downloads'))
    rmSync(home, { recursive: true })
  })
})
