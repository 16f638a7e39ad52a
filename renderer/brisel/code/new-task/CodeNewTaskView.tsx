/*
 * Puts the screen for a new coding task together and holds the little state its parts share:
 * whether work is being linked and whether plan mode is on. `useNewTaskDraft` carries the prompt,
 * targets, sources and readiness; the bars change that draft, and starting it leads through
 * `startTask` to `createCodeTask`. The prompt is cleared by a callback handed to that call, not by
 * the click. While suspended, the view is hidden but stays mounted, so its state survives.
 */
import { type ClipboardEvent, useEffect, useId, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { isTouch } from '../../../lib/page/touch'
import { host } from '../../../platform/host'
import { cx, Icon } from '../../../ui'
import { useFileChooser } from '../../components/common/use-file-chooser'
import { filesFromClipboard } from '../../components/common/file-transfer'
import { FileDropOverlay, useScreenDrop } from '../../components/common/use-file-drop'
import type { ComposerTextHandle } from '../../components/composer/text/TextField'
import {
  createCodeTask,
  type NewTaskRequest,
  taskActionError,
  useCodeTaskActions,
} from '../data/task-actions'
import { selectCodeProject, useKnownProjects } from '../data/use-code-projects'
import { BelowNewTask } from './BelowNewTask'
import { whileUnanswered } from './draft/unanswered-start'
import { clearNewTaskPrompt } from './draft/use-new-task-prompt'
import { type NewTaskDraft, useNewTaskDraft } from './draft/use-new-task-draft'
import { isThisComputer } from './pickers/use-execution-targets'
import { PromptBand } from './PromptBand'
import { TaskSourceLinks } from './sources/TaskSourceLinks'
import { WhereBar } from './WhereBar'
import { WhoBar } from './WhoBar'
import '../../components/composer/composer.css'
import './new-task.css'

interface CodeNewTaskViewProps {
  /** Another screen stands in its place for a while. The draft waits. */
  readonly isSuspended?: boolean
  /** Why the tasks could not be read. */
  readonly listError?: string
  /** Of the chosen project. What is missing here cannot be reached from this screen. */
  readonly onOpenProjectSettings?: () => void
  readonly onCreateProject?: () => void
  readonly onOpenConnectors?: () => void
}

/** Where a coding task begins: where it works, what it does, and who does it. */
export function CodeNewTaskView(props: CodeNewTaskViewProps) {
  const { isSuspended = false, listError = '', onOpenProjectSettings } = props
  const t = useTexts('code')
  const { projects, selected: project } = useKnownProjects()
  const { isBusy: isStarting, error: actionError } = useCodeTaskActions()
  const [isAdding, setIsAdding] = useState(false)
  const [isPlan, setIsPlan] = useState(false)
  // Locks the bars, the prompt and file drops. `TaskSourceLinks` gets `isStarting` alone, because
  // it is the one that reports `isAdding` and would otherwise lock itself.
  const busy = isStarting || isAdding
  const field = useRef<ComposerTextHandle>(null)
  // Hands the keyboard back to the prompt after a side step such as choosing a folder or attaching
  // a file. It does nothing while no field is mounted.
  const goOn = () => field.current?.focus()
  // Runs on mount and again when `isSuspended` changes, so returning from the other screen puts
  // the cursor back into the prompt.
  useEffect(() => {
    // A dialog keeps its focus, and on a phone the keyboard would cover half of the page.
    if (!isSuspended && !isTouch() && !document.activeElement?.closest('[role=dialog]')) goOn()
  }, [isSuspended])

  // The mode is passed on as chosen, even where planning is not available; `start` below is what
  // holds such a task back.
  const draft = useNewTaskDraft({
    project,
    isBusy: busy,
    taskMode: isPlan ? 'plan' : 'build',
    onCreate: startTask,
    onOpenProjectSettings,
    onMissingPrompt: goOn,
  })
  const { agent, targets } = draft
  const computer = targets.allComputers.find(({ id }) => id === targets.computerId)
  // With no matching computer in the list, the task counts as local.
  const isLocal = !computer || isThisComputer(computer)
  // Without an engine the comparison is with undefined, so planning stays unavailable until one is
  // there.
  const canPlan = isLocal && agent.engine?.features.planning === 'supported'
  // A chosen plan mode is not switched off when the target changes. With plan on, moving to
  // another computer gives `isAvailable` false and `isBlocked` true; moving back lifts the block
  // with the choice intact.
  const plan = {
    isOn: isPlan,
    change: setIsPlan,
    isAvailable: canPlan,
    isBlocked: isPlan && !canPlan,
  }
  // Both the prompt and the bar below it start through here, so the block on planning holds for
  // either way.
  const start = () => {
    if (!plan.isBlocked) void draft.start()
  }
  const files = useNewTaskFiles(draft, busy, goOn)
  // Ties the start controls to the line that says what is missing: `WhoBar` refers to this id, and
  // `BelowNewTask` puts it on its output element.
  const readinessId = useId()

  return (
    <div className="code-new" hidden={isSuspended}>
      <div className="code-new-column">
        <h1>
          <Icon of="code" size={20} />
          {t('newTask.heading')}
        </h1>
        <section ref={files.around} aria-label={t('newTask.composerAriaLabel')}>
          <div className={cx('composer-frame', files.isDragging && 'is-dragging')}>
            <WhereBar
              draft={draft}
              projects={projects}
              project={project}
              isLocal={isLocal}
              busy={busy}
              onProjectChange={changeProject}
              onFolderAsked={goOn}
              onOpenProjectSettings={onOpenProjectSettings}
              onCreateProject={props.onCreateProject}
            />
            <PromptBand
              field={field}
              draft={draft}
              projectId={project?.id ?? null}
              plan={plan}
              busy={busy}
              onPaste={files.onPaste}
              onStart={start}
            />
            {host.offers.connectors && (
              <TaskSourceLinks
                key={project?.id ?? ''}
                project={project}
                sources={draft.sources}
                onChange={draft.setSources}
                onOpenConnectors={props.onOpenConnectors}
                onAddingChange={setIsAdding}
                busy={isStarting}
              />
            )}
            <WhoBar
              draft={draft}
              plan={plan}
              busy={busy}
              onAttach={files.chooseFiles}
              onStart={start}
              describedBy={readinessId}
            />
            <FileDropOverlay active={files.isDragging} label={t('newTask.dropHint')} />
          </div>
        </section>
        <BelowNewTask
          id={readinessId}
          setup={draft.shownSetup}
          readiness={draft.readiness}
          isAdding={isAdding}
          isPlanBlocked={plan.isBlocked && !agent.areEnginesLoading && !draft.error}
          error={actionError || listError}
          draftError={draft.error}
        />
      </div>
      {files.chooser}
    </div>
  )
}

/** Refused, the task stays as it was written. */
const startTask = (request: NewTaskRequest): Promise<boolean> =>
  whileUnanswered(() => createCodeTask(request, () => clearNewTaskPrompt(request.prompt)))

/**
 * Needs nothing from the component, as both the error and the chosen project live in shared state.
 * The new project comes back through `useKnownProjects`, and its id as key gives `TaskSourceLinks`
 * a fresh start.
 */
function changeProject(id: string | null): void {
  // It spoke of another project.
  taskActionError.set('')
  selectCodeProject(id)
}

/** Files that go along with the prompt: chosen, dropped or pasted. */
function useNewTaskFiles({ prompt }: NewTaskDraft, busy: boolean, goOn: () => void) {
  // The one way in for chosen, dropped and pasted files; each ends with the cursor back in the
  // prompt.
  const attach = (files: readonly File[]) => {
    prompt.attach(files)
    goOn()
  }
  // Has to be set on the element around the composer, since `useScreenDrop` works with it.
  const around = useRef<HTMLElement>(null)
  return {
    around,
    isDragging: useScreenDrop(around, { onFiles: attach, disabled: busy }),
    // A paste without files returns early and is left to the browser, so text lands in the field
    // as usual. With files the default is prevented, and only the files are taken.
    onPaste: (event: ClipboardEvent) => {
      const files = filesFromClipboard(event.clipboardData)
      if (files.length === 0) return
      event.preventDefault()
      attach(files)
    },
    ...useFileChooser(attach, { onCancel: goOn }),
  }
}
