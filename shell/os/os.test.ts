/*
 * Runs the desktop services against small shell scripts in a temporary folder that is the whole
 * PATH. Each script writes its arguments to one file, "asked", which the test then reads. A
 * program that a test has not installed counts as missing, so the order of the install calls
 * decides which fallback is taken.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { pickFolder, showError, showInformation } from './dialogs'
import { keepAwake } from './keep-awake'
import { notify } from './notifications'
import { openExternal, openPath, showInFolder } from './open'
import { rootCertificates } from './root-certificates'

/** The desktop's own programs, played by scripts that write down what they were asked. */
describe.skipIf(process.platform !== 'linux')('what a Linux desktop does for us', () => {
  let folder = ''
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'brisel-desktop-'))
    mkdirSync(join(folder, 'bin'))
    // The scripts still run with this PATH: they name /bin/sh in full and use only what the shell
    // has built in.
    vi.stubEnv('PATH', join(folder, 'bin'))
    vi.stubEnv('DISPLAY', ':99')
  })
  afterEach(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  // Each argument is followed by a bar, so "a b" and "c" become "a b|c|". The file is overwritten
  // at each start and shows only the latest program, and the body runs after that.
  const install = (program: string, body: string) => {
    const file = join(folder, 'bin', program)
    writeFileSync(file, `#!/bin/sh\nprintf '%s|' "$@" > '${folder}/asked'\n${body}\n`)
    chmodSync(file, 0o755)
  }
  const asked = () => readFileSync(join(folder, 'asked'), 'utf8')

  it('asks for a folder, and tells a refusal from a missing dialog', async () => {
    await expect(pickFolder({})).rejects.toThrow('zenity or kdialog')
    install('kdialog', 'echo "/home/ann/my folder "')
    // The blank at the end belongs to the folder's name; only the line break of echo is cut off.
    expect(await pickFolder({ title: 'Where?', start: '/home/ann' })).toBe('/home/ann/my folder ')
    expect(asked()).toBe('--title|Where?|--getexistingdirectory|/home/ann|')
    // zenity is tried before kdialog, so its exit code 1 is the answer although kdialog is still
    // installed.
    install('zenity', 'exit 1')
    expect(await pickFolder({})).toBeNull()
    vi.stubEnv('DISPLAY', '')
    vi.stubEnv('WAYLAND_DISPLAY', '')
    await expect(pickFolder({})).rejects.toThrow('no display')
  })

  it('opens addresses and files as they stand, and says what failed', async () => {
    // Without xdg-open only web addresses fall back to a browser, so a mail address has to fail.
    await expect(openExternal('mailto:ann@example.org')).rejects.toThrow('not installed')
    vi.stubEnv('BRISEL_BROWSER', '')
    install('chromium', '')
    // A shell would run parts of this address; it has to arrive as one unchanged argument.
    const address = 'https://example.org/?a=$(touch x)&b=`id`;c'
    await openExternal(address)
    expect(asked()).toBe(`${address}|`)
    install('xdg-open', '')
    await openExternal(address)
    expect(asked()).toBe(`${address}|`)
    expect(await openPath(folder)).toBe('')
    expect(await openPath(join(folder, 'missing'))).toContain('There is no')
    // This body replaces the recorded arguments with the HOME that the program was given.
    install('xdg-open', `echo "$HOME" > '${folder}/asked'`)
    vi.stubEnv('BRISEL_OPEN_ENV', '{"HOME":"/home/ann"}')
    await openExternal(address)
    expect(asked()).toBe('/home/ann\n')
    install('xdg-open', 'exit 3')
    expect(await openPath(folder)).toContain('Nothing could open')
  })

  it('selects a file in the file manager, or opens its folder', async () => {
    install('xdg-open', '')
    // gdbus isn't there yet, so the containing folder is opened instead.
    await showInFolder(join(folder, "it's"))
    expect(asked()).toBe(`${folder}|`)
    install('gdbus', '')
    await showInFolder(join(folder, "it's"))
    // The address stands between single quotes in the call, so its own quote has to be encoded.
    // The second bar comes from the empty last argument.
    expect(asked()).toContain(`['file://${folder}/it%27s']||`)
  })

  it('shows an error, in the terminal where there is no other way', async () => {
    const written = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
    await showError('Title', 'What went wrong')
    expect(written).toHaveBeenCalledWith('Title\nWhat went wrong\n')
    written.mockClear()
    install('zenity', '')
    await showError('Title', '<b>5 < 6</b>')
    expect(asked()).toContain('--no-markup|--title=Title|--text=<b>5 < 6</b>|')
    await showInformation('About', 'Version 1')
    expect(asked()).toContain('--info|--no-markup|--title=About|')
    expect(written).not.toHaveBeenCalled()
    written.mockRestore()
  })

  it('keeps a machine awake whose desktop asks its own session manager', async () => {
    // Reads until its input closes, as the real command does with cat. systemd-inhibit is missing
    // here, so this holder is the only one left.
    install('gnome-session-inhibit', 'read -r end')
    const end = keepAwake(() => {})
    // keepAwake returns before the script has run, so the file is polled for.
    await expect
      .poll(() => existsSync(join(folder, 'asked')) && asked())
      .toMatch(/^--inhibit\|suspend\|.*\|cat\|$/)
    end()
  })

  it('tells when a notification was clicked', async () => {
    install('notify-send', 'echo default')
    // If the click were not told, this promise would never resolve and the test would time out.
    await new Promise<void>((resolve) => notify({ title: '-t', body: 'b', onClick: resolve }))
    expect(asked()).toContain('--|-t|b|')
  })

  it('reads the authorities of the first bundle that is there', async () => {
    const one = '-----BEGIN CERTIFICATE-----\nAAAA\n-----END CERTIFICATE-----'
    writeFileSync(join(folder, 'bundle'), `# Some name\n${one}\n\n${one}\n`)
    const files = [join(folder, 'missing'), join(folder, 'bundle')]
    // The comment line of the bundle is dropped, and a certificate that occurs twice is kept
    // twice.
    expect(await rootCertificates(files)).toEqual([one, one])
    expect(await rootCertificates([])).toEqual([])
  })
})
