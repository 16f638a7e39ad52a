/*
 * Offers buttons for what could follow the newest answer. NextSteps decides whether there is a
 * finished exchange to build on, and NextStepChips picks the steps once and shows them. A step
 * either sends a fixed prompt, with or without chosen files, or opens the scheduling of the
 * person's own prompt. After one prompt was sent all buttons stay disabled until a new answer
 * brings new ones.
 */
import { useEffect, useState } from 'react'
import { useTexts, type PlainTextKey } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Icon, type IconName } from '../../../../ui'
import { trackNextStepClicked, trackNextStepsShown } from '../../../lib/analytics/chat'
import type { TaskRecord } from '../../../lib/turn/types'
import { localAttachments } from '../../../state/actions/attachments'
import { scheduledAnswers } from '../../../state/schedules/scheduled-answers'
import { useFileChooser } from '../../common/use-file-chooser'
import { scheduleTask } from '../../schedule/schedule-task'
import { useTranscript } from '../../chat/transcript-context'
import {
  finishedExchange,
  pickNextSteps,
  promptOf,
  type Exchange,
  type NextStep,
} from './next-steps'
import './next-steps.css'

interface StepLook {
  readonly label: PlainTextKey<'chat'>
  readonly icon: IconName
}

const LOOKS: Readonly<Record<NextStep, StepLook>> = {
  own_data: { label: 'chatView.nextSteps.ownData', icon: 'paperclip' },
  another_file: { label: 'chatView.nextSteps.anotherFile', icon: 'paperclip' },
  make_page: { label: 'chatView.nextSteps.makePage', icon: 'appWindow' },
  schedule: { label: 'chatView.nextSteps.schedule', icon: 'clock' },
}

/** The agent reads these in English, whatever the page speaks. */
const PROMPTS: Readonly<Record<Exclude<NextStep, 'schedule'>, string>> = {
  own_data: 'Do the same with my own data. I attached it.',
  another_file: 'Do the same with this file.',
  make_page: 'Turn this into a web page I can share.',
}

interface NextStepsProps {
  readonly task: TaskRecord
  /** A turn runs, here or on the server alone. */
  readonly isInFlight: boolean
}

/** What could come next, below the newest answer. */
export function NextSteps({ task, isInFlight }: NextStepsProps) {
  const { send, pane } = useTranscript()
  // Without a sender, in a pane or during a turn there is nothing to offer.
  if (isInFlight || pane || !send) return null
  const exchange = finishedExchange(task.messages, task.hasMoreMessages === true)
  const answerId = exchange?.answer.id
  if (!exchange || !answerId) return null
  const answerKey = `${task.id}:${answerId}`
  // The key makes React mount the chips anew for each answer, which resets the picked steps and
  // the sent mark.
  return <NextStepChips key={answerKey} answerKey={answerKey} exchange={exchange} />
}

interface NextStepChipsProps {
  readonly answerKey: string
  readonly exchange: Exchange
}

function NextStepChips({ answerKey, exchange }: NextStepChipsProps) {
  const t = useTexts('chat')
  const { send, projectId } = useTranscript()
  const isScheduled = useStore(scheduledAnswers).has(answerKey)
  // Picked at mount and then kept: pickNextSteps returns a new array on each call, which would run
  // the effect below after every render.
  const [{ resultKind, steps }] = useState(() => pickNextSteps(exchange))
  const [isSent, setIsSent] = useState(false)
  // Remembers which button opened the file chooser, as the chosen files arrive later in a callback
  // that does not know it.
  const [forFiles, setForFiles] = useState<'own_data' | 'another_file'>('own_data')
  useEffect(() => trackNextStepsShown(answerKey, resultKind, steps), [answerKey, resultKind, steps])
  // The mark is set before sending and not taken back, so one set of chips sends at most one
  // prompt.
  const sendOnce = (step: keyof typeof PROMPTS, files: readonly File[] = []) => {
    if (isSent) return
    setIsSent(true)
    send?.(PROMPTS[step], localAttachments(files))
  }
  const { chooser, chooseFiles } = useFileChooser((files) => sendOnce(forFiles, files), {
    'data-testid': 'next-steps-file-input',
  })
  // This has to stay below the hooks, since React needs them called in the same order on every
  // render.
  if (steps.length === 0) return null

  const take = (step: NextStep, position: number) => {
    trackNextStepClicked(step, resultKind, position)
    if (step === 'schedule') {
      const prompt = promptOf(exchange)
      // Scheduling does not set the sent mark, so the other steps stay usable. This button is
      // disabled once scheduledAnswers holds the answerKey.
      return void scheduleTask({ prompt, projectId: projectId ?? undefined, answerKey })
    }
    if (step === 'make_page') return sendOnce(step)
    // Nothing is sent yet: the callback of the chooser does that, with the prompt of the step
    // noted here.
    setForFiles(step)
    chooseFiles()
  }
  return (
    <fieldset
      className="next-steps"
      aria-label={t('chatView.nextSteps.groupLabel')}
      data-testid="next-steps"
    >
      {steps.map((step, position) => {
        const isDone = step === 'schedule' && isScheduled
        return (
          <Button
            key={step}
            size="sm"
            disabled={isSent || isDone}
            onClick={() => take(step, position)}
          >
            <Icon of={LOOKS[step].icon} size={14} />
            {t(isDone ? 'chatView.nextSteps.scheduledDone' : LOOKS[step].label)}
          </Button>
        )
      })}
      {chooser}
    </fieldset>
  )
}
