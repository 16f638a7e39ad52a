/*
 * Collects what a new comparison needs and creates it on the server. NewComparison holds the text,
 * both sides, the files and the project, and passes them to useStart, which does the creating and
 * reports busy and error. Neither text nor files go out with that request: they are put in the
 * first-sends store under the new id, and onStarted then hands the id to the parent. The remaining
 * components are controlled inputs that report changes upwards and keep no form data of their own.
 */
import { useId, useRef, useState } from 'react'
import { textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Button, Callout, cx, Icon, IconButton, isComposing } from '../../../ui'
import { createComparison } from '../../api/comparisons'
import { useComposerDraft } from '../../components/chat/composer-draft'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { TaskModePills } from '../../components/composer/TaskModePills'
import { FileDropOverlay, useScreenDrop } from '../../components/common/use-file-drop'
import { buildModelPickerOptions } from '../../components/model-picker/model-picker-options'
import { ModelMakerLogo } from '../../components/model-picker/ModelMakerLogo'
import { ModelPicker } from '../../components/model-picker/ModelPicker'
import { ProjectPicker } from '../../components/project/ProjectPicker'
import { useFileChooser } from '../../components/common/use-file-chooser'
import { trackComparisonStarted } from '../../lib/analytics/comparisons'
import {
  comparisonModelName,
  comparisonTitle,
  SIDE_LABELS,
  type BySide,
  type SideLabel,
} from '../../lib/comparisons/comparison'
import { modelMakerOf } from '../../lib/models/model-names'
import type { ProjectRecord } from '../../lib/projects'
import { refreshModels, settings } from '../../state/data/settings'
import { compareExamples } from './examples'
import { keepFirstSend } from './first-sends'
import { isSpent, LimitNotice, useModelUsageNotices } from './LimitNotice'
import { useComparedModels } from './use-compared-models'
import '../../components/composer/composer.css'
import './compare.css'

/**
 * One side's choice. An empty model means that none is chosen, and an empty reasoningEffort that
 * no level has been picked for it.
 */
interface Contender {
  readonly model: string
  readonly reasoningEffort: string
}
const NOBODY: Contender = { model: '', reasoningEffort: '' }

interface NewComparisonProps {
  /** Null where there is nothing to go back to. */
  readonly onCancel: (() => void) | null
  readonly onStarted: (id: string) => void
}

/** Chooses two models, and writes what both shall do. */
export function NewComparison({ onCancel, onStarted }: NewComparisonProps) {
  const t = useTexts('artifacts')
  // The draft has a key of its own, so the text can outlast this component until it is cleared
  // elsewhere. Starting does not clear it here.
  const [text, setText] = useComposerDraft('compare')
  const [sides, setSides] = useState<BySide<Contender>>({ a: NOBODY, b: NOBODY })
  const [files, setFiles] = useState<readonly File[]>([])
  const frame = useRef<HTMLDivElement>(null)
  // Dropped files replace the earlier selection instead of adding to it. The file button works the
  // same way, since it is given the same setter.
  const isDragging = useScreenDrop(frame, { onFiles: setFiles })
  const [project, setProject] = useState<ProjectRecord | null>(null)
  const notices = useModelUsageNotices([sides.a.model, sides.b.model])
  const starting = useStart({ text, sides, files, project }, onStarted)
  // Both sides need a model, the text must hold more than blanks, no start may be running, and
  // neither model may be out of allowance. Both start buttons and the keyboard path depend on this
  // one value.
  const canStart =
    text.trim() !== '' &&
    sides.a.model !== '' &&
    sides.b.model !== '' &&
    !starting.isBusy &&
    !notices.some(isSpent)
  // Checked again here because the key press in TaskText calls this directly, whatever state the
  // buttons are in.
  const start = () => {
    if (canStart) void starting.start()
  }
  return (
    <div className="versus-page">
      <CollectionHeader
        crumbs={onCancel ? [{ label: t('compare.historyTitle'), onClick: onCancel }] : []}
        current={onCancel ? t('compare.newComparison') : undefined}
      />
      <div className="versus-form">
        <Badges sides={sides} />
        <h1>{t('compare.newTitle')}</h1>
        <p className="versus-intro">{t('compare.newSubtitle')}</p>
        <div className={cx('composer-frame', isDragging && 'is-dragging')} ref={frame}>
          <TaskText value={text} onChange={setText} onSubmit={start} />
          <div className="composer-tools">
            <FilesButton files={files} onChange={setFiles} />
            <ProjectPicker
              project={project}
              noneLabel={t('compare.noProject')}
              onChange={setProject}
            />
            <span className="grow" />
            <IconButton
              of="arrowUp"
              size="sm"
              className="send"
              variant="default"
              label={t('compare.start')}
              disabled={!canStart}
              onClick={start}
            />
          </div>
          <FileDropOverlay active={isDragging} label={t('compare.addFiles')} />
        </div>
        <Contenders sides={sides} onChange={setSides} />
        <LimitNotice notices={notices} trigger="compare_start" />
        {starting.error && <Callout variant="danger">{starting.error}</Callout>}
        <div className="versus-go">
          <Button variant="primary" size="lg" disabled={!canStart} onClick={start}>
            {starting.isBusy ? t('comments.card.starting') : t('compare.start')}
            <Icon of="chevRight" size={14} />
          </Button>
          <p>{t('compare.isolationNote')}</p>
        </div>
        {text.trim() === '' && (
          <TaskModePills
            modes={compareExamples()}
            label={t('compare.examplesLabel')}
            onPick={({ prompt }) => setText(prompt)}
          />
        )}
      </div>
    </div>
  )
}

interface Form {
  readonly text: string
  readonly sides: BySide<Contender>
  readonly files: readonly File[]
  readonly project: ProjectRecord | null
}

/**
 * Holds the request's state apart from the form's. The start function uses the values of the
 * render it was made in, so edits during the request do not change what is kept for sending.
 */
function useStart(
  { text, sides, files, project }: Form,
  onStarted: NewComparisonProps['onStarted'],
) {
  const t = useTexts('artifacts')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  // The order matters: the comparison must exist to have an id, and its first message must be in
  // the store before onStarted lets the parent move on. On success isBusy stays true, which keeps
  // a second press from creating another comparison while this form is still on screen.
  const start = async () => {
    setIsBusy(true)
    setError('')
    try {
      // The sides go out as an array in the order of SIDE_LABELS. On the web the effort is sent as
      // null, matching the picker, which offers no effort levels there.
      const made = await createComparison({
        title: comparisonTitle(text),
        sides: SIDE_LABELS.map((side) => ({
          model: sides[side].model,
          reasoningEffort: host.isWeb ? null : sides[side].reasoningEffort,
        })),
        sourceProjectId: project?.id,
      })
      // Recognised by exact equality, so an example that was edited, even by one space, is tracked
      // without an exampleId.
      const example = compareExamples().find(({ prompt }) => prompt === text)
      trackComparisonStarted(made, { fileCount: files.length, exampleId: example?.id })
      // The text stays in its field until both models have it.
      const comparisonId = textOf(made['id'])
      // The File objects themselves are kept in memory, as they have not been uploaded by this
      // point. The text is trimmed here, while the draft keeps its blanks.
      keepFirstSend({ comparisonId, text: text.trim(), files })
      onStarted(comparisonId)
    } catch (failure) {
      // After a failure the form is usable again with all its values in place, so the user can
      // simply press start once more.
      setError(messageOf(failure, t('compare.startFailed')))
      setIsBusy(false)
    }
  }
  return { start, isBusy, error }
}

function Badges({ sides }: { readonly sides: BySide<Contender> }) {
  const t = useTexts('artifacts')
  const models = useComparedModels()
  // A plain function that returns markup, not a component: one defined inside the render would
  // have a new identity each time and be remounted.
  const badge = ({ model }: Contender) => (
    <span>
      {model ? (
        <ModelMakerLogo
          maker={modelMakerOf(model, comparisonModelName(models, model)).key}
          size={18}
        />
      ) : (
        '?'
      )}
    </span>
  )
  return (
    <div className="versus" aria-hidden="true">
      {badge(sides.a)}
      {t('compare.vs')}
      {badge(sides.b)}
    </div>
  )
}

interface TaskTextProps {
  readonly value: string
  readonly onChange: (text: string) => void
  readonly onSubmit: () => void
}

function TaskText({ value, onChange, onSubmit }: TaskTextProps) {
  const t = useTexts('artifacts')
  return (
    <textarea
      className="versus-text"
      // The form is there to be written in.
      // oxlint-disable-next-line jsx-a11y/no-autofocus
      autoFocus
      rows={3}
      aria-label={t('compare.taskAria')}
      placeholder={t('compare.taskPlaceholder')}
      value={value}
      onChange={({ target }) => onChange(target.value)}
      onKeyDown={(event) => {
        // Plain Enter makes a new line, since tasks may be long, and Ctrl or Cmd with Enter
        // submits. Key presses that belong to an input method's composition are ignored, or
        // confirming a character could start the comparison.
        const isSubmit = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
        if (!isSubmit || isComposing(event)) return
        event.preventDefault()
        onSubmit()
      }}
    />
  )
}

interface FilesButtonProps {
  readonly files: readonly File[]
  readonly onChange: (files: readonly File[]) => void
}

function FilesButton({ files, onChange }: FilesButtonProps) {
  const t = useTexts('artifacts')
  const { chooser, chooseFiles } = useFileChooser(onChange)
  const [first] = files
  // Undefined without files, which brings up the label for adding some. One file shows its name,
  // and three show a text with the count 3.
  const several = files.length > 1 ? t('compare.files', { count: files.length }) : first?.name
  return (
    <>
      <Button variant="subtle" size="sm" onClick={chooseFiles}>
        <Icon of="paperclip" size={14} />
        <span className="cut">{several ?? t('compare.addFiles')}</span>
      </Button>
      {chooser}
    </>
  )
}

interface ContendersProps {
  readonly sides: BySide<Contender>
  readonly onChange: (sides: BySide<Contender>) => void
}

function Contenders({ sides, onChange }: ContendersProps) {
  const t = useTexts('artifacts')
  // Each change passes up the whole pair, with the other side copied from the current props.
  // Called as a function, so that the pickers keep their state between renders.
  const picker = (side: SideLabel) => (
    <ContenderPicker
      side={side}
      value={sides[side]}
      onChange={(next) => onChange({ ...sides, [side]: next })}
    />
  )
  return (
    <div className="contenders">
      {picker('a')}
      <IconButton
        of="swap"
        size="sm"
        label={t('compare.swap')}
        onClick={() => onChange({ a: sides.b, b: sides.a })}
      />
      {picker('b')}
    </div>
  )
}

/**
 * The shortest time between two refreshes of the model list by the same picker, in milliseconds.
 */
const REFRESH_PAUSE_MS = 5000

interface ContenderPickerProps {
  readonly side: SideLabel
  readonly value: Contender
  readonly onChange: (value: Contender) => void
}

function ContenderPicker({ side, value, onChange }: ContenderPickerProps) {
  const t = useTexts('artifacts')
  const id = useId()
  const known = useStore(settings)
  // Time of this picker's last refresh. It starts at 0, so the first opening refreshes. A ref is
  // enough because nothing on screen depends on it.
  const refreshedAt = useRef(0)
  const letter = side.toUpperCase()
  return (
    <ModelPicker
      id={id}
      variant="field"
      className="contender"
      leading={<span className="versus-letter">{letter}</span>}
      ariaLabel={t('compare.modelSide', { side: letter })}
      placeholder={t('compare.chooseModel')}
      options={buildModelPickerOptions(useComparedModels(), known)}
      value={value.model}
      onValueChange={(model) => {
        // A new model starts without an effort, since a level picked for the old one may not exist
        // for it. Picking the same model again is ignored, which saves the chosen effort from
        // being reset.
        if (model && model !== value.model) onChange({ model, reasoningEffort: '' })
      }}
      onOpenChange={(isOpen) => {
        // Closing does nothing. If a refresh came at 10000, opening at 13000 is skipped because
        // 3000 < 5000, while opening at 15000 refreshes again. The time is noted before the
        // request, so reopening during a slow one starts no second.
        if (!isOpen || Date.now() - refreshedAt.current < REFRESH_PAUSE_MS) return
        refreshedAt.current = Date.now()
        void refreshModels()
      }}
      {...(!host.isWeb && {
        modelEfforts: known.modelEfforts ?? {},
        effort: value.reasoningEffort,
        onEffortChange: (reasoningEffort: string) => onChange({ ...value, reasoningEffort }),
      })}
    />
  )
}
