import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import type { JsonRecord } from '../../../../../shared/json'
import { Button, Icon, IconButton, Input, Select } from '../../../../ui'
import {
  createChannelBinding,
  deleteChannelBinding,
  fetchChannelBindings,
  updateChannelBinding,
} from '../../../api/channels'
import { fetchProjects } from '../../../api/projects'
import { projectDisplayName } from '../../../lib/project-names'
import { readRoute, TRIGGER_RULES } from './channel-types'
import '../layout/layout.css'
import './channels.css'

type Route = ReturnType<typeof readRoute> & { readonly id: string }
interface Named {
  readonly value: string
  readonly label: string
}

interface ChannelRoutesProps {
  readonly channelType: string
  /** A change of it reads everything again. */
  readonly refreshToken: number
}

function useRoutes(channelType: string, refreshToken: number) {
  const [loads, setLoads] = useState(0)
  const [error, setError] = useState('')
  const [shown, setShown] = useState<{
    readonly routes: readonly Route[]
    readonly projects: readonly Named[]
    readonly isLoaded: boolean
    readonly load: number
  }>({ routes: [], projects: [], isLoaded: false, load: 0 })
  useEffect(() => {
    let isNewest = true
    void Promise.all([fetchChannelBindings(), fetchProjects()]).then(([bindings, projects]) => {
      if (!isNewest) return
      const routes = bindings
        .filter((binding) => binding['channel_type'] === channelType)
        .map((binding) => ({ ...readRoute(binding), id: binding.id }))
      const named = projects.flatMap((project) =>
        project.id ? [{ value: project.id, label: projectDisplayName(project) }] : [],
      )
      setShown(({ load }) => ({ routes, projects: named, isLoaded: true, load: load + 1 }))
    })
    return () => {
      isNewest = false
    }
  }, [channelType, refreshToken, loads])
  /** Whether it was done. */
  const change = async (work: () => Promise<unknown>, fallback: string): Promise<boolean> => {
    setError('')
    try {
      await work()
      setLoads((before) => before + 1)
      return true
    } catch (failure) {
      setError(messageOf(failure) || fallback)
      return false
    }
  }
  return { ...shown, error, setError, change }
}

/** Which chats of one service reach the agent. */
export function ChannelRoutes({ channelType, refreshToken }: ChannelRoutesProps) {
  const t = useTexts('settingsTools')
  const { routes, projects, isLoaded, load, error, setError, change } = useRoutes(
    channelType,
    refreshToken,
  )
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

interface NewRouteProps {
  readonly projects: readonly Named[]
  readonly onAdd: (route: JsonRecord) => Promise<boolean>
  readonly onMissing: () => void
}

const EMPTY_ROUTE = { chat: '', rule: 'always', project: '' }

function NewRoute({ projects, onAdd, onMissing }: NewRouteProps) {
  const t = useTexts('settingsTools')
  const [route, setRoute] = useState(EMPTY_ROUTE)
  const add = async () => {
    const chat = route.chat.trim()
    if (chat === '') return onMissing()
    const isDone = await onAdd({
      external_group_id: chat,
      trigger_rule: route.rule,
      ...(route.project && { vekko_project_id: route.project }),
    })
    if (isDone) setRoute(EMPTY_ROUTE)
  }
  return (
    <form
      className="route-add"
      onSubmit={(event) => {
        event.preventDefault()
        void add()
      }}
    >
      <Input
        size="sm"
        aria-label={t('channelBindings.chatIdPlaceholder')}
        placeholder={t('channelBindings.chatIdPlaceholder')}
        value={route.chat}
        onChange={(chat) => setRoute({ ...route, chat })}
      />
      <Select
        size="sm"
        ariaLabel={t('channelBindings.triggerAriaLabel')}
        value={route.rule}
        options={TRIGGER_RULES.map((rule) => ({
          value: rule,
          label: t(`channelBindings.trigger.${rule}`),
        }))}
        onValueChange={(rule) => setRoute({ ...route, rule })}
      />
      <Select
        size="sm"
        ariaLabel={t('channelBindings.projectAriaLabel')}
        value={route.project}
        options={[{ value: '', label: t('channelBindings.projectDefaultOption') }, ...projects]}
        onValueChange={(project) => setRoute({ ...route, project })}
      />
      <Button size="sm" type="submit">
        <Icon of="plus" size={14} />
        {t('channelBindings.add')}
      </Button>
    </form>
  )
}

interface RouteRowProps {
  readonly route: Route
  readonly projects: readonly Named[]
  readonly onSave: (edits: JsonRecord) => Promise<boolean>
  readonly onRemove: () => Promise<boolean>
}

function RouteRow({ route, projects, onSave, onRemove }: RouteRowProps) {
  const t = useTexts('settingsTools')
  const [edits, setEdits] = useState<Partial<Route>>({})
  const shown = { ...route, ...edits }
  const edit = (changes: Partial<Route> | { readonly vekko_project_id: null }) =>
    setEdits({ ...edits, ...changes } as Partial<Route>)
  const thread = route.external_thread_id ? `/${route.external_thread_id}` : ''
  const chat = `${route.external_group_id ?? ''}${thread}`
  return (
    <tr>
      <td className="num cut" title={chat}>
        {chat}
      </td>
      <td>
        <Input
          size="sm"
          className="cell"
          aria-label={t('channelBindings.columns.label')}
          placeholder="—"
          value={shown.display_name}
          onChange={(text) => edit({ display_name: text })}
        />
      </td>
      <td>
        <Select
          size="sm"
          className="cell"
          ariaLabel={t('channelBindings.triggerAriaLabel')}
          value={shown.trigger_rule}
          options={TRIGGER_RULES.map((rule) => ({
            value: rule,
            label: t(`channelBindings.trigger.${rule}`),
          }))}
          onValueChange={(rule) => edit({ trigger_rule: rule })}
        />
        {shown.trigger_rule === 'regex' && (
          <Input
            size="sm"
            variant="mono"
            className="cell"
            aria-label={t('channelBindings.patternPlaceholder')}
            placeholder={t('channelBindings.patternPlaceholder')}
            value={shown.trigger_pattern}
            onChange={(text) => edit({ trigger_pattern: text })}
          />
        )}
      </td>
      <td>
        <Select
          size="sm"
          className="cell"
          ariaLabel={t('channelBindings.projectAriaLabel')}
          value={shown.vekko_project_id ?? ''}
          options={[{ value: '', label: t('channelBindings.defaultOption') }, ...projects]}
          onValueChange={(id) => edit({ vekko_project_id: id || null })}
        />
      </td>
      <td>
        <Input
          size="sm"
          className="cell"
          aria-label={t('channelBindings.columns.instructions')}
          placeholder={t('channelBindings.instructionsPlaceholder')}
          value={shown.instructions}
          onChange={(text) => edit({ instructions: text })}
        />
      </td>
      <td>
        {Object.keys(edits).length > 0 && (
          <Button size="xs" onClick={() => void onSave(edits)}>
            {t('channelBindings.save')}
          </Button>
        )}
        <IconButton
          of="trash"
          size="xs"
          label={t('channelBindings.removeRoute')}
          onClick={() => void onRemove()}
        />
      </td>
    </tr>
  )
}
