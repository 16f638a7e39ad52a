/** Google's own widget for choosing files of a drive, inside a hosted page. */
import type {
  DrivePickOptions,
  DrivePickResult,
  PickedFile,
  Refusal,
} from '../../shared/ipc-records'
import { asRecord, asText, isRecord, type JsonRecord } from '../../shared/json'
import { readable, wordsOf } from '../lib/message-of'
import { hostFetchJson } from '../platform/host'

/**
 * Five minutes from opening to an end. News in between, such as 'loaded', does not restart the
 * count.
 */
const DRIVE_PICKER_TIMEOUT_MS = 300_000
/** A deployment can serve it itself. */
const LOADER: string =
  import.meta.env['VITE_GOOGLE_API_SCRIPT'] || 'https://apis.google.com/js/api.js'

/**
 * The setters used here, each returning a view so that calls can be chained.
 */
interface View {
  readonly setIncludeFolders: (included: boolean) => View
  readonly setOwnedByMe: (owned: boolean) => View
  readonly setEnableDrives: (enabled: boolean) => View
  readonly setFileIds: (ids: string) => View
}
interface Picker {
  readonly setVisible: (visible: boolean) => void
}
interface Builder {
  readonly setOAuthToken: (token: string) => Builder
  readonly setDeveloperKey: (key: string) => Builder
  readonly setAppId: (id: string) => Builder
  readonly setTitle: (title: string) => Builder
  readonly enableFeature: (feature: unknown) => Builder
  readonly addView: (view: View) => Builder
  readonly setCallback: (
    told: (news: { readonly action: string; readonly docs?: readonly JsonRecord[] }) => void,
  ) => Builder
  readonly build: () => Picker
}
interface Kit {
  readonly PickerBuilder: new () => Builder
  readonly DocsView: new (kind: unknown) => View
  readonly ViewId: JsonRecord
  readonly Feature: JsonRecord
}
/**
 * Both globals are optional because they exist only after the scripts have run, so each use has to
 * check first.
 */
declare global {
  interface Window {
    readonly gapi?: {
      readonly load: (
        name: string,
        done: { readonly callback: () => void; readonly onerror: () => void },
      ) => void
    }
    readonly google?: { readonly picker: Kit }
  }
}

const refuse = (reason: string): Refusal => ({ ok: false, reason })

/**
 * Calls that come while the script loads share this promise, and later ones get the finished kit
 * from it.
 */
let loading: Promise<Kit> | null = null

/** Once for each page. After a failure the next call tries again. */
function loadGooglePickerScript(): Promise<Kit> {
  loading ??= loadScript()
    .then(loadKit)
    .catch((error: unknown) => {
      // Without this reset the rejected promise would be handed out for as long as the page lives.
      loading = null
      throw error
    })
  return loading
}

const loadScript = () =>
  new Promise<void>((resolve, reject) => {
    if (window.gapi) return resolve()
    // An element with exactly this address is waited for instead of being added twice.
    const known = document.querySelector<HTMLScriptElement>(`script[src="${LOADER}"]`)
    const script = known ?? Object.assign(document.createElement('script'), { src: LOADER })
    script.addEventListener('load', () => resolve())
    script.addEventListener('error', () => {
      // A failed element does not load again, so it has to go: the next attempt then finds none
      // and creates a new one.
      script.remove()
      reject(new Error('Could not reach Google to load the file picker.'))
    })
    if (!known) document.head.append(script)
  })

const loadKit = () =>
  new Promise<Kit>((resolve, reject) => {
    const fail = () => reject(new Error('Google Picker could not be loaded.'))
    // The callback alone proves nothing: the kit counts as loaded only once window.google is
    // there.
    const callback = () => (window.google ? resolve(window.google.picker) : fail())
    if (window.gapi) window.gapi.load('picker', { callback, onerror: fail })
    else fail()
  })

/** Ends the picker that is open. */
let cancelOpen: (() => void) | null = null
/**
 * Does nothing when no picker is open.
 */
export const cancelDrivePickerInPage = (): void => cancelOpen?.()

/**
 * Ids are later joined with commas, so 'a,b' must not pass as one id. An empty id fails too, while
 * an empty list of ids passes.
 */
const FILE_ID = /^[\w-]+$/

const textIn = (answer: JsonRecord, name: string): string => asText(answer[name])

/**
 * Goes through four steps in order: check the ids, get a token, load the kit, open the picker.
 * Only a pick that holds files goes on to be saved. A failed token request or script load becomes
 * a refusal with a reason, not an exception.
 */
export async function pickDriveFilesInPage(options: DrivePickOptions): Promise<DrivePickResult> {
  const { engine, name, accountEmail, fileIds = [], projectName } = options
  if (!fileIds.every((id) => FILE_ID.test(id))) return refuse('Invalid Google Drive file id.')
  let access: JsonRecord
  try {
    const path = `/api/v1/connectors/oauth/${encodeURIComponent(engine)}/picker/token`
    const answer = await hostFetchJson(path, { method: 'POST', body: JSON.stringify({ name }) })
    access = asRecord(answer)
  } catch (error) {
    return refuse(wordsOf(error) || 'Could not start the file picker.')
  }
  let kit: Kit
  try {
    kit = await loadGooglePickerScript()
  } catch (error) {
    return refuse(wordsOf(error) || 'Could not load the file picker.')
  }
  const account = textIn(access, 'account_email') || accountEmail
  const picked = await openPicker(kit, access, account, fileIds)
  // Closing the widget without a choice is a success with no files, and nothing is sent for it.
  if (!picked.ok || picked.newFiles.length === 0) return picked
  return savePickedDriveFiles(engine, name, picked.newFiles, projectName)
}

function openPicker(
  kit: Kit,
  access: JsonRecord,
  account: string,
  fileIds: readonly string[],
): Promise<DrivePickResult> {
  // One picker at a time: the earlier one is hidden and its caller gets 'cancelled' before this
  // one is built.
  cancelOpen?.()
  return new Promise((resolve) => {
    // The single way out for a choice, a cancel, an error and the timeout. It uses the picker and
    // timer declared further down, so it must not run before both are set.
    const end = (result: DrivePickResult) => {
      clearTimeout(timer)
      // A late end of an older picker must not take away the cancel of a newer one.
      if (cancelOpen === cancel) cancelOpen = null
      picker.setVisible(false)
      resolve(result)
    }
    const cancel = () => end(refuse('cancelled'))
    const fail = (what: string) =>
      end(refuse(`${what} — the browser’s active Google account may not match ${account}.`))
    const builder = new kit.PickerBuilder()
      .setOAuthToken(textIn(access, 'access_token'))
      .setDeveloperKey(textIn(access, 'api_key'))
      .setAppId(textIn(access, 'app_id'))
      .setTitle(readable(`Choose files from ${account}`))
      .enableFeature(kit.Feature['MULTISELECT_ENABLED'])
      .enableFeature(kit.Feature['SUPPORT_DRIVES'])
      .setCallback(({ action, docs = [] }) => {
        // 'picked' carries the files and 'cancel' gives two empty lists. Anything else but 'error'
        // is ignored and leaves the picker open.
        const files = action === 'picked' ? docs.map(fileOf) : []
        if (action === 'picked' || action === 'cancel') end({ ok: true, files, newFiles: files })
        else if (action === 'error') fail('Google Picker could not open')
      })
    for (const view of viewsOf(kit, fileIds)) builder.addView(view)
    const picker = builder.build()
    // The text after the delay is passed to fail as its argument.
    const timer = setTimeout(fail, DRIVE_PICKER_TIMEOUT_MS, 'Google Picker did not respond')
    cancelOpen = cancel
    picker.setVisible(true)
  })
}

/**
 * Ids 'a' and 'b' give a first view limited to 'a,b', followed by the three general ones. Without
 * ids only those three are added.
 */
function viewsOf({ DocsView, ViewId }: Kit, fileIds: readonly string[]): readonly View[] {
  // A function, so that the ownership and drive settings each land on a view of their own.
  const all = () => new DocsView(ViewId['DOCS']).setIncludeFolders(true)
  const asked = new DocsView(ViewId['DOCS']).setFileIds(fileIds.join(','))
  return [
    ...(fileIds.length > 0 ? [asked] : []),
    all(),
    all().setOwnedByMe(false),
    all().setEnableDrives(true),
  ]
}

/**
 * Reads both the widget's documents and the server's saved files, so the two lists have the same
 * shape. An empty resource key becomes null.
 */
const fileOf = (entry: JsonRecord): PickedFile => ({
  id: textIn(entry, 'id'),
  name: textIn(entry, 'name'),
  mimeType: textIn(entry, 'mimeType'),
  iconUrl: textIn(entry, 'iconUrl'),
  url: textIn(entry, 'url'),
  resourceKey: textIn(entry, 'resourceKey') || null,
})

async function savePickedDriveFiles(
  engine: string,
  name: string,
  newFiles: readonly PickedFile[],
  project: string | undefined,
): Promise<DrivePickResult> {
  // Each part is encoded before joining: the name 'a/b' becomes 'a%2Fb' and stays one segment of
  // the path.
  const connection = [engine, name].map(encodeURIComponent).join('/')
  const tagged = newFiles.map((file) => ({ ...file, projects: project ? [project] : [] }))
  try {
    const answer = await hostFetchJson(
      `/api/v1/connectors/connections/${connection}/picked-files`,
      { method: 'PATCH', body: JSON.stringify({ files: tagged }) },
    )
    // The server's list wins when there is one, even an empty one, and entries that are not
    // records are dropped. Without a list the picked files stand in, without their project tags.
    const kept = isRecord(answer) && Array.isArray(answer['files']) ? answer['files'] : null
    return { ok: true, files: kept?.filter(isRecord).map(fileOf) ?? newFiles, newFiles }
  } catch (error) {
    return refuse(wordsOf(error) || 'Could not save the picked files.')
  }
}
