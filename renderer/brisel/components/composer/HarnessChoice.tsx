import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { onAnswer } from '../../../lib/on-answer'
import { useSelected, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { SegmentedControl } from '../../../ui'
import { useCurrentUser } from '../../state/account/use-current-user'
import { settings } from '../../state/data/settings'
import { focusComposer } from '../../state/store/composer'
import { type Harness, newTaskHarness } from '../../state/store/new-task-harness'
import './composer.css'

const isOn = (value: unknown): boolean => value === true || value === 'true'

/** Who works on a new task, where the coding tool of this computer may. */
export function HarnessChoice() {
  const isOffered = useSelected(
    settings,
    ({ codingModeEnabled, harnessClaudeCodeEnabled }) =>
      isOn(codingModeEnabled) && isOn(harnessClaudeCodeEnabled),
  )
  // It reaches its models by the account, and could only refuse without one.
  const user = useCurrentUser()
  return isOffered && user && !host.isWeb ? <Choice /> : null
}

function Choice() {
  const t = useTexts('chat')
  const harness = useStore(newTaskHarness)
  const [isMissing, setIsMissing] = useState(false)
  useEffect(
    () => onAnswer(host.detectClaudeCode(), ({ installed }) => setIsMissing(!installed)),
    [],
  )
  // The next composer begins with the App's own agent.
  useEffect(() => () => newTaskHarness.set('vekko'), [])
  return (
    <SegmentedControl<Harness>
      size="sm"
      className="harness-choice"
      aria-label={t('composer.chooseHarness')}
      value={harness}
      onValueChange={(next) => {
        newTaskHarness.set(next)
        focusComposer()
      }}
      options={[
        { value: 'vekko', label: 'Vekko' },
        {
          value: 'claude-code',
          label: 'Claude-Code',
          title: isMissing ? t('composer.claudeCodeNotDetected') : undefined,
        },
      ]}
    />
  )
}
