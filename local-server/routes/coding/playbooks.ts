import { textsOf, trimmed } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import { codingRoute } from './coding-route'

/** The guidance that a team has set up for one project. */
export const playbookRoutes = ({ playbooks, projects }: Coding) => {
  const ONE = '/coding/projects/{id}/playbook'
  return [
    codingRoute(`GET ${ONE}`, ({ params: { id } }) => {
      projects.get(id)
      return playbooks.state(id)
    }),
    codingRoute(`POST ${ONE}`, ({ body, params }) =>
      playbooks.configure(params.id, trimmed(body.repository), trimmed(body.branch) || 'main'),
    ),
    codingRoute(`DELETE ${ONE}`, async ({ params }) => {
      await playbooks.remove(params.id)
    }),
    ...(['refresh', 'apply'] as const).map((act) =>
      codingRoute(`POST ${ONE}/${act}`, ({ params }) => playbooks[act](params.id)),
    ),
    codingRoute(`POST ${ONE}/items`, ({ body, params }) =>
      playbooks.choose(params.id, textsOf(body.enabled_paths)),
    ),
  ]
}
