import { sharedTranslator } from '../../../../lib/i18n'
import type { AgentCommand } from '../../../api/coding/records/computers'

/** The command of the App's own that asks the agent for a plan first, or no longer. */
export function planModeCommand(isOn: boolean): AgentCommand {
  const t = sharedTranslator('code')
  return {
    name: 'plan',
    label: t('planModeCommand.label'),
    description: t(isOn ? 'planModeCommand.turnOff' : 'planModeCommand.turnOn'),
    argument_hint: '',
    action: 'client',
    client_action: undefined,
  }
}
