/**
 * What this tab shows in places where another one writes as well. A tab that loads anew is still the same one,
 * and finds it again.
 */
import { isRecord } from '../../../shared/json'
import { readStored, writeStored } from '../storage'
import { pageRecords, type PageRecords } from './page-records'

const TAB_KEY = 'vekko.tab'

let known: PageRecords | null = null
function records(): PageRecords {
  if (known) return known
  const tab = readStored(TAB_KEY, 'sessionStorage') ?? Math.random().toString(36).slice(2)
  writeStored(TAB_KEY, tab, 'sessionStorage')
  known = pageRecords('vekko.composerDrafts.tab.', tab)
  return known
}

export function readTabTexts(): ReadonlyMap<string, string> {
  const texts = records().own.read('texts')
  const entries = isRecord(texts) ? Object.entries(texts) : []
  return new Map(entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

export function keepTabTexts(texts: ReadonlyMap<string, string>): void {
  if (texts.size > 0) records().own.write({ texts: Object.fromEntries(texts) })
  else if (readTabTexts().size > 0) records().own.remove()
}

/** Of tabs that are gone, the last to write has left its text where all find it. */
export function forgetGoneTabs(): void {
  void records().takeOver(() => undefined)
  records().holdLock()
}
