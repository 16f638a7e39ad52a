import { json } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Turns } from '../agent/turns'
import type { Stores } from '../stores'

/**
 * Marks of what a page shows. One that differs from before says that somebody changed it, on whatever
 * screen: only then the page reads it again.
 */
export function changeRoutes(stores: Stores, turns: Turns) {
  const { conversations, artifacts, settings, projects, pins, schedules } = stores
  // After a restart the counts begin anew.
  const startedAt = Date.now()
  const mark = (...parts: readonly unknown[]) => [startedAt, ...parts].join('.')
  return [
    route('GET /changes', ({ query }) => {
      const shown = conversations.get(query.get('task') ?? '')
      return json({
        tasks: mark(conversations.changes(), ...turns.running().map((turn) => turn.responseId)),
        messages: shown ? mark(shown.id, conversations.messages(shown.id).changes()) : '',
        pins: mark(pins.changes()),
        projects: mark(projects.changes()),
        artifacts: mark(artifacts.changes()),
        entries: mark(artifacts.pageContent.entries()),
        schedules: mark(schedules.changes()),
        settings: mark(settings.changes()),
      })
    }),
  ]
}
