import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { parseRecord, readText } from '../../shared/json'
import { findBrowser } from '../browser/find-browser.mjs'
import { awayFromStrangers, personsEnvironment, powerShellArguments, run } from './run'

/** A program that still runs by then has taken the address; it may run as long as its window. */
const takenMs = 3_000

const openers: Partial<Record<NodeJS.Platform, (target: string) => readonly string[]>> = {
  darwin: (target) => ['open', target],
  win32: () => ['powershell.exe', ...powerShellArguments(openOnWindows)],
}

const openOnWindows = `
  $start = New-Object System.Diagnostics.ProcessStartInfo $env:BRISEL_TARGET
  $start.UseShellExecute = $true
  [void][System.Diagnostics.Process]::Start($start)`

/**
 * A trial of the app plays websites that are not there. It says here what stands for which: a host with its
 * subdomains, or a part of one.
 */
function addressInTrial(address: string): string {
  const played = Object.entries(parseRecord(process.env.BRISEL_PLAYED_SITES ?? '') ?? {})
  if (played.length === 0) return address
  const { protocol, host, pathname, origin, href } = new URL(address)
  const found = played.find(([site]) => {
    const its = new URL(`https://${site}`)
    return `.${host}`.endsWith(`.${its.host}`) && pathname.startsWith(its.pathname)
  })
  const standIn = protocol === 'https:' && found && readText(found[1])
  return standIn ? standIn + href.slice(origin.length) : address
}

/** Hands an address to the program that the person chose for it. */
export async function openExternal(url: string): Promise<void> {
  const address = addressInTrial(url)
  const problem = await open(address)
  // Not every system has the tool that knows which browser. Ours is the person's, too.
  const isWithoutTool = problem === isMissing('xdg-open') && /^https?:/.test(address)
  const left = isWithoutTool ? await start([findBrowser(), address], address) : problem
  if (left) throw new Error(left)
}

const isMissing = (command: string) => `${command} is not installed`

/** Empty text on success, else what went wrong. */
export async function openPath(path: string): Promise<string> {
  const full = resolve(path)
  const name = basename(full)
  return existsSync(full) ? open(full, name) : `There is no ${name}`
}

export async function showInFolder(path: string): Promise<void> {
  const full = resolve(path)
  if (process.platform === 'darwin') await run(['open', '-R', full])
  else if (process.platform === 'win32') showInExplorer(full)
  else if (!(await selectInFileManager(full))) await openPath(dirname(full))
}

const open = (target: string, name = target): Promise<string> =>
  start(openers[process.platform]?.(target) ?? ['xdg-open', target], target, name)

function start(
  [command = '', ...args]: readonly string[],
  target: string,
  name = target,
): Promise<string> {
  return new Promise((done) => {
    const child = spawn(command, args, {
      ...awayFromStrangers,
      // PowerShell without a console ends at once, as if it had done its work.
      detached: process.platform !== 'win32',
      windowsHide: true,
      stdio: 'ignore',
      env: { ...personsEnvironment(), BRISEL_TARGET: target },
    })
    const taken = setTimeout(() => done(''), takenMs)
    child.on('error', () => {
      clearTimeout(taken)
      done(isMissing(command))
    })
    child.on('exit', (code) => {
      clearTimeout(taken)
      done(code === 0 ? '' : `Nothing could open ${name}`)
    })
    child.unref()
  })
}

/** Explorer reads its one argument by rules of its own, quotes included. */
function showInExplorer(path: string): void {
  spawn('explorer.exe', [`/select,"${path}"`], {
    ...awayFromStrangers,
    windowsVerbatimArguments: true,
    stdio: 'ignore',
    env: personsEnvironment(),
  })
    .on('error', () => {})
    .unref()
}

async function selectInFileManager(path: string): Promise<boolean> {
  const name = 'org.freedesktop.FileManager1'
  const address = pathToFileURL(path).href.replaceAll("'", '%27')
  const place = `--dest ${name} --object-path /org/freedesktop/FileManager1`
  const call = `gdbus call --session --timeout 5 ${place}`
  const method = ['--method', `${name}.ShowItems`, `['${address}']`, '']
  const shown = await run([...call.split(' '), ...method])
  return shown?.code === 0
}
