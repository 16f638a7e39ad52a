/*
 * Lists the chats of one service that reach the agent, and lets somebody add, change or remove
 * them. The hook useRoutes loads bindings and projects together and wraps each change, so that a
 * successful one leads to a fresh load. The table is therefore drawn from what the server last
 * answered, never from local guesses. Errors of changes and the note about a missing chat ID share
 * one line above the form.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { onAnswer } from '../../../../lib/on-answer'
import { useAct } from '../../../../lib/use-act'
import type { JsonRecord } from '../../../../../shared/json'
import {
  createChannelBinding,
  deleteChannelBinding,
  fetchChannelBindings,
  updateChannelBinding,
} from '../../../api/channels'
import { fetchProjects } from '../../../api/projects'
import { projectDisplayName } from '../../../lib/project-names'
import { readRoute } from './channel-types'
import { NewRoute, RouteRow, type Named, type Route } from './route-fields'
import '../layout/layout.css'
import './channels.css'

interface ChannelRoutesProps {
  readonly channelType: string
  /** A change of it reads everything again. */
  readonly refreshToken: number
}

/**
 * Holds the loaded routes and the error state for one service. A load runs on mount and again when
 * the type, the token or the own counter changes.
 */
function useRoutes(channelType: string, refreshToken: number) {
  // Counts successful changes. Its number means nothing; raising it makes the effect run again.
  const [loads, setLoads] = useState(0)
  const { error, setError, run } = useAct()
  // Routes and projects are kept in one state with the number of the load, so a row never meets
  // projects from another load. The flag tells an empty list from one that hasn't arrived.
  const [shown, setShown] = useState<{
    readonly routes: readonly Route[]
    readonly projects: readonly Named[]
    readonly isLoaded: boolean
    readonly load: number
  }>({ routes: [], projects: [], isLoaded: false, load: 0 })
  useEffect(() => {
    const asked = Promise.all([fetchChannelBindings(), fetchProjects()])
    // What onAnswer returns is handed to React as the effect's cleanup, so it runs before the next
    // load starts and on unmount.
    return onAnswer(asked, ([bindings, projects]) => {
      // The server answers with the bindings of all services, and the filter keeps those of this
      // one. The reader doesn't take the ID along, so it is added here for saving, removing and
      // the row keys.
      const routes = bindings
        .filter((binding) => binding['channel_type'] === channelType)
        .map((binding) => ({ ...readRoute(binding), id: binding.id }))
      // A project's ID is the value of its option, so a project without one is left out.
      const named = projects.flatMap((project) =>
        project.id ? [{ value: project.id, label: projectDisplayName(project) }] : [],
      )
      // The number is raised from the state before, because the effect doesn't see the current
      // one. A row's key goes from "r1 1" to "r1 2", which mounts it anew and drops its edits.
      setShown(({ load }) => ({ routes, projects: named, isLoaded: true, load: load + 1 }))
    })
  }, [channelType, refreshToken, loads])
  /** Whether it was done. */
  const change = (work: () => Promise<unknown>, fallback: string): Promise<boolean> =>
    run(async () => {
      // The counter rises only after the work succeeded. If it throws, nothing is loaded again and
      // the rows keep what was typed.
      await work()
      setLoads((before) => before + 1)
    }, fallback)
  return { ...shown, error, setError, change }
}

/** Which chats of one service reach the agent. */
export function ChannelRoutes({ channelType, refreshToken }: ChannelRoutesProps) {
  const t = useTexts('settingsTools')
  const { routes, projects, isLoaded, load, error, setError, change } = useRoutes(
    channelType,
    refreshToken,
  )
  // The type is written after the spread, so a new route always belongs to the service on show.
  const add = (route: JsonRecord) =>
    change(
      () => createChannelBinding({ ...route, channel_type: channelType }),
      t('channelBindings.addFailed'),
    )
  return (
    <section className="routes" aria-label={t('channelBindings.title')}>
      <h3>{t('channelBindings.title')}</h3>
      <p className="setting-sub">{t('channelBindings.intro')}</p>
      {error && (
        <p className="setting-note" data-tone="danger" role="alert">
          {error}
        </p>
      )}
      <NewRoute
        projects={projects}
        onAdd={add}
        onMissing={() => setError(t('channelBindings.enterChatId'))}
      />
      {!isLoaded && <output className="setting-note">{t('channelBindings.loading')}</output>}
      {isLoaded && routes.length === 0 && (
        <p className="setting-note">{t('channelBindings.empty')}</p>
      )}
      {routes.length > 0 && (
        <div className="route-rows">
          <table>
            <thead>
              <tr>
                {(['chat', 'label', 'trigger', 'project', 'instructions'] as const).map(
                  (column) => (
                    <th key={column}>{t(`channelBindings.columns.${column}`)}</th>
                  ),
                )}
                <th>
                  <span className="unseen">{t('channelBindings.save')}</span>
                </th>
              </tr>
            </thead>
            <tbody>
              {routes.map((route) => (
                <RouteRow
                  // Every load begins the rows anew, with nothing edited.
                  key={`${route.id} ${load}`}
                  route={route}
                  projects={projects}
                  onSave={(edits) =>
                    change(
                      () => updateChannelBinding(route.id, edits),
                      t('channelBindings.saveFailed'),
                    )
                  }
                  onRemove={() =>
                    change(() => deleteChannelBinding(route.id), t('channelBindings.deleteFailed'))
                  }
                />
              ))}
            </tbody>
          </table>
        </div>
      )}
    </section>
  )
}
