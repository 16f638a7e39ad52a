import { randomUUID } from 'node:crypto'
import { asRecord, asText, type JsonRecord, trimmed } from '../../shared/json'
import { internet } from '../mcp/internet'
import { PRACTICE } from './catalogue'
import type { Connections } from './connections'
import { isLoginTried, portOf, tryDatabase } from './databases'

/** What a person filled in, on its way to become a connection. */
export interface Submission {
  readonly formId: string
  readonly engine: string
  readonly label: string
  readonly method: string
  readonly name: string
  readonly values: JsonRecord
}

/** Something that only the person can say. */
interface Waiting {
  readonly kind: 'approval' | 'confirmation'
  readonly submission: Submission
  /** Where the host was found, which is where the test goes. */
  readonly address?: string
}

/** How far a submission has come. The page reads `patch` as a change of the form. */
export interface Step {
  readonly status: 'success' | 'retry' | 'waiting'
  readonly patch: JsonRecord
  readonly approval?: JsonRecord
  readonly confirmation?: JsonRecord
  readonly saved_slug?: string
  /** For the chat. */
  readonly said?: string
}

export interface Submissions {
  readonly begin: (submission: Submission) => Promise<Step>
  /** Null where nothing waits under that id any more. */
  readonly goOn: (kind: Waiting['kind'], id: string) => Promise<Step | null>
  readonly cancel: (id: string) => boolean
}

const ONLY_ADDRESS = 'Only the address was checked, not the login.'
const SETTLED = { _is_probing: false, status_text: null }

export function openSubmissions(connections: Connections): Submissions {
  const waiting = new Map<string, Waiting>()

  const wait = ({ kind, submission, address }: Waiting, about: JsonRecord): Step => {
    const id = randomUUID()
    waiting.set(id, { kind, submission, address })
    const flag = kind === 'approval' ? '_awaiting_private_approval' : '_awaiting_confirmation'
    return { status: 'waiting', patch: { ...SETTLED, [flag]: true }, [kind]: { id, ...about } }
  }

  const failed = (error: string): Step => ({
    status: 'retry',
    patch: { ...SETTLED, _is_success: false, form_error: error },
  })

  async function save({ engine, method, name, values, label }: Submission): Promise<Step> {
    const saved = await connections.save({ engine, method, name, values })
    const isTried = !asText(values['host']) || isLoginTried(engine)
    const about = isTried ? PRACTICE : `${ONLY_ADDRESS} ${PRACTICE}`
    return {
      status: 'success',
      said: isTried ? `${label} is connected.` : `${label} is saved. ${ONLY_ADDRESS}`,
      saved_slug: saved.name,
      patch: {
        ...SETTLED,
        _is_success: true,
        form_error: null,
        title: isTried ? `${label} connected` : `${label} saved`,
        subtitle: `“${saved.user_label || saved.name}” is in the data vault. ${about}`,
        user_label: saved.user_label,
        actions: null,
      },
    }
  }

  /** A database is reached by a real connection; a service with a key has practice data. */
  async function test(submission: Submission, address?: string): Promise<Step> {
    const { values, label, engine } = submission
    if (asText(values['host'])) {
      const fault = await tryDatabase(engine, values, address)
      return fault ? failed(fault.words) : save(submission)
    }
    if (isWrongKey(values)) return failed(`${label} refused this key.`)
    const key = asText(values['api_key'])
    return wait({ kind: 'confirmation', submission }, previewOf(engine, key))
  }

  return {
    async begin(submission) {
      const host = trimmed(submission.values['host'])
      const addresses = host ? await addressesOf(host) : []
      const [address] = addresses
      if (addresses.every(internet.isAllowedAddress)) return test(submission, address)
      return wait(
        { kind: 'approval', submission, address },
        {
          host,
          port: portOf(submission.values),
          method: 'CONNECT',
          path: `/${asText(submission.values['database'])}`,
          addresses,
          this_computer: addresses.some((found) => THIS_COMPUTER.test(found)),
        },
      )
    },
    async goOn(kind, id) {
      const found = waiting.get(id)
      if (found?.kind !== kind) return null
      waiting.delete(id)
      const { submission, address } = found
      return kind === 'approval' ? test(submission, address) : save(submission)
    },
    cancel: (id) => waiting.delete(id),
  }
}

/** A trial's services take any key that doesn't say so itself. */
export const isWrongKey = (values: JsonRecord) => /wrong|\s/i.test(trimmed(values['api_key']))

const THIS_COMPUTER = /^(?:::ffff:)?(?:127\.|0\.0\.0\.0$)|^::1?$/i

const addressesOf = (host: string): Promise<readonly string[]> =>
  internet.lookupAll(host).then(
    (found) => found.map(({ address }) => address),
    () => [],
  )

const ORDER = { order: 4117, customer: 'Café on the pier', pieces: 24, paid: true }

/** What a test brings back, so that the person sees whose data it is. */
function previewOf(engine: string, key: string): JsonRecord {
  const host = `api.${engine}.example`
  const item = JSON.stringify({ ...ORDER, source: `${host}?key=***` }, null, 2)
  return {
    data_host: host,
    status: 200,
    size: 4812,
    content_type: 'application/json',
    item_count: 47,
    keys: [...Object.keys(ORDER), 'source'],
    masked_count: key ? 1 : 0,
    first_item: item,
  }
}

/** Reads what the page submits, against the form that the catalogue has. */
export function readSubmission(body: JsonRecord): Submission | null {
  const spec = asRecord(body['form_spec'])
  const engine = asText(spec['_connector_id']) || asText(spec['engine'])
  if (!engine) return null
  return {
    formId: asText(body['form_id']),
    engine,
    label: asText(spec['label']) || asText(spec['title']).replace(/^connect /i, '') || engine,
    method: asText(body['method']) || 'default',
    name: asText(body['name']),
    values: asRecord(body['values']),
  }
}
