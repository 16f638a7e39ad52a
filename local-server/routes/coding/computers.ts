import { randomBytes } from 'node:crypto'
import { asText } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import { isActive } from '../../workbench/records'
import { Refusal } from '../../workbench/refusal'
import { codingRoute, items } from './coding-route'

const CODE_LASTS_S = 600

const noOther = () => new Refusal(404, 'This computer was not found.', 'not_found')

export const thisComputer = ({ computer, tasks }: Coding) =>
  computer.record(tasks.all().filter((task) => isActive(task.session())).length)

/** The computers that tasks can run on, and who does the work there. */
export const computerRoutes = (coding: Coding) => {
  const { computer, engines } = coding
  return [
    codingRoute('GET /coding/engines', () => engines.all()),
    codingRoute('GET /coding/models', async ({ query }) =>
      items(await engines.modelsOf(query.get('engineId') ?? '')),
    ),
    codingRoute('GET /coding/terminal-shells', () =>
      items([
        { id: 'auto', label: `Automatic (${computer.shells[0] ?? 'sh'})` },
        ...computer.shells.map((id) => ({ id, label: id })),
        { id: 'system', label: 'System default' },
      ]),
    ),
    codingRoute('GET /coding/computers', () => items([thisComputer(coding)])),
    codingRoute('PATCH /coding/computers/{id}', async ({ body, params }) => {
      if (params.id !== 'local') throw noOther()
      await computer.rename(asText(body.name))
      return thisComputer(coding)
    }),
    codingRoute('DELETE /coding/computers/{id}', () => {
      throw noOther()
    }),
    codingRoute('POST /coding/runtime/registration-token', () => ({
      registration_token: randomBytes(9).toString('base64url').toUpperCase(),
      expires_in_seconds: CODE_LASTS_S,
    })),
  ]
}
