import { type ClipboardEvent, useEffect, useId, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { isTouch } from '../../../lib/page/touch'
import { cx, Icon } from '../../../ui'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import { useFileChooser } from '../../components/common/use-file-chooser'
import { filesFromClipboard } from '../../components/composer/attachments/file-transfer'
import { FileDropOverlay, useScreenDrop } from '../../components/composer/attachments/use-file-drop'
import { type ComposerTextHandle, TextField } from '../../components/composer/text/TextField'
import { useTextPlace } from '../../components/composer/text/use-text-place'
import { SkillDetailDialog } from '../composer/palette/SkillDetailDialog'
import { takingKeys, useCommandPalette } from '../composer/palette/use-command-palette'
import { planModeCommand } from '../composer/parts/plan-mode'
import { PromptReferenceChips } from '../composer/parts/PromptReferenceChips'
import {
  createCodeTask,
  type NewTaskRequest,
  taskActionError,
  useCodeTaskActions,
} from '../data/task-actions'
import { selectCodeProject, useKnownProjects } from '../data/use-code-projects'
import { BelowNewTask } from './BelowNewTask'
import { clearNewTaskPrompt } from './draft/use-new-task-prompt'
import { useNewTaskDraft } from './draft/use-new-task-draft'
import { isThisComputer } from './pickers/use-execution-targets'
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
  const [viewed, setViewed] = useState<SkillLibraryItem | null>(null)
  const busy = isStarting || isAdding
  const field = useRef<ComposerTextHandle>(null)
  const goOn = () => field.current?.focus()

  const draft = useNewTaskDraft({
    project,
    isBusy: busy,
    taskMode: isPlan ? 'plan' : 'build',
    onCreate: startTask,
    onOpenProjectSettings,
    onMissingPrompt: goOn,
  })
  const { prompt, agent, targets, readiness } = draft
  const computer = targets.allComputers.find(({ id }) => id === targets.computerId)
  const isLocal = !computer || isThisComputer(computer)
  const canPlan = isLocal && agent.engine?.features.planning === 'supported'
  const plan = {
    isOn: isPlan,
    change: setIsPlan,
    isAvailable: canPlan,
    isBlocked: isPlan && !canPlan,
  }
  const write = (text: string) => field.current?.replaceAll(text, [text.length, text.length])
  const start = () => {
    if (plan.isBlocked) return
    if (prompt.text.trim() === '/plan' && canPlan) {
      setIsPlan(!isPlan)
      write('')
    } else void draft.start()
  }
  const commands = (agent.engine?.commands ?? []).filter(
    ({ action, name }) => action !== 'client' && name !== 'plan',
  )
  const palette = useCommandPalette({
    text: prompt.text,
    projectId: project?.id ?? null,
    agentLabel: agent.engine?.label ?? '',
    commands: canPlan ? [planModeCommand(isPlan), ...commands] : commands,
    dropsDown: true,
    setText: prompt.setText,
    write,
    onChoose: (item) => {
      const isPlanCommand = item.kind === 'command' && item.command.action === 'client'
      if (isPlanCommand) setIsPlan(!isPlan)
      // The space ends the search: the next Enter is for the start.
      write(isPlanCommand ? '' : `${item.invocation} `)
    },
    onView: setViewed,
  })
  const place = useTextPlace(prompt.text, prompt.setText)
  const attach = (files: readonly File[]) => {
    prompt.attach(files)
    goOn()
  }
  const { chooser, chooseFiles } = useFileChooser(attach, { onCancel: goOn })
  const composer = useRef<HTMLElement>(null)
  const isDragging = useScreenDrop(composer, { onFiles: attach, disabled: busy })
  const onPaste = (event: ClipboardEvent) => {
    const files = filesFromClipboard(event.clipboardData)
    if (files.length === 0) return
    event.preventDefault()
    attach(files)
  }
  useEffect(() => {
    // A dialog keeps its focus, and on a phone the keyboard would cover half of the page.
    if (!isSuspended && !isTouch() && !document.activeElement?.closest('[role=dialog]')) goOn()
  }, [isSuspended])
  const readinessId = useId()

  return (
    <div className="code-new" hidden={isSuspended}>
      <div className="code-new-column">
        <h1>
          <Icon of="code" size={20} />
          {t('newTask.heading')}
        </h1>
        <section ref={composer} aria-label={t('newTask.composerAriaLabel')}>
          <div className={cx('composer-frame', isDragging && 'is-dragging')}>
            <WhereBar
              draft={draft}
              projects={projects}
              project={project}
              isLocal={isLocal}
              busy={busy}
              onProjectChange={(id) => {
                taskActionError.set('')
                selectCodeProject(id)
              }}
              onOpenProjectSettings={onOpenProjectSettings}
              onCreateProject={props.onCreateProject}
            />
            <TextField
              ref={field}
              text={prompt.text}
              onText={prompt.setText}
              onSend={start}
              onPaste={onPaste}
              placeholder={t('newTask.promptPlaceholder')}
              label={t('newTask.promptAriaLabel')}
              disabled={busy}
              place={place}
              menu={{ ...palette, takesKey: takingKeys(palette.actOf) }}
              names={NO_NAMES}
            />
            <PromptReferenceChips
              references={prompt.references}
              busy={busy}
              onRemove={prompt.detach}
            />
            <TaskSourceLinks
              key={project?.id ?? ''}
              project={project}
              sources={draft.sources}
              onChange={draft.setSources}
              onOpenConnectors={props.onOpenConnectors}
              onAddingChange={setIsAdding}
              busy={isStarting}
            />
            <WhoBar
              draft={draft}
              plan={plan}
              busy={busy}
              onAttach={chooseFiles}
              onStart={start}
              describedBy={readinessId}
            />
            <FileDropOverlay active={isDragging} label={t('newTask.dropHint')} />
          </div>
        </section>
        <BelowNewTask
          id={readinessId}
          setup={project && draft.setup}
          readiness={readiness}
          isAdding={isAdding}
          isPlanBlocked={plan.isBlocked && !agent.areEnginesLoading && !draft.error}
          error={actionError || listError}
          draftError={draft.error}
        />
      </div>
      {chooser}
      <SkillDetailDialog item={viewed} onClose={() => setViewed(null)} />
    </div>
  )
}

/** Skills of code tasks are called otherwise than by a slash. */
const NO_NAMES: ReadonlySet<string> = new Set()

/** Refused, the task stays as it was written. */
const startTask = (request: NewTaskRequest): Promise<boolean> =>
  createCodeTask(request, () => clearNewTaskPrompt(request.prompt))
