/*
 * Holds the form for a new route and the table row for an existing one, with the selects and text
 * cells that they share. Neither talks to the server: they hand records with the server's field
 * names to callbacks and learn from a boolean whether it worked. The new form keeps a whole draft,
 * while a row keeps only what differs from its loaded route.
 */
import { useState } from 'react'
import type { JsonRecord } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon, IconButton, Input, Select, Textarea } from '../../../../ui'
import { TRIGGER_RULES, type readRoute } from './channel-types'
import './channels.css'

/**
 * The fields that readRoute picks may each be absent; the ID is always there, since saving and
 * removing need it.
 */
export type Route = ReturnType<typeof readRoute> & { readonly id: string }

/** A project to choose. */
export interface Named {
  readonly value: string
  readonly label: string
}

interface NewRouteProps {
  readonly projects: readonly Named[]
  /**
   * Answers whether the route was added, which decides if the form is emptied.
   */
  readonly onAdd: (route: JsonRecord) => Promise<boolean>
  readonly onMissing: () => void
}

/**
 * The draft's own short names are turned into the server's only on adding. The rule has to be one
 * of TRIGGER_RULES, or the select would have no option for it.
 */
const EMPTY_ROUTE = { chat: '', rule: 'always', project: '' }

/** Lets a chat reach the agent. */
export function NewRoute({ projects, onAdd, onMissing }: NewRouteProps) {
  const t = useTexts('settingsTools')
  const [route, setRoute] = useState(EMPTY_ROUTE)
  const add = async () => {
    const chat = route.chat.trim()
    // A chat ID of nothing but spaces counts as missing. The caller is told, nothing is sent and
    // the draft stays.
    if (chat === '') return onMissing()
    // The trimmed ID is sent, so " 42 " goes out as "42". Without a chosen project the spread adds
    // nothing, and the record has no project field at all.
    const isDone = await onAdd({
      external_group_id: chat,
      trigger_rule: route.rule,
      ...(route.project && { vekko_project_id: route.project }),
    })
    // After a failure the draft stays, so it can be sent again without typing.
    if (isDone) setRoute(EMPTY_ROUTE)
  }
  return (
    <form
      className="route-add"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form and loading the page anew.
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
      <TriggerChoice value={route.rule} onChange={(rule) => setRoute({ ...route, rule })} />
      <ProjectChoice
        value={route.project}
        standard={t('channelBindings.projectDefaultOption')}
        projects={projects}
        onChange={(project) => setRoute({ ...route, project })}
      />
      <Button size="sm" type="submit">
        <Icon of="plus" size={14} />
        {t('channelBindings.add')}
      </Button>
    </form>
  )
}

interface ChoiceProps {
  readonly value: string | undefined
  readonly onChange: (value: string) => void
  readonly className?: string
}

/**
 * Used by both the new form and the rows, so the two offer the same rules in the same order.
 */
function TriggerChoice({ value, onChange, className }: ChoiceProps) {
  const t = useTexts('settingsTools')
  return (
    <Select
      size="sm"
      className={className}
      ariaLabel={t('channelBindings.triggerAriaLabel')}
      value={value}
      options={TRIGGER_RULES.map((rule) => ({
        value: rule,
        label: t(`channelBindings.trigger.${rule}`),
      }))}
      onValueChange={onChange}
    />
  )
}

/**
 * The words for having no project differ between the form and the rows, so the caller brings them.
 */
interface ProjectChoiceProps extends ChoiceProps {
  readonly standard: string
  readonly projects: readonly Named[]
}

/**
 * Puts a choice with an empty value before the projects. The callers turn that value into what the
 * server needs: the form leaves the field out, and a row sends null.
 */
function ProjectChoice({ standard, projects, value, onChange, className }: ProjectChoiceProps) {
  const t = useTexts('settingsTools')
  return (
    <Select
      size="sm"
      className={className}
      ariaLabel={t('channelBindings.projectAriaLabel')}
      value={value}
      options={[{ value: '', label: standard }, ...projects]}
      onValueChange={onChange}
    />
  )
}

interface TextCellProps extends Omit<ChoiceProps, 'className'> {
  readonly label: string
  readonly placeholder: string
  readonly isCode?: boolean
}

/**
 * The value, the placeholder and the change handler reach the input through the rest of the props.
 * They are spread last, so they would win over the fixed ones.
 */
const TextCell = ({ label, isCode = false, ...rest }: TextCellProps) => (
  <Input
    size="sm"
    variant={isCode ? 'mono' : undefined}
    className="route-cell"
    aria-label={label}
    {...rest}
  />
)

/** Without a project, the agent's own one serves. */
type RouteEdits = Partial<Omit<Route, 'vekko_project_id'>> & {
  /**
   * Null says that the project was taken away, while a missing field says that it wasn't touched.
   * A plain optional text couldn't tell the two apart.
   */
  readonly vekko_project_id?: string | null
}

interface RouteRowProps {
  readonly route: Route
  readonly projects: readonly Named[]
  /**
   * Gets only the changed fields, not the whole route.
   */
  readonly onSave: (edits: JsonRecord) => Promise<boolean>
  readonly onRemove: () => Promise<boolean>
}

export function RouteRow({ route, projects, onSave, onRemove }: RouteRowProps) {
  const t = useTexts('settingsTools')
  // Starts empty for each mount. A successful save leads to a new load, whose number is in the
  // row's key, so the edits vanish by mounting anew. After a failed save they stay, and so does
  // the button.
  const [edits, setEdits] = useState<RouteEdits>({})
  // Edits lie over the loaded route. With a loaded label "Team" and an edit to "Sales" the cell
  // shows "Sales", and fields without an edit keep their loaded value. A project edited to null
  // also wins, and the select then shows the default option.
  const shown = { ...route, ...edits }
  // Later changes join the earlier ones, and the same field is overwritten. Typing the old value
  // back still counts as an edit, since the save button looks at which fields are there and not at
  // what they hold.
  const edit = (changes: RouteEdits) => setEdits({ ...edits, ...changes })
  // The thread is added only where there is one: group "C1" with thread "42" reads "C1/42", and
  // without a thread just "C1". The chat can't be edited in a row; another one needs a new route.
  const thread = route.external_thread_id ? `/${route.external_thread_id}` : ''
  const chat = `${route.external_group_id ?? ''}${thread}`
  return (
    <tr>
      <td className="num cut" title={chat}>
        {chat}
      </td>
      <td>
        <TextCell
          label={t('channelBindings.columns.label')}
          placeholder="—"
          value={shown.display_name}
          onChange={(text) => edit({ display_name: text })}
        />
      </td>
      <td>
        <TriggerChoice
          className="route-cell"
          value={shown.trigger_rule}
          onChange={(rule) => edit({ trigger_rule: rule })}
        />
        {shown.trigger_rule === 'regex' && (
          <TextCell
            isCode
            label={t('channelBindings.patternPlaceholder')}
            placeholder={t('channelBindings.patternPlaceholder')}
            value={shown.trigger_pattern}
            onChange={(text) => edit({ trigger_pattern: text })}
          />
        )}
      </td>
      <td>
        <ProjectChoice
          className="route-cell"
          value={shown.vekko_project_id ?? ''}
          standard={t('channelBindings.defaultOption')}
          projects={projects}
          onChange={(id) => edit({ vekko_project_id: id || null })}
        />
      </td>
      <td>
        <Textarea
          rows={1}
          className="route-cell"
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
