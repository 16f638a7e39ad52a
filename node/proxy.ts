import { execFile } from 'node:child_process'
import type { Agent } from 'node:http'
import { personsEnvironmentIn } from '../shared/persons-environment'
import { AWAY_FROM_STRANGERS } from './programs'

/** How this system leads to the internet. A script that decides by address is not read. */
interface ProxySettings {
  /** Name and port, or an address. Null: straight on. */
  readonly proxy: string | null
  /** Hosts that are reached without it. */
  readonly direct: readonly string[]
}

const DIRECT: ProxySettings = { proxy: null, direct: [] }

export function isLoopbackUrl(url: string): boolean {
  return URL.canParse(url) && ['127.0.0.1', 'localhost', '[::1]'].includes(new URL(url).hostname)
}

/**
 * Leads the runtime's plain client through the proxy, for what needs the bytes as they were sent or
 * limits of its own. All else goes by `systemFetch`.
 */
export async function proxyAgentFor(url: string): Promise<Agent | undefined> {
  const proxy = await proxyFor(url)
  if (proxy === null) return undefined
  const { HttpsProxyAgent } = await import('https-proxy-agent')
  return new HttpsProxyAgent(proxy)
}

/** For programs that look for the proxy in their environment alone, as installers do. */
export async function proxyEnvironment(): Promise<Readonly<Record<string, string>>> {
  const { proxy, direct } = await readProxySettings('https')
  if (!proxy) return {}
  const names = direct.filter((pattern) => pattern !== '<local>')
  return {
    HTTPS_PROXY: addressOf(proxy),
    // They write "all names below" without the star.
    NO_PROXY: ['localhost', '127.0.0.1', ...names.map((name) => name.replace(/^\*\./, '.'))].join(),
  }
}

const addressOf = (proxy: string) => (proxy.includes('://') ? proxy : `http://${proxy}`)

/** What stands between this machine and an address, as "http://name:port". Null: nothing. */
export async function proxyFor(url: string, read = readProxySettings): Promise<string | null> {
  if (isLoopbackUrl(url)) return null
  const { proxy, direct } = await read(new URL(url).protocol === 'https:' ? 'https' : 'http')
  if (!proxy || direct.some((pattern) => isCovered(new URL(url), pattern))) return null
  return addressOf(proxy)
}

/** "example.com" stands for all names below it, "*.local" and "10.*" for what fits, "<local>" for names without a dot. */
export function isCovered({ hostname, port, protocol }: URL, pattern: string): boolean {
  if (pattern === '<local>') return !hostname.includes('.')
  const [, wanted = '', wantedPort] = /^(.*?)(?::(\d+))?$/.exec(pattern.trim().toLowerCase()) ?? []
  const usedPort = port || (protocol === 'https:' ? '443' : '80')
  if (wanted === '' || (wantedPort !== undefined && wantedPort !== usedPort)) return false
  if (!wanted.includes('*')) return `.${hostname}`.endsWith(`.${wanted.replace(/^\./, '')}`)
  const literal = wanted.split('*').map((part) => part.replaceAll(/[.+?^${}()|[\]\\]/g, '\\$&'))
  return new RegExp(`^${literal.join('.*')}$`).test(hostname)
}

type Protocol = 'http' | 'https'

/** The environment names it where somebody wanted it so, else the system's settings. */
export async function readProxySettings(
  protocol: Protocol,
  env: Readonly<Record<string, string | undefined>> = process.env,
): Promise<ProxySettings> {
  const named = (name: string) => env[name] || env[name.toUpperCase()]
  const proxy = named(`${protocol}_proxy`) ?? named('all_proxy')
  if (proxy) return { proxy, direct: (named('no_proxy') ?? '').split(/[\s,]+/) }
  return systemSettings(protocol)
}

const FRESH_MS = 10_000
const lately = new Map<Protocol, { settings: Promise<ProxySettings>; until: number }>()

/** Up to four programs have to be started for it, and a working agent asks a model every few seconds. */
function systemSettings(protocol: Protocol): Promise<ProxySettings> {
  const known = lately.get(protocol)
  if (known && performance.now() < known.until) return known.settings
  const settings = (systems[process.platform] ?? readGnomeSettings)(protocol)
  lately.set(protocol, { settings, until: performance.now() + FRESH_MS })
  return settings
}

const MOST_MS = 3000

/** What a program of the system says. Nothing where there is none, or where it hangs. */
const wordsOf = (file: string, ...args: readonly string[]) =>
  new Promise<string>((resolve) => {
    const env = personsEnvironmentIn(process.env)
    const limit = { timeout: MOST_MS, killSignal: 'SIGKILL' } as const
    execFile(file, args, { ...AWAY_FROM_STRANGERS, ...limit, env }, (_, output) => resolve(output))
  })

const systems: Partial<Record<NodeJS.Platform, (protocol: Protocol) => Promise<ProxySettings>>> = {
  async darwin(protocol) {
    return readMacSettings(await wordsOf('scutil', '--proxy'), protocol)
  },
  async win32(protocol) {
    const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'
    return readWindowsSettings(await wordsOf('reg', 'query', key), protocol)
  },
}

export function readMacSettings(output: string, protocol: Protocol): ProxySettings {
  const name = protocol.toUpperCase()
  const value = (key: string) => new RegExp(`\\b${key} : (\\S+)`).exec(output)?.[1]
  if (value(`${name}Enable`) !== '1') return DIRECT
  const exceptions = /ExceptionsList : <array> \{([^}]*)\}/.exec(output)?.[1] ?? ''
  return {
    proxy: `${value(`${name}Proxy`)}:${value(`${name}Port`) ?? 80}`,
    direct: [...exceptions.matchAll(/\d+ : (\S+)/g)].map(([, host = '']) => host),
  }
}

export function readWindowsSettings(output: string, protocol: Protocol): ProxySettings {
  const value = (key: string) => new RegExp(`\\b${key}\\s+REG_\\w+\\s+(\\S+)`).exec(output)?.[1]
  if (value('ProxyEnable') !== '0x1') return DIRECT
  // Either one for everything, or "http=a:1;https=b:2".
  const server = value('ProxyServer') ?? ''
  const own = server.split(';').find((entry) => entry.startsWith(`${protocol}=`))
  const proxy = own?.slice(protocol.length + 1) ?? (server.includes('=') ? null : server)
  return { proxy, direct: (value('ProxyOverride') ?? '').split(';') }
}

async function readGnomeSettings(protocol: Protocol): Promise<ProxySettings> {
  const get = async (schema: string, key: string) =>
    (await wordsOf('gsettings', 'get', `org.gnome.system.proxy${schema}`, key)).trim()
  if ((await get('', 'mode')) !== "'manual'") return DIRECT
  const host = (await get(`.${protocol}`, 'host')).replaceAll("'", '')
  if (!host) return DIRECT
  const ignored = (await get('', 'ignore-hosts')).matchAll(/'([^']+)'/g)
  return {
    proxy: `${host}:${await get(`.${protocol}`, 'port')}`,
    direct: [...ignored].map(([, name = '']) => name),
  }
}
