/** Lets people see an app that was published for some alone, within a hosted page of the same domain. */
import { isRecord, parseJson, textOf } from '../../../../shared/json'
import { PUBLISHED_APPS_ORIGIN } from '../../../../shared/web-page/app-origins'

const TICKET_MS = 5000
const END_MS = 2000

const parentOf = (host: string): string => host.split('.').slice(1).join('.')

/** Elsewhere the apps' server would not take a session from this page. */
const canHaveSession = ({ protocol, hostname } = location): boolean =>
  protocol === 'https:' && parentOf(hostname) === parentOf(new URL(PUBLISHED_APPS_ORIGIN).hostname)

/** Answers an address that begins a session and leads on. Where there is none, the plain address must do. */
export async function openViewerSession(
  url: string,
  getToken: () => Promise<string | null | undefined>,
): Promise<string> {
  const target = URL.canParse(url) ? new URL(url) : null
  if (!canHaveSession() || target?.origin !== PUBLISHED_APPS_ORIGIN) return url
  try {
    const token = await getToken()
    if (!token) return url
    const response = await fetch(`${PUBLISHED_APPS_ORIGIN}/_session/ticket`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ token }),
      credentials: 'omit',
      redirect: 'error',
      signal: AbortSignal.timeout(TICKET_MS),
    })
    const answer = response.ok ? parseJson(await response.text()) : null
    const ticket = isRecord(answer) ? textOf(answer['ticket']) : ''
    if (!ticket) return url
    const back = encodeURIComponent(target.pathname + target.search + target.hash)
    return `${PUBLISHED_APPS_ORIGIN}/_session?ticket=${encodeURIComponent(ticket)}&return=${back}`
  } catch {
    return url
  }
}

/** With the sign-out. A session that cannot be ended lapses. */
export async function endViewerSession(): Promise<void> {
  if (!canHaveSession()) return
  const warn = (why: unknown) => console.warn(`Could not end the artifact viewer session (${why}).`)
  try {
    const { ok, status } = await fetch(`${PUBLISHED_APPS_ORIGIN}/_session/end`, {
      method: 'POST',
      credentials: 'include',
      redirect: 'error',
      signal: AbortSignal.timeout(END_MS),
    })
    if (!ok) warn(`HTTP ${status}`)
  } catch (error) {
    warn(error instanceof Error ? error.name : error)
  }
}
