import { execFile } from 'node:child_process'
import { startable } from '../../../node/programs'
import { asText, isRecord, type JsonRecord, parseJson, recordsOf } from '../../../shared/json'
import type { Revision } from '../../store/artifacts'
import type { Workplace } from './tool'

const TIMEOUT_MS = 25_000
const MOST_FAULTS = 10

/**
 * Opens a page in a browser that nobody sees, and where the person has it open, and answers what went
 * wrong as a sentence for the model that wrote it. Nothing where all is well, and for other files.
 */
export async function faultsOf(place: Workplace, artifact: JsonRecord): Promise<string> {
  const { pageChecker, stage, stores } = place
  const path = asText(artifact.path)
  if (!/\.html?$/i.test(path)) return ''
  const { pageContent } = stores.artifacts
  const id = asText(artifact.id)
  const hasEntries = pageContent.read(id).size > 0
  const found = await Promise.all([
    // A checker that fails says nothing about the page.
    runChecker(pageChecker, path, hasEntries ? pageContent.fileOf(id) : '', stage.signal).then(
      readFaults,
      () => [],
    ),
    stage.checkOnScreen(asText(artifact.slug)),
  ])
  stage.signal.throwIfAborted()
  const faults = [...new Set(found.flat())]
  const forgotten = hasEntries ? await forgottenEntries(place, id) : ''
  if (faults.length === 0) return forgotten
  const shown = faults.slice(0, MOST_FAULTS).map((fault) => `- ${fault}`)
  const how = hasEntries ? ', with what the person has entered in it' : ''
  return `\nThe page was opened to see whether it works${how}. These went wrong, so mend them:\n${shown.join('\n')}${forgotten}`
}

/** A page that looks for its entries under another name than before begins empty, and nothing fails. */
async function forgottenEntries({ stores }: Workplace, id: string): Promise<string> {
  const { artifacts } = stores
  const artifact = artifacts.find(id)
  const [now, before] = artifact ? await artifacts.revisions(artifact) : []
  if (!artifact || !now || !before) return ''
  const textOf = async (revision: Revision) =>
    (await artifacts.readRevision(artifact, revision)).toString('utf8')
  const [text, textBefore] = [await textOf(now), await textOf(before)]
  const isIn = (page: string, name: string) =>
    [`'`, '"', '`'].some((quote) => page.includes(quote + name + quote))
  const names = [...artifacts.pageContent.read(id).keys()].filter(
    (name) => isIn(textBefore, name) && !isIn(text, name),
  )
  if (names.length === 0) return ''
  return `\nWhat the person has entered is kept under ${names.slice(0, MOST_FAULTS).join(', ')}, which the page no longer reads: to them it is gone. Take it over from there, in the form that it has.`
}

const runChecker = (program: string, path: string, entries: string, signal: AbortSignal) =>
  new Promise<string>((resolve, reject) => {
    if (program === '') return resolve('')
    const { file, args, options } = startable(program, [])
    const env = {
      ...process.env,
      VEKKO_HTML_LINT_TARGET: path,
      VEKKO_HTML_LINT_ENTRIES: entries,
    }
    execFile(file, args, { ...options, env, timeout: TIMEOUT_MS, signal }, (error, output) =>
      error ? reject(error) : resolve(output),
    )
  })

export function readFaults(output: string): readonly string[] {
  const [, afterStart = ''] = output.split('RESULT_JSON_START', 2)
  const [written = ''] = afterStart.split('RESULT_JSON_END', 1)
  const result = parseJson(written)
  if (!isRecord(result)) return []
  const errors = recordsOf(result.consoleErrors).map(
    ({ message, line }) => `${asText(message)}${Number(line) > 0 ? ` (line ${line})` : ''}`,
  )
  const missing = recordsOf(result.failedRequests).map(
    ({ url, error }) => `${asText(url)} could not be loaded: ${asText(error)}`,
  )
  return [
    ...(result.crashed === true ? ['The page crashed the browser.'] : []),
    ...(result.emptyPage === true ? ['The page shows nothing at all.'] : []),
    ...new Set([...errors, ...missing]),
  ]
}
