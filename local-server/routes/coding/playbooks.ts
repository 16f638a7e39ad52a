import { textsOf, trimmed } from '../../../shared/json'
import { empty, json } from '../../../node/http/replies'
import type { Coding } from '../../coding/coding'
import { codingRoute } from './coding-route'

/** The guidance that a team has set up for one project. */
export const playbookRoutes = ({ playbooks, projects }: Coding) => {
  const ONE = '/coding/projects/{id}/playbook'
  return [
    codingRoute(`GET ${ONE}`, ({ params: { id = '' } }) => {
      projects.get(id)
      return json(playbooks.state(id))
    }),
    codingRoute(`POST ${ONE}`, async (call) => {
      const { repository, branch } = await call.json()
      const address = trimmed(repository)
      return json(
        await playbooks.configure(call.params.id ?? '', address, trimmed(branch) || 'main'),
      )
    }),
    codingRoute(`DELETE ${ONE}`, async ({ params }) => {
      await playbooks.remove(params.id ?? '')
      return empty
    }),
    ...(['refresh', 'apply'] as const).map((act) =>
      codingRoute(`POST ${ONE}/${act}`, async ({ params }) =>
        json(await playbooks[act](params.id ?? '')),
      ),
    ),
    codingRoute(`POST ${ONE}/items`, async (call) =>
      json(
        await playbooks.choose(call.params.id ?? '', textsOf((await call.json()).enabled_paths)),
      ),
    ),
  ]
}
