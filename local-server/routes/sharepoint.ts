import { asText, type JsonRecord, textsOf } from '../../shared/json'
import { inside, isFile, writeWhole } from '../../node/files'
import type { Call } from '../../node/http/calls'
import { json, notFound, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { detailOf } from '../connectors/connections'
import { practiceChildren, practiceFiles, practiceLibraries } from '../connectors/sharepoint'
import type { Stores } from '../stores'

const ENGINE = 'sharepoint'
const BASE = '/connectors/sharepoint/connections'
const MOST_FILES = 100
/** People see that their key is checked. */
const CHECK_MS = 600

/** Files of an organisation's sites, which are practice files here. */
export function sharePointRoutes({ connections, projects }: Stores) {
  const save = async (name: string, values: JsonRecord) => {
    await new Promise((resolve) => setTimeout(resolve, CHECK_MS))
    if (/wrong/i.test(asText(values.client_secret))) {
      return refuse(422, 'Microsoft refused this client secret.')
    }
    const sites = asText(values.site_urls)
      .split('\n')
      .map((line) => line.trim())
    const odd = sites.find((site) => site !== '' && !/^https:\/\/[^/]+\/\S*$/.test(site))
    if (odd) return refuse(422, `${odd} is not the address of a site.`)
    const connection = { engine: ENGINE, method: 'app', name, values }
    return json(detailOf(await connections.save(connection)))
  }
  const isKnown = ({ params: { name = '' } }: Call) => connections.find(ENGINE, name) !== undefined

  return [
    route(`POST ${BASE}`, async (call) => {
      const { name: given, ...values } = await call.json()
      const name = asText(given)
      if (!/^[a-z\d]+(?:[-_][a-z\d]+)*$/i.test(name)) {
        return refuse(422, 'A name has letters and digits, joined by single - or _.')
      }
      if (connections.find(ENGINE, name))
        return refuse(409, 'There is already a connection with this name.')
      return save(name, values)
    }),
    route(`PUT ${BASE}/{name}`, async (call) =>
      isKnown(call) ? save(call.params.name ?? '', await call.json()) : notFound('This connection'),
    ),
    route(`GET ${BASE}/{name}/libraries`, (call) =>
      isKnown(call) ? json({ libraries: practiceLibraries() }) : notFound('This connection'),
    ),
    route(`GET ${BASE}/{name}/children`, (call) => {
      if (!isKnown(call)) return notFound('This connection')
      const [library, item, cursor] = ['drive_id', 'item_id', 'cursor'].map((name) =>
        asText(call.query.get(name)),
      )
      const page = practiceChildren(library ?? '', item || 'root', cursor ?? '')
      return page ? json(page) : notFound('This folder')
    }),
    route('POST /projects/{id}/files/import/sharepoint', async (call) => {
      const project = projects.find(call.params.id ?? '')
      if (!project) return notFound('This project')
      const { drive_id: library, item_ids: ids } = await call.json()
      const files = practiceFiles(asText(library), textsOf(ids))
      const [imported, skipped]: [object[], object[]] = [[], []]
      for (const [at, { path, content }] of files.entries()) {
        const file = await inside(project.path, path)
        const reason = !file
          ? 'It can’t be put into this project.'
          : at >= MOST_FILES
            ? `Only ${MOST_FILES} files are copied at once.`
            : (await isFile(file))
              ? 'There is already a file with this name.'
              : ''
        if (file && !reason) {
          await writeWhole(file, content)
          imported.push({ path })
        } else skipped.push({ path, reason })
      }
      return json({ imported, skipped })
    }),
  ]
}
