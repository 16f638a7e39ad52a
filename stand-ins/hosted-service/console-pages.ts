/*
 * Tells whether a request comes from a person's browser, and makes the page that such a person
 * sees in place of the real console. The page is chosen by the beginning of the path.
 */
import type { IncomingMessage } from 'node:http'
import { roomPage } from '../../shared/web-page/room-page'
import type { Reply } from '../../node/http/replies'

/** What people find at the service's own addresses, by how these begin. */
const PAGES = [
  ['/settings/organization/billing', 'Billing', 'see your plan and your balance, and add funds'],
  ['/settings/organization/members', 'Members', 'invite colleagues and say what they may do'],
  ['/settings/organization', 'Organization', 'change the name and the look of the organization'],
  ['/settings/workspaces', 'Workspaces', 'divide the organization into workspaces'],
  ['/apiKeys', 'API keys', 'make keys for programs of your own'],
  ['/brisel/download', 'Download', 'get the app for this or another machine'],
  ['/brisel', 'Documentation', 'read how everything in the app is used'],
  ['/nordlicht', 'Practice work', 'read this issue or pull request, and what colleagues say of it'],
  ['/support', 'Support', 'ask people for help'],
] as const
/**
 * Kept apart from the list because each path begins with '/'. It serves when nothing else fits.
 */
const CONSOLE = ['/', 'Console', 'look after your account'] as const

/** Whether a person's browser asks, and not a program. */
export const isForPerson = ({ method, headers }: IncomingMessage) =>
  method === 'GET' && headers.accept?.includes('text/html') === true

export function consolePage(path: string): Reply {
  // The first match wins, so a longer beginning must stand before a shorter one.
  // '/settings/organization/billing' would otherwise be shown as Organization. The path itself is
  // not written into the page.
  const [, title, use] = PAGES.find(([start]) => path.startsWith(start)) ?? CONSOLE
  const body = `<p>— a page of the hosted service —</p>
<p>Here you would ${use}.</p>
<p>While you try the app, this page stands in for it. Your account is one of this machine, and nothing leaves it.</p>`
  return { kind: 'bytes', body: roomPage({ title, body }), type: 'text/html; charset=utf-8' }
}
