import { json, notFound } from '../../../http/replies'
import type { Coding } from '../../coding/coding'
import { libraryDocument, libraryItem } from '../../coding/skills'
import { allSkills, findSkill } from '../../store/skills'
import { codingRoute, taskRoute } from './coding-route'

/** What the agent can be told to follow, and what else a task has at hand. */
export const codeSkillRoutes = (coding: Coding) => {
  const { skills } = coding.stores
  return [
    codingRoute('GET /coding/skills/library', () =>
      json({ sources: [], items: allSkills(skills).map(libraryItem) }),
    ),
    codingRoute('GET /coding/skills/library/content', ({ query }) => {
      const skill = findSkill(skills, query.get('itemId') ?? '')
      return skill ? json(libraryDocument(skill)) : notFound('This skill')
    }),
    taskRoute(coding, 'GET /extensions', () =>
      json({
        skills: allSkills(skills)
          .map(libraryItem)
          .map(({ id, name, description, source_name: detail, enabled }) => ({
            id,
            label: name,
            description,
            detail,
            status: enabled ? 'enabled' : 'disabled',
          })),
        // What the chat is connected to is not handed to coding tasks.
        mcp_servers: [],
        plugins: [],
        apps: [],
        hooks: [],
        errors: [],
        config_path: null,
      }),
    ),
  ]
}
