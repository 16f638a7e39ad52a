/*
 * Checks picked files against Google and keeps the list of them that belongs to a connection. The
 * check uses the person's access token and goes to Google directly, while reading and saving go
 * through the server. Network failures don't escape as exceptions: they become a reason for the
 * file, an empty list or a refusal.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { FailedFile, PickedFile, Refusal } from '../../../shared/ipc-records'
import { asList, asRecord, isRecord, isText, parseJson } from '../../../shared/json'
import { messageOf } from '../../../node/fetch-error'
import { fetchWithSecret } from '../../../node/system-fetch'
import { fieldsOf } from '../oauth/resume-refresh'
import { providerAddress } from '../oauth/provider-addresses'
import { askServer, connectionPath, recordIn } from '../server-requests'

/** A fresh grant takes a moment until it can be seen everywhere. */
const VERIFY_RETRY_DELAYS_MS = [800, 1600, 3200] as const
/**
 * Holds for one request, so a file that is tried again gets the full time each time.
 */
const TIMEOUT_MS = 30_000

export interface Verified {
  readonly verified: readonly PickedFile[]
  readonly failed: readonly FailedFile[]
}

/** Finds out which files the connection can really read. */
export async function verifyPickedFiles(
  accessToken: string,
  files: readonly PickedFile[],
  { send = fetchWithSecret, delays = VERIFY_RETRY_DELAYS_MS as readonly number[] } = {},
): Promise<Verified> {
  const verified: PickedFile[] = []
  const failed: FailedFile[] = []
  // The files are checked side by side, so both lists are in the order in which the checks end,
  // not the order of the picks.
  await Promise.all(
    files.map(async (file) => {
      const { id, name, resourceKey } = file
      let reason = await faultOf(accessToken, file, send)
      // The first try has no wait. With the default delays a file gets up to four tries and 800 +
      // 1600 + 3200 = 5600 ms of waiting between them.
      for (const delay of delays) {
        if (reason === null) break
        await sleep(delay)
        reason = await faultOf(accessToken, file, send)
      }
      if (reason === null) verified.push(file)
      else {
        // Tells whether there was a key, but not the key itself.
        const key = resourceKey ? 'has resourceKey' : 'no resourceKey'
        failed.push({ id, name, reason: `${reason}, ${key}` })
      }
    }),
  )
  return { verified, failed }
}

/** Why a file cannot be read. Null: it can. */
async function faultOf(
  accessToken: string,
  { id, resourceKey }: PickedFile,
  send: typeof fetchWithSecret,
): Promise<string | null> {
  // Asks for the id alone, as the status is all that matters. Without supportsAllDrives, files in
  // shared drives would count as not found.
  const path = `/drive/v3/files/${encodeURIComponent(id)}?fields=id&supportsAllDrives=true`
  try {
    const response = await send(providerAddress('google') + path, {
      headers: {
        Authorization: `Bearer ${accessToken}`,
        ...(resourceKey && { 'X-Goog-Drive-Resource-Keys': `${id}/${resourceKey}` }),
      },
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    if (response.ok) return null
    const { error } = await recordIn(response)
    const { errors, status } = asRecord(error)
    // The most exact reason wins: the first entry's reason, such as 'notFound', then the status
    // text, then the bare HTTP number.
    const first: unknown = Array.isArray(errors) ? errors[0] : null
    if (isRecord(first) && isText(first['reason'])) return first['reason']
    return isText(status) ? status : `HTTP ${response.status}`
  } catch (error) {
    // A timeout ends here too. The fallback text keeps the reason from being blank, and since
    // nothing is thrown, one bad file can't end the check of the others.
    return messageOf(error) || 'network error'
  }
}

// --- What a connection keeps of them ---------------------------------------------------------

/** An absent or unreadable list is an empty one. */
export async function getPickedFiles(
  engine: string,
  name: string,
  ask = askServer,
): Promise<readonly PickedFile[]> {
  try {
    const response = await ask(connectionPath(engine, name))
    // The list is stored as JSON text inside a field, so it is parsed a second time after the
    // response.
    const stored = response.ok ? fieldsOf(await recordIn(response))['_picked_files'] : null
    return pickedFilesIn(isText(stored) ? parseJson(stored) : null)
  } catch {
    return []
  }
}

/**
 * An entry without an id is dropped; its other fields aren't checked.
 */
const pickedFilesIn = (value: unknown): readonly PickedFile[] =>
  asList(value).filter((file): file is PickedFile => isRecord(file) && isText(file['id']))

/** The server adds them to what was there. */
export async function savePickedFiles(
  engine: string,
  name: string,
  files: readonly PickedFile[],
  ask = askServer,
): Promise<{ readonly ok: true; readonly files: readonly PickedFile[] } | Refusal> {
  try {
    const path = `${connectionPath(engine, name)}/picked-files`
    const response = await ask(path, { method: 'PATCH', body: { files } })
    if (!response.ok) {
      return { ok: false, reason: `Failed to save picked files (${response.status}).` }
    }
    const { files: merged } = await recordIn(response)
    // If the answer holds no list, the files just sent stand in for it, and those kept earlier are
    // then missing from the result.
    return { ok: true, files: Array.isArray(merged) ? pickedFilesIn(merged) : files }
  } catch (error) {
    return { ok: false, reason: messageOf(error) || 'Could not save picked files.' }
  }
}
