/*
 * Serves the catalogue of connectors and keeps the accounts that a person connected. The catalogue
 * is put together on each request from the stored drafts and the ready services, so a new draft
 * shows up at once. Handlers for a single connection are wrapped so that they run only when it
 * exists, and those that just store fields are built from one function that maps the body to them.
 * Routes that the app alone may call go through a wrapper made with its secret. The last handlers
 * answer from small fixed lists.
 */
import { asList, asRecord, asText, isRecord, type JsonRecord } from '../../shared/json'
import { json, notFound, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Handler } from '../../node/http/router'
import { readDraft } from '../connectors/catalogue'
import type { Connector } from '../connectors/catalogue'
import { accountOf, clientOf, type Environment } from '../connectors/clients'
import { detailOf, pickedIn, rowOf } from '../connectors/connections'
import type { Connections } from '../connectors/connections'
import { isWrongKey } from '../connectors/submissions'
import { endLogin } from '../connectors/web-sign-ins'
import { routesWith } from '../http/app-secret'
import type { Collection } from '../../node/collection'

/**
 * The wrapper withConnection reads the parameters by these two names, so they have to stay the
 * same in both places.
 */
const ONE = '/connectors/connections/{engine}/{name}'

interface Services {
  /** The services that can be connected as they are. */
  readonly ready: readonly Connector[]
  /**
   * Shared by the handlers here, which find, save, change and remove through it.
   */
  readonly connections: Connections
  /** Connectors that the agent wrote and the person kept. */
  readonly drafts: Collection
  /** The rows of other kinds of connections. */
  readonly others: () => readonly object[]
  /**
   * Given to routesWith, which makes the guarded kind of route from it.
   */
  readonly appSecret: string
  /** Where all services of a trial answer. Empty: nowhere. */
  readonly origin: string
  readonly env: Environment
}

/** The catalogue of services, and the accounts that a person connected. */
export function connectorRoutes(services: Services) {
  const { ready, connections, drafts, others, appSecret, origin, env } = services
  // Drafts stand before the ready services, so a search by id meets a draft first. A draft that
  // cannot be read adds nothing and does not spoil the list.
  const catalogue = () => [...drafts.all().flatMap((draft) => readDraft(draft) ?? []), ...ready]
  // The label is undefined for an engine that is not in the catalogue, and JSON then leaves the
  // key out.
  const labelOf = ({ engine }: { readonly engine: string }) => ({
    label: catalogue().find(({ id }) => id === engine)?.label,
  })
  const guarded = routesWith(appSecret)
  // Makes a plain handler from one that needs a connection. The lookup comes first, and a missing
  // connection is answered with "not found", so the inner function can rely on having one.
  const withConnection =
    (
      act: (
        found: NonNullable<ReturnType<Connections['find']>>,
        call: Parameters<Handler>[0],
      ) => ReturnType<Handler>,
    ): Handler =>
    (call) => {
      const { engine = '', name = '' } = call.params
      const found = connections.find(engine, name)
      return found ? act(found, call) : notFound('This connection')
    }
  // Builds a handler that stores fields on a connection. What is stored and what is answered can
  // differ: an access_mode in the body is stored as _access_mode, but the answer repeats the body
  // as it was sent.
  const change = (fields: (body: JsonRecord) => JsonRecord) =>
    withConnection(async (found, call) => {
      const body = await call.json()
      await connections.change(found, fields(body))
      return json({ status: 'ok', ...body })
    })
  // The whole list is kept as JSON text in a single field, so a change has to write all of the
  // files again.
  const picked = (files: readonly JsonRecord[]) => ({ _picked_files: JSON.stringify(files) })

  return [
    route('GET /connectors/specs', () => json(catalogue())),
    route('GET /connectors/specs/custom-availability', () => json({ can_build: ready.length > 0 })),
    route('GET /connectors/specs/{id}', ({ params }) => {
      const entry = catalogue().find(({ id }) => id === params.id)
      return entry ? json(entry) : notFound('This connector')
    }),
    route('POST /connectors/custom', async (call) => {
      const draft = await call.json()
      const entry = readDraft(draft)
      // Refuses a draft that cannot be read and one that takes the id of a ready service, which it
      // would otherwise hide in the catalogue. Ids of other drafts are not compared.
      if (!entry || ready.some(({ id }) => id === entry.id)) {
        return refuse(422, 'This connector needs an id of its own.')
      }
      // The id comes last so that the one that was read and checked wins over what the body holds.
      await drafts.put({ ...draft, id: entry.id })
      return json(entry)
    }),
    route('GET /connectors/oauth/{engine}/credentials', ({ params: { engine = '' } }) => {
      const client = clientOf(engine, origin, env)
      return client
        ? json(client)
        : refuse(422, `This build has no client for ${engine}.`, 'not_configured')
    }),
    route('POST /connectors/oauth/{engine}/mcp/identity', async (call) => {
      const { access_token: token, workspace_id: id, workspace_name: name } = await call.json()
      const account = await accountOf(origin, token)
      // Only null means that the account could not be read; an empty name passes.
      if (account === null) return refuse(502, 'The name of this account could not be read.')
      // Keeps workspaces of one account apart: account "ann" with workspace "w1" gives "ann:w1",
      // and without a workspace it stays "ann".
      const email = account + (asText(id) && `:${asText(id)}`)
      return json({ account_email: email, account_name: asText(name) || email })
    }),
    route('GET /connectors/connections', () =>
      json([...connections.all().map((one) => ({ ...rowOf(one), ...labelOf(one) })), ...others()]),
    ),
    ...(['save', 'validate-and-save'] as const).map((how) =>
      route(`POST /connectors/connections/${how}`, async (call) => {
        // Both ways of saving share this handler, which is created once for each. They differ only
        // in the check of the key.
        const { connector_id: engine, method, name, values } = await call.json()
        if (!asText(engine) || !isRecord(values)) return refuse(422, 'There is nothing to save.')
        // A missing method or name is saved as empty text, while the engine is known to be there
        // by now.
        const saved = { engine: asText(engine), method: asText(method), name: asText(name), values }
        const { label } = labelOf(saved)
        // Checked before saving, so a refused key is not stored. Plain saving skips this.
        if (how === 'validate-and-save' && isWrongKey(values)) {
          return refuse(422, `${label ?? saved.engine} refused this key.`)
        }
        // The row is made from what save gives back, not from the request.
        return json({ ...rowOf(await connections.save(saved)), label })
      }),
    ),
    route(
      `GET ${ONE}`,
      withConnection((found) => json(detailOf(found))),
    ),
    route(
      `DELETE ${ONE}`,
      withConnection(async ({ engine, name, method, fields }) => {
        // Removed here first and signed out at the service afterwards, so a failure there does not
        // bring the connection back. The fields were taken out of it before, which is why the
        // token can still be read below.
        await connections.remove(engine, name)
        const login = asText(fields['refresh_token'])
        // Only ready services are searched. For any other engine the empty object leaves form
        // undefined, and there is no address to call.
        const { form } = ready.find(({ id }) => id === engine) ?? {}
        const address = asRecord(form?.methods.find(({ id }) => id === method)?.oauth).revoke_url
        // Needs both a token and an address. Without either, deleting ends with the removal here.
        if (login && asText(address)) await endLogin(asText(address), login)
        return json({ status: 'deleted' })
      }),
    ),
    guarded(
      `PATCH ${ONE}/token`,
      change((body) => ({ status: undefined, ...body })),
    ),
    guarded(
      `PUT ${ONE}/app-held`,
      change(({ access_mode: mode, ...token }) => ({
        ...token,
        ...(asText(mode) && { _access_mode: mode }),
      })),
    ),
    guarded(
      `PATCH ${ONE}/access-mode`,
      change(({ access_mode: mode }) => ({ _access_mode: mode })),
    ),
    route(
      `PATCH ${ONE}/picked-files`,
      withConnection(async (found, call) => {
        // Entries that are not records are dropped before the picked files are merged with the
        // stored ones.
        const files = merge(pickedIn(found), asList((await call.json()).files).filter(isRecord))
        await connections.change(found, picked(files))
        return json({ files })
      }),
    ),
    route(
      `DELETE ${ONE}/picked-files/{id}`,
      withConnection(async (found, { params, query }) => {
        // Without a project the file goes altogether. With one, it is only taken out of that
        // project.
        const project = query.get('project')
        const files = pickedIn(found).flatMap((file) => {
          if (file.id !== params.id) return [file]
          // A file in projects "a" and "b" keeps "b" when "a" is named. A file that was only in
          // "a" has none left and is dropped.
          const projects = asList(file.projects).filter((name) => name !== project)
          return project && projects.length > 0 ? [{ ...file, projects }] : []
        })
        await connections.change(found, picked(files))
        return json({ files })
      }),
    ),
    route('POST /connectors/posthog/projects', async (call) =>
      isWrongKey({ api_key: (await call.json()).personal_api_key })
        ? refuse(422, 'PostHog refused this key.')
        : json({ projects: POSTHOG_PROJECTS }),
    ),
    guarded('POST /connectors/notion/search', async (call) => {
      // Titles are lowered as well, so case does not matter. An empty query fits every page, since
      // any text includes the empty one.
      const query = asText((await call.json()).query).toLowerCase()
      const fits = ({ title }: (typeof PAGES)[number]) => title.toLowerCase().includes(query)
      // The text is left out of the results; it comes only with a fetch of the page.
      return json({ results: PAGES.filter(fits).map(({ id, title, url }) => ({ id, title, url })) })
    }),
    guarded('POST /connectors/notion/fetch', async (call) => {
      const wanted = asText((await call.json()).page)
      // Either value from a search result will do, but it has to match exactly.
      const page = PAGES.find(({ id, url }) => id === wanted || url === wanted)
      return page ? json({ text: page.text, truncated: false }) : notFound('This page')
    }),
  ]
}

/** A file that is picked again keeps its projects and gains the new ones. */
function merge(kept: readonly JsonRecord[], added: readonly JsonRecord[]): readonly JsonRecord[] {
  // Gives undefined for a file that was not there yet, whose list of projects then starts out
  // empty.
  const old = (id: unknown) => kept.find((file) => file.id === id)
  const fresh = added.map((file) => ({
    ...file,
    projects: [...new Set([...asList(old(file.id)?.projects), ...asList(file.projects)])],
  }))
  // Files that were not picked again keep their place, and the picked ones follow. A kept file in
  // "a" that is picked for "a" and "b" ends up once, in both, with its other fields from the new
  // pick.
  return [...kept.filter(({ id }) => !added.some((file) => file.id === id)), ...fresh]
}

/**
 * The same list for every key that is not refused.
 */
const POSTHOG_PROJECTS = [
  { id: 4117, name: 'Nordlicht shop' },
  { id: 4118, name: 'Nordlicht blog' },
]

/**
 * Each row is id, title and text. The title is also put above the text as a heading, so fetching
 * "suppliers" begins with "# Suppliers" and a blank line.
 */
const PAGES = [
  ['opening-hours', 'Opening hours', 'Tuesday to Sunday, 7 to 18. Closed on Mondays.'],
  ['suppliers', 'Suppliers', '- Flour: the mill in Halden\n- Butter: Fjellmeieriet'],
  ['saturday', 'Saturday orders', 'Orders until Thursday evening. Pick-up from 7.'],
].map(([id = '', title = '', text = '']) => ({
  id,
  title,
  text: `# ${title}\n\n${text}`,
  url: `https://notion.example/${id}`,
}))
