/*
 * Gathers what can be done with the skill library as functions that a view can call. Most of them
 * open a dialog, wait for the value it closes with, and tell the caller only if that value is
 * truthy, so that cancelling causes no reload. Showing a source differs: its dialog gets onChanged
 * itself and reports while it is open. The lists are not touched here; refreshing them is up to
 * the two callbacks.
 */
import { useTexts } from '../../../lib/i18n'
import { codingApi } from '../../api/coding/client'
import type { SkillLibraryItem, SkillSource } from '../../api/coding/records/skills'
import { confirm, openDialog } from '../../state/dialogs'
import { PersonalSkillEditor } from './editor/PersonalSkillEditor'
import { AddSkillSourceDialog } from './sources/AddSkillSourceDialog'
import { SkillProjectsDialog } from './sources/SkillProjectsDialog'
import { SkillSourceDetailDialog } from './sources/SkillSourceDetailDialog'

interface Heard {
  /** The library is another one now. */
  readonly onChanged: () => void
  /** A skill of the person's own was saved. */
  readonly onSaved: () => void
}

/** What people do with the library: each in a dialog, which tells what went wrong. */
export function useSkillActions({ onChanged, onSaved }: Heard) {
  const t = useTexts('code')
  return {
    async addSource() {
      // The dialog closes with true once something was added; closing without a value gives
      // undefined and counts as no.
      const isAdded = await openDialog<object, boolean>(
        'code-skill-source',
        async () => AddSkillSourceDialog,
        {},
      )
      if (isAdded) onChanged()
    },
    // Returns at once and ignores the closing value, because a check or an update in there can
    // happen more than once before it closes.
    showSource: (source: SkillSource) =>
      void openDialog('code-skill-source-detail', async () => SkillSourceDetailDialog, {
        source,
        onChanged,
      }),
    async removeSource({ id, name }: SkillSource) {
      const isRemoved = await confirm({
        title: t('skills.removeConfirm.title'),
        message: t('skills.removeConfirm.message', { name }),
        confirmLabel: t('skills.source.remove'),
        busyLabel: t('skills.removeConfirm.busy'),
        destructive: true,
        // Handed over as a function, so nothing is removed before the person confirms.
        act: () => codingApi.removeSkillSource(id),
        failedText: t('skills.errors.removeSource'),
      })
      if (isRemoved) onChanged()
    },
    async chooseProjects(item: SkillLibraryItem) {
      // True also comes back if the ticks called for no assignment, so onChanged can follow
      // without a write.
      const isSaved = await openDialog<{ readonly item: SkillLibraryItem }, boolean>(
        'code-skill-projects',
        async () => SkillProjectsDialog,
        { item },
      )
      if (isSaved) onChanged()
    },
    /** @param id null for a new one */
    async edit(id: string | null) {
      const isSaved = await openDialog<{ readonly id: string | null }, boolean>(
        'code-personal-skill',
        async () => PersonalSkillEditor,
        { id },
      )
      // Reports through onSaved and not onChanged, so a caller can treat a saved personal skill
      // differently from a changed library.
      if (isSaved) onSaved()
    },
    async remove({ path, name }: SkillLibraryItem) {
      const isRemoved = await confirm({
        title: t('skills.deleteConfirm.title'),
        message: t('skills.deleteConfirm.message', { name }),
        confirmLabel: t('skills.deleteConfirm.confirm'),
        busyLabel: t('skills.deleteConfirm.busy'),
        destructive: true,
        // A personal skill is addressed by its path, whereas a source is removed by its id.
        act: () => codingApi.removePersonalSkill(path),
        failedText: t('skills.errors.deleteSkill'),
      })
      if (isRemoved) onChanged()
    },
  }
}

/**
 * Derived from the hook, so an action added there shows up in this type by itself.
 */
export type SkillActions = ReturnType<typeof useSkillActions>
