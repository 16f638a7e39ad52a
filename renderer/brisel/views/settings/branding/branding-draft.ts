/** The organisation's look while it is edited. The whole window wears it until it is saved. */
import { keepTextDraft, keptTextDraft } from '../../../../lib/drafts/text-drafts'
import { endAll } from '../../../../lib/end-all'
import { sharedTranslator } from '../../../../lib/i18n'
import {
  DEFAULT_APPEARANCE,
  parseOrgBranding,
  type OrgAppearance,
} from '../../../../lib/look/org-branding'
import { mergeWritten } from '../../../../lib/merge-changes'
import { messageOf } from '../../../../lib/message-of'
import { createStore, useSelected } from '../../../../lib/store'
import { ApiError } from '../../../api/core'
import { fetchOrgBranding, updateOrgAppearance } from '../../../api/hub'
import {
  asSaved,
  brandingPatch,
  sameBranding,
  withInferredSkin,
} from '../../../lib/settings/branding-wire'
import { applyBranding, orgBranding, previewBranding } from '../../../state/data/branding'

/** Only what was changed, so that the rest follows what others save meanwhile. */
type Edits = Partial<OrgAppearance>

interface BrandingWork {
  readonly edits: Edits
  /** What the guidelines said when the person began to write in them. */
  readonly guidelinesBefore: string
  readonly save: 'idle' | 'saving' | 'saved' | { readonly error: string }
}
const UNTOUCHED: BrandingWork = { edits: {}, guidelinesBefore: '', save: 'idle' }
const work = createStore(UNTOUCHED)

/** All else is chosen anew in a moment. These take an hour to write, and are there again when the editor is. */
const GUIDELINES = 'brand guidelines'

export interface BrandingState extends BrandingWork {
  readonly saved: OrgAppearance
  readonly draft: OrgAppearance
}

const brandingState = {
  get(): BrandingState {
    const saved = withInferredSkin(orgBranding.get()?.appearance ?? DEFAULT_APPEARANCE)
    return { ...work.get(), saved, draft: { ...saved, ...work.get().edits } }
  },
  subscribe(changed: () => void): () => void {
    return endAll([orgBranding.subscribe(changed), work.subscribe(changed)])
  },
}

/** Whoever reads a part of it is drawn anew only for a change of that part. */
export const useBranding = <Part>(select: (state: BrandingState) => Part): Part =>
  useSelected(brandingState, select)
export const useDraftedLook = <Name extends keyof OrgAppearance>(name: Name): OrgAppearance[Name] =>
  useBranding(({ draft }) => draft[name])

export const isBrandingDirty = ({ draft, saved }: BrandingState): boolean =>
  !sameBranding(draft, saved)
export const isTitleMissing = ({ draft }: BrandingState): boolean =>
  draft.sidebarTitleMode === 'custom' && !draft.sidebarTitle?.trim()

export function editBranding(changes: Edits): void {
  const { edits, save, guidelinesBefore } = work.get()
  const from =
    edits.guidelines === undefined ? (brandingState.get().saved.guidelines ?? '') : guidelinesBefore
  if (changes.guidelines) keepTextDraft(GUIDELINES, from, changes.guidelines)
  work.set({
    edits: { ...edits, ...changes },
    guidelinesBefore: from,
    // A save that runs goes on saying so.
    save: save === 'saving' ? save : 'idle',
  })
}

export function cancelBranding(): void {
  keepTextDraft(GUIDELINES, '', null)
  work.set(UNTOUCHED)
}

/** What was changed again since it was sent stays to be saved. */
function withoutSent(sent: Edits): Edits {
  const { edits } = work.get()
  const names = Object.keys(edits) as (keyof OrgAppearance)[]
  const open = names.filter((name) => edits[name] !== sent[name])
  return Object.fromEntries(open.map((name) => [name, edits[name]]))
}

function brandingSaveErrorText(error: unknown): string {
  const t = sharedTranslator('settings')
  const status = error instanceof ApiError ? error.status : 0
  const isTold = error instanceof ApiError && error.isQuoted
  if (isTold && (status === 403 || status === 422)) return messageOf(error)
  return t(status === 403 ? 'branding.saveError.forbidden' : 'branding.saveError.generic')
}

/** Several people may write the guidelines: what one adds stays when another one saves. */
async function withNewestGuidelines({
  draft,
  edits,
  guidelinesBefore,
}: BrandingState): Promise<OrgAppearance> {
  if (!edits.guidelines) return draft
  const { appearance } = parseOrgBranding(await fetchOrgBranding())
  const now = appearance.guidelines ?? ''
  return { ...draft, guidelines: mergeWritten(guidelinesBefore, now, edits.guidelines) }
}

export async function saveBranding(): Promise<void> {
  const state = brandingState.get()
  if (isTitleMissing(state) || state.save === 'saving') return
  const { saved, edits } = state
  work.set({ ...work.get(), save: 'saving' })
  try {
    const draft = await withNewestGuidelines(state)
    const answer = await updateOrgAppearance(brandingPatch(draft, saved))
    applyBranding(answer)
    const guidelinesBefore = edits.guidelines ?? ''
    work.set({ edits: withoutSent(edits), guidelinesBefore, save: 'saved' })
    keepTextDraft(GUIDELINES, guidelinesBefore, work.get().edits.guidelines ?? null)
  } catch (error) {
    work.set({ ...work.get(), save: { error: brandingSaveErrorText(error) } })
  }
}

/** Begins when the editor is drawn. Gives back how to end it: of what is not saved, only the guidelines stay. */
export function openBranding(): () => void {
  const kept = keptTextDraft(GUIDELINES, brandingState.get().saved.guidelines ?? '')
  if (kept !== null) editBranding({ guidelines: kept })
  const preview = () => {
    const state = brandingState.get()
    previewBranding(isBrandingDirty(state) ? asSaved(state.draft) : null)
  }
  const end = brandingState.subscribe(preview)
  return () => {
    end()
    work.set(UNTOUCHED)
    previewBranding(null)
  }
}
