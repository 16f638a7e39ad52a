import { execFile } from 'node:child_process'
import { startable } from '../../../node/programs'
import { asText, isRecord, type JsonRecord, parseJson, recordsOf } from '../../../shared/json'
import type { Workplace } from './tool'

const TIMEOUT_MS = 25_000
const MOST_FAULTS = 10

/**
 * Opens a page in a browser that nobody sees, and where the person has it open, and answers what went
 * wrong as a sentence for the model that wrote it. Nothing where all is well, and for other files.
 */
export async function faultsOf(place: Workplace, artifact: JsonRecord): Promise<string> {
  const { pageChecker, stage } = place
  const path = asText(artifact.path)
  if (!/\.html?$/i.test(path)) return ''
  const found = await Promise.all([
    // A checker that fails says nothing about the page.
    runChecker(pageChecker, path, stage.signal).then(readFaults, () => []),
    stage.checkOnScreen(asText(artifact.slug)),
  ])
  stage.signal.throwIfAborted()
  const faults = [...new Set(found.flat())]
  if (faults.length === 0) return ''
  const shown = faults.slice(0, MOST_FAULTS).map((fault) => `- ${fault}`)
  return `\nThe page was opened to see whether it works. These went wrong, so mend them:\n${shown.join('\n')}`
}

const runChecker = (program: string, path: string, signal: AbortSignal) =>
  new Promise<string>((resolve, reject) => {
    if (program === '') return resolve('')
    const { file, args, options } = startable(program, [])
    const env = { ...process.env, VEKKO_HTML_LINT_TARGET: path }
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
