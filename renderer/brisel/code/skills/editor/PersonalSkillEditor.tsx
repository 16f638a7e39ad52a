/*
 * Edits a personal skill in a dialog, or creates one by writing it or importing a file. The form
 * keeps just the fields that were typed and lays them over the saved skill, so what is shown is
 * merged anew on each render. Saving reads the skill once more and merges again before it sends,
 * which keeps changes made elsewhere in the meantime. Cancelling drops the draft, a failed save
 * keeps it, and a successful one closes the dialog with true.
 */
import { useState } from 'react'
import { useKeptForm } from '../../../../lib/drafts/use-kept-form'
import { useTexts } from '../../../../lib/i18n'
import { mergeFields } from '../../../../lib/merge-changes'
import { messageOf } from '../../../../lib/message-of'
import { useAct } from '../../../../lib/use-act'
import { Button, Callout, ModalSection, Spinner, Tabs, TabsList, TabsTab } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import { FormDialog } from '../../../components/common/FormDialog'
import type { DialogProps } from '../../../state/dialogs'
import { useLoad } from '../../../components/common/use-load'
import { isTooLong, type SkillFile } from './skill-file'
import { SkillFields, type SkillForm } from './SkillFields'
import { SkillImport } from './SkillImport'
import '../code-skills.css'

interface PersonalSkillEditorProps extends DialogProps<boolean> {
  /** Null for a new one. */
  readonly id: string | null
}

/**
 * What a new skill starts from, and what its fields are compared with to see whether anything was
 * changed.
 */
const EMPTY: SkillForm = { name: '', description: '', instructions: '', enabled: true }

/** What two hands wrote here is joined. */
const WRITTEN_FIELDS = ['description', 'instructions'] as const

/**
 * Holds touched fields only. A field missing from fields follows the saved skill, even when that
 * is loaded after the typing began.
 */
interface Typed {
  readonly fields: Partial<SkillForm>
  /** What they said before. */
  readonly from: Partial<SkillForm>
}

const NOTHING: Typed = { fields: {}, from: {} }

/** Writes a skill of the person's own, or takes one from a file. It is closed with whether that was saved. */
export function PersonalSkillEditor({ open, onClose, id }: PersonalSkillEditorProps) {
  const t = useTexts('code')
  const load = useLoad(id, '', () => codingApi.personalSkill(id ?? ''))
  const saved = load.value
  // The key carries the id, so each skill has a draft of its own and a new one uses the key
  // without an id.
  const { form: typed, change, forget } = useKeptForm(`code skill ${id ?? ''}`, () => NOTHING, [])
  const [file, setFile] = useState<SkillFile | null>(null)
  const [tab, setTab] = useState<'write' | 'import'>('write')
  const { isBusy, error, setError, run } = useAct()
  const before = saved ?? EMPTY
  // The three versions are what the typing started from, what is saved now, and what is saved with
  // the typed fields on top. With nothing typed all three are equal, and the form shows the saved
  // skill.
  const form = mergeFields<SkillForm>(
    [{ ...before, ...typed.from }, before, { ...before, ...typed.fields }],
    WRITTEN_FIELDS,
  )
  const isImport = tab === 'import'
  const isLoaded = id === null || saved !== undefined
  // An import needs a file that isn't blank. Writing needs all three texts, and for an existing
  // skill it also waits for loading, as a save before that would start from EMPTY.
  const canSave = isImport
    ? Boolean(file?.content.trim())
    : isLoaded && [form.name, form.description, form.instructions].every((text) => text.trim())

  // Compares values instead of counting touched fields: changing "Review" to "Reviews" and back
  // leaves nothing to warn about. A chosen file counts as a change in either tab.
  const isChanged =
    file !== null ||
    Object.entries(typed.fields).some(([name, value]) => before[name as keyof SkillForm] !== value)
  const close = () => {
    forget()
    onClose()
  }
  const send = async (): Promise<unknown> => {
    if (isImport && file) return codingApi.importPersonalSkill(file.content)
    // Another window may have changed it since.
    const now = id === null ? before : await codingApi.personalSkill(id)
    // Merges a second time, now against the copy just read: before is the common ground, now is
    // the other side, form is this one.
    const newest = mergeFields<SkillForm>([before, now, form], WRITTEN_FIELDS)
    const { name, description, instructions, enabled } = newest
    // Checked after the merge, because joining two versions can make the text longer than either.
    // The field's own limit counts characters, while this one counts bytes.
    if (isTooLong(instructions)) throw new Error(t('personalSkill.errors.instructionsTooLong'))
    // Name and description lose outer blanks; instructions go out as typed, since blanks can
    // matter in them.
    const skill = { name: name.trim(), description: description.trim(), instructions, enabled }
    return id === null
      ? codingApi.createPersonalSkill(skill)
      : codingApi.updatePersonalSkill(id, skill)
  }
  // A failed run returns early, which leaves the dialog open with everything in place.
  const save = async () => {
    if (!(await run(send, t('personalSkill.saveFailed')))) return
    // After an import the draft of the other tab stays, as it was not what got saved.
    if (!isImport) forget()
    onClose(true)
  }
  return (
    <FormDialog
      open={open}
      width="min(640px, 92vw)"
      maxHeight="min(720px, 88vh)"
      title={t(id === null ? 'personalSkill.addTitle' : 'personalSkill.editTitle')}
      subtitle={t('personalSkill.subtitle')}
      tabs={
        id === null && (
          <ModalSection flush>
            <Tabs
              value={tab}
              onValueChange={(next) => {
                // The tabs hand back a loosely typed value, so anything but 'import' becomes
                // 'write'. The error belongs to the tab being left and goes with it.
                setTab(next === 'import' ? 'import' : 'write')
                setError('')
              }}
            >
              <TabsList aria-label={t('personalSkill.tabs.ariaLabel')}>
                {(['write', 'import'] as const).map((one) => (
                  <TabsTab key={one} value={one} disabled={isBusy}>
                    {t(`personalSkill.tabs.${one}`)}
                  </TabsTab>
                ))}
              </TabsList>
            </Tabs>
          </ModalSection>
        )
      }
      isBusy={isBusy}
      error={error}
      unsaved={
        isChanged && {
          title: t('personalSkill.discard.title'),
          message: t('personalSkill.discard.message'),
          confirmLabel: t('personalSkill.discard.confirm'),
          cancelLabel: t('personalSkill.discard.cancel'),
        }
      }
      cancelLabel={t('personalSkill.cancel')}
      onClose={close}
      submitLabel={
        isBusy
          ? t('personalSkill.saving')
          : t(id === null ? 'personalSkill.add' : 'personalSkill.saveChanges')
      }
      canSubmit={canSave}
      onSubmit={save}
    >
      {isImport && <SkillImport file={file} onFile={setFile} run={run} />}
      {!isImport && isLoaded && (
        <SkillFields
          form={form}
          onChange={(fields) =>
            change({
              fields: { ...typed.fields, ...fields },
              from: { ...typed.from, ...before },
            })
          }
          isRestricted={(saved?.projects.length ?? 0) > 0}
        />
      )}
      {load.isLoading && (
        <output className="skill-loading">
          <Spinner />
          {t('personalSkill.loading')}
        </output>
      )}
      {load.error !== undefined && !load.isLoading && (
        <Callout
          variant="danger"
          actions={
            <Button size="sm" onClick={load.reload}>
              {t('personalSkill.tryAgain')}
            </Button>
          }
        >
          {messageOf(load.error, t('skillDetail.loadFailed'))}
        </Callout>
      )}
    </FormDialog>
  )
}
