import { asText } from '../../../shared/json'
import { memoryMode, putMemory } from '../../store/memories'
import { textsIn } from '../texts/texts'
import { refused, succeeded } from './tool'
import type { Toolkit } from './tool'

const CATEGORIES = ['profile', 'rules', 'lessons'] as const

export const remember: Toolkit = ({ stores, task, stage }) => {
  const mode = memoryMode(stores.settings)
  if (mode === 'off') return []
  const texts = textsIn(task.locale)
  return [
    {
      name: 'remember',
      description:
        'Keeps something about the person or their work for all later tasks: who they are (profile), how they want things done (rules), or what was learnt (lessons). Use it when they ask you to remember something, or correct you in a way that will count again. Never for passwords or keys.',
      parameters: {
        type: 'object',
        properties: {
          category: { type: 'string', enum: CATEGORIES },
          note: { type: 'string', description: 'One sentence that is clear without this task' },
          replaces: {
            type: 'string',
            description: 'The line that this takes the place of, exactly as it stands there',
          },
          only_this_project: { type: 'boolean' },
        },
        required: ['category', 'note'],
      },
      label: texts.steps.remember,
      async run(args, step) {
        const category = CATEGORIES.find((known) => known === args.category) ?? 'lessons'
        const note = asText(args.note)
          .replaceAll(/\s+/g, ' ')
          .replace(/^[-*] /, '')
          .trim()
        if (note === '') return refused('Nothing was kept: the note is empty.')
        step.progress(note)
        if (mode === 'copilot') {
          const options = [
            { value: 'yes', label: texts.remember.yes },
            { value: 'no', label: texts.remember.no },
          ]
          const prompt = `${texts.remember.ask}\n\n> ${note}`
          const { values } = await stage.ask({ prompt, options, allowCustom: false })
          if (!values.includes('yes')) return refused('The person does not want this to be kept.')
        }
        const project = stores.projects.of(stores.conversations.get(task.conversationId) ?? {})
        const place =
          args.only_this_project === true
            ? { scope: 'project', project_id: project.id, category }
            : { scope: 'global', category }
        await putMemory(stores.memory, place, (before) => withNote(before, note, args.replaces))
        return succeeded(`Kept in ${category}.`, note)
      },
    },
  ]
}

/** Each note is a line of a list. What is known already is not written twice. */
function withNote(before: string, note: string, replaces: unknown): string {
  const line = `- ${note}`
  const lines = before.trimEnd().split('\n')
  const old = asText(replaces)
    .replace(/^[-*] /, '')
    .trim()
  const at = old === '' ? -1 : lines.findIndex((one) => one.replace(/^[-*] /, '').trim() === old)
  if (at !== -1) return lines.with(at, line).join('\n')
  if (lines.includes(line)) return before
  return [...lines.filter((one, index) => one !== '' || index > 0), line].join('\n')
}
