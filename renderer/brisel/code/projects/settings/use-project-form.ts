/*
 * Holds the draft of a project's settings in React state and turns it into a save. The draft is
 * filled once from the project, then replaced piece by piece through the returned functions, while
 * useNewConnections adds accounts that turn up on the project in the meantime. Saving checks the
 * draft, makes fields of it and, for an existing project, compares them with the project as first
 * seen and as freshly fetched.
 */
import { useState } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { codingApi } from '../../../api/coding/client'
import type { CodeProject, CodeProjectResource } from '../../../api/coding/records/projects'
import { saveCodeProject } from '../../data/use-code-projects'
import { draftKey, type Phase } from '../resources/commands'
import {
  changedFields,
  connectionKey,
  connectionKeysOf,
  fieldsOf,
  formOf,
  type OfferedConnection,
  type ProjectForm,
} from './project-form'
import { useUsualAgent } from './use-project-models'

/**
 * What somebody changes in the settings of a project, until it is saved or given up.
 * @param project as it is now. Null for a new one
 */
export function useProjectForm(project: CodeProject | null) {
  const usual = useUsualAgent()
  // Without its setter this stays the project of the first render, the base against which changes
  // are measured. Showing another project therefore needs a new mount.
  const [before] = useState(project)
  const [form, setForm] = useState(() => formOf(project, usual))
  const { isBusy, error, setError, run } = useAct()
  const change = (fields: Partial<ProjectForm>) => setForm((now) => ({ ...now, ...fields }))
  useNewConnections(project, (keys) =>
    setForm((now) => ({ ...now, connections: [...new Set([...now.connections, ...keys])] })),
  )
  return {
    form,
    change,
    isSaving: isBusy,
    error,
    setError,
    addResource: (resource: CodeProjectResource) =>
      setForm((now) => {
        // Only the first resource may name the project, and only while the name is blank: adding
        // web to an unnamed project calls it web, and a second resource leaves that alone.
        const isFirst = now.resources.length === 0
        const { connector_name: account } = resource
        // Stays empty for a resource without an account, and the connections are then left as they
        // are.
        const key = account && connectionKey('github', account)
        return {
          ...now,
          name: isFirst && now.name.trim() === '' ? resource.name : now.name,
          resources: [...now.resources, resource],
          connections: key ? [...new Set([...now.connections, key])] : now.connections,
        }
      }),
    changeResource: (resource: CodeProjectResource) =>
      change({
        resources: form.resources.map((one) => (one.id === resource.id ? resource : one)),
      }),
    removeResource: (id: string) =>
      change({ resources: form.resources.filter((one) => one.id !== id) }),
    changeCommand: (resourceId: string, phase: Phase, text: string) => {
      // The text is kept beside the resource's own commands, which do not change while somebody
      // types.
      change({ commandDrafts: { ...form.commandDrafts, [draftKey(resourceId, phase)]: text } })
      setError('')
    },
    /** Answers whether it was saved. */
    save: (offered: readonly OfferedConnection[], agent: Pick<ProjectForm, 'model' | 'effort'>) => {
      const t = sharedTranslator('code')
      return run(async () => {
        if (form.name.trim() === '') throw new Error(t('projectSettings.errors.nameRequired'))
        if (form.resources.length === 0) {
          throw new Error(t('projectSettings.errors.resourceRequired'))
        }
        // The model and effort handed in are spread last, so they win over those in the draft.
        const fields = fieldsOf({ ...form, ...agent }, offered)
        // Fetched right before saving, so that what others changed since the form was opened is
        // not overwritten. A new project has nothing to compare and sends all its fields.
        const changed = before
          ? changedFields(before, await codingApi.project(before.id), fields)
          : fields
        await saveCodeProject(project, changed)
      }, t('projectSettings.errors.save'))
    },
  }
}

/** Accounts that the project gets elsewhere meanwhile are chosen here, too. */
function useNewConnections(
  project: CodeProject | null,
  onNew: (keys: readonly string[]) => void,
): void {
  const keys = project ? connectionKeysOf(project) : []
  const [known, setKnown] = useState(keys)
  // Only additions count. A key that disappears from the project stays chosen in the form.
  const added = keys.filter((key) => !known.includes(key))
  if (added.length === 0) return
  // Set during rendering, which React allows for the component's own state and answers with
  // another render. Without this line the same keys would be new each time, and rendering would
  // not end.
  setKnown(keys)
  onNew(added)
}
