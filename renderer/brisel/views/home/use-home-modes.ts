/** Which kind of task the home screen's composer writes, and what it was filled with. */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { getComposerDraft, setComposerDraft } from '../../../lib/drafts/composer-drafts'
import { type ComposerMeta, KEEP_TEXT } from '../../components/composer/Composer'
import {
  noteEntryAttribution,
  trackComposerReady,
  trackExamplePicked,
} from '../../lib/analytics/tasks'
import { takeConsoleHandoff } from '../../lib/task-modes/console-handoff'
import { composeOwnWorkMessage, ownMaterialOf, ownWorkJobOf } from '../../lib/task-modes/own-work'
import {
  applyTaskModeInstruction,
  exampleSlug,
  isStockPrompt,
  sampleWithPrompt,
} from '../../lib/task-modes/samples'
import {
  EXAMPLES_MODE,
  OWN_WORK_MODE,
  type TaskMode,
  type TaskSample,
} from '../../lib/task-modes/task-modes'
import type { HomeScreenProps, HomeSendOptions } from './home-props'

const DRAFT = 'new'

interface Chosen {
  readonly mode: TaskMode | null
  /** The sample whose prompt was put into the composer. */
  readonly placed: TaskSample | null
  readonly hint: { readonly kind: 'handoff' } | { readonly kind: 'gallery'; title: string } | null
  readonly startVia?: HomeSendOptions['startVia']
  readonly fromConsole?: boolean
}

const NOTHING: Chosen = { mode: null, placed: null, hint: null }

const draftText = (): string => getComposerDraft(DRAFT).trim()
const isJobAlone = (text: string): boolean => ownWorkJobOf(text)?.prompt === text.trim()

export function useHomeModes(props: HomeScreenProps, isReady: boolean) {
  const { onPrefill } = props
  const [chosen, choose] = useState(NOTHING)
  const sendingAtOnce = useRef<string>(null)
  const isOwnWork = chosen.mode === OWN_WORK_MODE

  /** Nothing that the person wrote is ever taken away, only what the app put there. */
  const leaveMode = () => {
    if (isOwnWork && isJobAlone(draftText())) onPrefill?.('')
    choose(NOTHING)
  }
  const dropStockPrompt = () => {
    if (isStockPrompt(draftText())) onPrefill?.('')
  }
  const enterOwnWork = (more: Partial<Chosen>) => {
    dropStockPrompt()
    choose({ ...NOTHING, mode: OWN_WORK_MODE, ...more })
  }
  const place = (mode: TaskMode, placed: TaskSample, hint: Chosen['hint'], send = false) => {
    choose({ mode, placed, hint, ...(hint?.kind === 'gallery' && { startVia: 'gallery' }) })
    onPrefill?.(placed.prompt, undefined, send)
  }

  useFirstReady(isReady, () => {
    const draft = draftText()
    const canPlace = onPrefill && (draft === '' || isStockPrompt(draft))
    const entry = takeConsoleHandoff()
    const isWanted = !props.ownWorkRequest
    const placed = isWanted && canPlace ? entry?.sample : null
    const startsOwnWork = isWanted && entry?.start === 'own-work' && onPrefill !== undefined
    if (entry?.mode && placed) place(entry.mode, placed, { kind: 'handoff' })
    else if (startsOwnWork) enterOwnWork({ fromConsole: true })
    else if (isWanted && isStockPrompt(draft)) onPrefill?.('')

    const exampleId = placed ? exampleSlug(placed.label) : null
    const { entrySource, placement } = entry ?? {}
    if (entry) noteEntryAttribution(entrySource, exampleId, placement)
    if (entry?.recorded) return
    const prefilled = Boolean(placed) || startsOwnWork
    trackComposerReady({ entrySource, exampleId, prefilled, placement })
  })
  useRequest(isReady && props.ownWorkRequest, () => {
    enterOwnWork({ startVia: 'checklist' })
    props.onOwnWorkRequestConsumed?.()
  })
  useRequest(isReady && props.examplesRequest, () => {
    choose({ ...NOTHING, mode: EXAMPLES_MODE })
    props.onExamplesRequestConsumed?.()
  })
  useGalleryPick(props, isReady, ({ entry, send }) => {
    const atOnce = send && props.configReady === true && !props.attachments?.length
    sendingAtOnce.current = atOnce ? entry.sample.prompt : null
    const hint = { kind: 'gallery', title: atOnce ? '' : entry.title } as const
    trackExamplePicked(entry.id, 'gallery')
    place(entry.mode, entry.sample, hint, atOnce)
  })
  useLeaving(isOwnWork, isReady, props.onPrefillConsumed)

  const pickSample = (prompt: string) => {
    const placed = sampleWithPrompt(prompt)?.sample ?? null
    if (placed) trackExamplePicked(exampleSlug(placed.label), chosen.mode?.id ?? EXAMPLES_MODE.id)
    choose({ mode: chosen.mode, placed, hint: null })
    onPrefill?.(prompt)
  }
  const pickJob = (prompt: string) => {
    const draft = draftText()
    const material = isStockPrompt(draft) ? '' : ownMaterialOf(draft)
    onPrefill?.(`${prompt} ${material}`)
  }

  const sendFromHome = async (text: string, meta?: ComposerMeta | null) => {
    const leavesPage = text === sendingAtOnce.current
    sendingAtOnce.current = null
    const message = isOwnWork
      ? { text: composeOwnWorkMessage(text), modeLine: null }
      : applyTaskModeInstruction(chosen.mode, text, chosen.placed)
    const isStarted = await props.onSend(message.text, {
      ...meta,
      ...(chosen.mode &&
        message.modeLine && {
          taskMode: {
            task_mode: chosen.mode.id,
            mode_line: message.modeLine,
            example_placed: chosen.placed !== null,
          },
        }),
      ...(chosen.startVia && { startVia: chosen.startVia }),
      ...(chosen.fromConsole && { entryExampleId: OWN_WORK_MODE.id }),
      ...(leavesPage && { leaveBrowserPage: true }),
    })
    // Elsewhere the text stands in a task of its own by now, with what is missing below it.
    if (!isStarted && isOwnWork) return KEEP_TEXT
    choose(NOTHING)
    return isStarted
  }
  const pickMode = (mode: TaskMode) => choose({ ...NOTHING, mode })
  return { ...chosen, isOwnWork, pickMode, leaveMode, pickSample, pickJob, sendFromHome }
}

/** Once, when the composer can first be written in. */
function useFirstReady(isReady: boolean, decide: () => void): void {
  const isDecided = useRef(false)
  const run = useEffectEvent(decide)
  useEffect(() => {
    if (!isReady || isDecided.current) return
    isDecided.current = true
    run()
  }, [isReady])
}

/** A request is the time at which it was made. */
function useRequest(request: number | false | undefined, act: () => void): void {
  const run = useEffectEvent(act)
  useEffect(() => {
    if (request) run()
  }, [request])
}

type Pick = NonNullable<HomeScreenProps['galleryPick']>

function useGalleryPick(props: HomeScreenProps, isReady: boolean, take: (pick: Pick) => void) {
  const { galleryPick, active = true, configReady, onPrefill } = props
  const mustWait = !active || configReady === false
  const run = useEffectEvent((pick: Pick) => {
    if (mustWait || !isReady || !onPrefill) {
      if (pick.send && mustWait) props.onGalleryPickHeld?.()
      return
    }
    take(pick)
    props.onGalleryPickConsumed?.()
  })
  useEffect(() => {
    if (galleryPick) run(galleryPick)
  }, [galleryPick, isReady, mustWait])

  const hold = useEffectEvent(() => {
    if (galleryPick?.send) props.onGalleryPickHeld?.()
  })
  useEffect(() => () => hold(), [])
}

/** What the app put into the draft goes with the screen. */
function useLeaving(isOwnWork: boolean, wasReady: boolean, onConsumed?: () => void): void {
  const leave = useEffectEvent(() => {
    if (isOwnWork && isJobAlone(draftText())) setComposerDraft(DRAFT, '')
    if (wasReady) onConsumed?.()
  })
  useEffect(() => () => leave(), [])
}
