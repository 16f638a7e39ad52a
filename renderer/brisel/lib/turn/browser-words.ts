/** How the panel of the browser names pages and tabs, and what it asks of the agent. */
import type { BrowserTabInfo } from '../../../../shared/ipc-records'
import { hashOf } from '../digest'
import { parseWebUrl } from '../web-url'

/** Empty for what is no web page. */
const tabHost = (url: string): string => parseWebUrl(url)?.host ?? ''

/** An address as a line has room for it: "about:blank" stays readable. Empty for what is none. */
export function addressLabel(url: string): string {
  if (!URL.canParse(url)) return ''
  const { protocol, pathname } = new URL(url)
  return tabHost(url) || `${protocol}${pathname}`
}

export const tabTitle = ({ title, url }: Pick<BrowserTabInfo, 'title' | 'url'>): string =>
  title.trim() || tabHost(url)

/** Where several tasks' tabs stand in one list. */
export function longTabTitle({ title, url }: Pick<BrowserTabInfo, 'title' | 'url'>): string {
  const host = tabHost(url) || url
  return title.trim() ? `${title.trim()} · ${host}` : host
}

const BLANK_LINES = ['bigPlans', 'wholeInternet', 'freshTab', 'quiet'] as const

/** What an empty page says. A task keeps its line. */
export const blankPageLine = (taskKey: string): (typeof BLANK_LINES)[number] =>
  BLANK_LINES[hashOf(taskKey) % BLANK_LINES.length] ?? BLANK_LINES[0]

const BLANK_PAGES: ReadonlySet<string> = new Set([
  'about:blank',
  'chrome://newtab/',
  'chrome://new-tab-page/',
])
export const isBlankPage = (url: string): boolean => BLANK_PAGES.has(url)

/** For the agent, which reads English whatever the person speaks. */
export const searchRequest = (text: string): string =>
  `Search the web in the browser for: ${text.trim()}`

/** A sentence goes on after the reason, which may end with a full stop of its own. */
export const withoutFullStop = (reason: string): string => reason.trim().replace(/[.。]$/, '')
