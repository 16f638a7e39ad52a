import { useEffect, useState } from 'react'
import { asList, isRecord, parseJson } from '../../../shared/json'
import { mergeFields } from '../merge-changes'
import { getComposerDraft, setComposerDraft } from './composer-drafts'

interface KeptForm<Form> {
  /** What the form began with. */
  readonly from: Form
  readonly form: Form
  readonly isChanged: boolean
  readonly change: (part: Partial<Form>) => void
  /** It was saved, or given up. */
  readonly forget: () => void
}

const keyOf = (name: string): string => `form:${name}`

export const forgetKeptForm = (name: string): void => setComposerDraft(keyOf(name), '')

const isSame = (one: object, other: object): boolean =>
  JSON.stringify(one) === JSON.stringify(other)

/**
 * What is typed into a form, kept through whatever ends the page: it is there when the form is opened again,
 * together with what others changed meanwhile. Never for secrets: all of it is written down.
 * @param texts the fields that people write in
 */
export function useKeptForm<Form extends object>(
  name: string,
  first: () => Form,
  texts: readonly (keyof Form)[],
): KeptForm<Form> {
  const key = keyOf(name)
  const [from] = useState(first)
  const [form, setForm] = useState(() => {
    const kept = parseJson(getComposerDraft(key))
    const [began, written] = asList(kept)
    if (!isRecord(began) || !isRecord(written)) return from
    return mergeFields([began as Form, from, written as Form], texts)
  })
  const isChanged = !isSame(form, from)
  useEffect(() => {
    setComposerDraft(key, isChanged ? JSON.stringify([from, form]) : '')
  }, [key, from, form, isChanged])
  return {
    from,
    form,
    isChanged,
    change: (part) => setForm((before) => ({ ...before, ...part })),
    forget: () => forgetKeptForm(name),
  }
}
