import { asText, type JsonRecord, textsOf } from '../../../../shared/json'
import { missingArg } from '../../../models/fitting-args'
import type { ModelTool } from '../../../models/model'
import type { Bench } from '../../../workbench/tools/bench'
import { no } from '../../../workbench/tools/done'
import type { Done } from '../../../workbench/tools/done'
import type { Turn } from '../../../workbench/turn'

interface CodingTool extends ModelTool {
  /** It changes nothing, so that a plan can be made with it. */
  readonly isLook: boolean
  readonly use: (bench: Bench, args: JsonRecord, turn: Turn) => Promise<Done>
}

const TEXT = { type: 'string' } as const

const schema = (properties: JsonRecord, required: readonly string[]) => ({
  type: 'object',
  properties,
  required,
})

const path = ({ path: given }: JsonRecord) => asText(given) || '.'

const missing = (name: string) => no(missingArg(name))

/** Models write for bash where nobody tells them otherwise. */
const COMMAND = process.platform === 'win32' ? 'a line of Windows’ cmd.exe' : 'a shell command'

export const TOOLS: readonly CodingTool[] = [
  {
    name: 'list',
    description: 'Lists the files of the project, or of a folder in it.',
    parameters: schema({ path: TEXT }, []),
    isLook: true,
    use: (bench, args) => bench.list(path(args)),
  },
  {
    name: 'search',
    description: 'Finds a text in the files. Answers path, line number and line.',
    parameters: schema({ text: TEXT, path: TEXT }, ['text']),
    isLook: true,
    use: (bench, args) => bench.search(asText(args.text), path(args)),
  },
  {
    name: 'read',
    description: 'Shows 200 lines of a file with their numbers.',
    parameters: schema({ path: TEXT, from: { type: 'integer' } }, ['path']),
    isLook: true,
    use: async (bench, args) =>
      asText(args.path) === ''
        ? missing('path')
        : bench.read(asText(args.path), Number(args.from) || 1),
  },
  {
    name: 'edit',
    description:
      'Puts new in the place of old in a file. Copy old from the file, with enough lines that it occurs once. An empty old makes a new file.',
    parameters: schema({ path: TEXT, old: TEXT, new: TEXT }, ['path', 'old', 'new']),
    isLook: false,
    use: async (bench, args) =>
      asText(args.path) === '' || typeof args.new !== 'string'
        ? missing(asText(args.path) === '' ? 'path' : 'new')
        : bench.edit(asText(args.path), asText(args.old), args.new),
  },
  {
    name: 'run',
    description: `Runs ${COMMAND} in the project, such as its tests. It has no keyboard, and two minutes if you give it no more. What it leaves in the background ends with it.`,
    parameters: schema(
      { command: TEXT, minutes: { type: 'integer' }, network: { type: 'boolean' } },
      ['command'],
    ),
    isLook: false,
    use: (bench, { command, minutes, network }) =>
      bench.run(asText(command), {
        minutes: Number(minutes) || 0,
        network: String(network) === 'true',
      }),
  },
  {
    name: 'ask',
    description:
      'Asks the person, who may be away for long. Only for a choice that is theirs, never for leave.',
    parameters: schema({ question: TEXT, options: { type: 'array', items: TEXT } }, ['question']),
    isLook: true,
    use: async (_, args, turn) =>
      asText(args.question) === '' ? missing('question') : askPerson(turn, args),
  },
]

async function askPerson(turn: Turn, { question, options }: JsonRecord): Promise<Done> {
  const answers = await turn.ask([
    {
      id: 'answer',
      header: 'Question',
      question: asText(question),
      options: textsOf(options).map((label) => ({ label })),
      isOther: true,
      isSecret: false,
    },
  ])
  return { ok: true, text: `The person answers: ${answers.answer?.join(', ') ?? ''}` }
}
