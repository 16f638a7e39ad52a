import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { filesOf, linesWith } from '../../workbench/tools/files'
import { ownCommands } from '../../workbench/tools/own-commands'
import type { Scene, Stage } from './stage'

const STEPS = [
  'Look around',
  'Read what the project says of itself',
  'Write the notes',
  'Check the project',
]
const NOTES = 'PROJECT-NOTES.md'
const MOST_OPEN = 15
const SHORT = 'Short'

/** Works in any folder: it writes down what is really there, and links it from the readme. */
export const writeNotes: Scene = async (stage) => {
  const { turn } = stage
  const folder = turn.session().workspaces[0]?.workspace_path ?? turn.session().workspace_path
  await stage.think(
    '**Getting to know the project** I should see what is here before I change anything.',
  )
  stage.steps(STEPS, 0)
  await stage.list()
  await stage.search('TODO')
  stage.steps(STEPS, 1)
  const files = await filesOf(folder)
  const readme = files.find((path) => /^readme(\.\w+)?$/i.test(path))
  if (readme) await stage.read(stage.at(readme))
  const heard = [...(await stage.listen())]
  await stage.say(
    'I’ll write down what I find here in notes for newcomers. The latest commits would help me.',
  )
  // Not `git log`: nobody would be asked, and people are to see how that is.
  const history = await stage.run('git rev-list --oneline --max-count=8 HEAD')
  const [wish = SHORT] = await askForLength(stage)
  heard.push(...(await stage.listen()))

  stage.steps(STEPS, 2)
  const facts = await factsOf(folder, files, ![SHORT, stage.words(SHORT)].includes(wish))
  const asked = [turn.message().prompt, ...heard].map(
    (text) => `> ${text.replaceAll('\n', '\n> ')}`,
  )
  const commits = history.ok
    ? ['## Lately', `\`\`\`\n${history.text.replace(/\nExit code 0\.$/, '')}\n\`\`\``]
    : []
  const notes = ['# Project notes', ...asked, ...facts, ...commits]
    .map((part) => stage.words(part))
    .join('\n\n')
  const old = files.includes(NOTES) ? await textOf(folder, NOTES) : ''
  const written = await stage.edit(stage.at(NOTES), old, `${notes}\n`)
  if (readme && written.ok) await linkFrom(stage, folder, readme)

  stage.steps(STEPS, 3)
  const { tests } = await ownCommands(folder)
  const checked = tests[0] ? await stage.run(tests[0]) : null
  heard.push(...(await stage.listen()))
  stage.steps(STEPS, STEPS.length)
  await stage.say(
    [
      written.ok
        ? `The notes are in \`${NOTES}\`${readme ? `, and \`${readme}\` leads to them` : ''}.`
        : `I could not write the notes: ${written.text}`,
      checked
        ? checked.ok
          ? `The project’s tests pass (\`${tests[0]}\`).`
          : `The project’s tests don’t pass (\`${tests[0]}\`). I changed nothing that they look at.`
        : 'I found no tests to run.',
      'I am the practice agent: I play scenes, and change real files with them. `/scenes` lists the others.',
    ].join('\n\n'),
  )
}

async function askForLength({ turn, words }: Stage) {
  const answers = await turn.ask([
    {
      id: 'length',
      header: words('Notes'),
      question: words('How much should the notes tell?'),
      options: [
        { label: words(SHORT), description: words('What is here, and how to run it') },
        { label: words('Complete'), description: words('Also what is left to do, line by line') },
      ],
      isOther: true,
      isSecret: false,
    },
  ])
  return answers.length ?? []
}

async function factsOf(folder: string, files: readonly string[], isComplete: boolean) {
  const kinds = new Map<string, number>()
  for (const path of files) {
    const kind = extname(path) || 'no ending'
    kinds.set(kind, (kinds.get(kind) ?? 0) + 1)
  }
  const most = [...kinds].sort(([, one], [, other]) => other - one).slice(0, 8)
  const { tests, others } = await ownCommands(folder)
  // Some are known by two names.
  const commands = [
    ...tests.filter((line) => !others.includes(line)),
    ...others.filter((line) => !tests.includes(line)),
  ].map((line) => `- \`${line}\``)
  const open = isComplete ? await linesWith(folder, 'TODO', { most: MOST_OPEN }) : []
  return [
    `## What is here\n\n${files.length} files: ${most.map(([kind, count]) => `${count} × ${kind}`).join(', ')}.`,
    ...(commands.length > 0 ? [`## Commands\n\n${commands.join('\n')}`] : []),
    ...(open.length > 0
      ? [
          `## Left to do\n\n${open.map(({ path, line, text }) => `- ${path}:${line} ${text.trim()}`).join('\n')}`,
        ]
      : []),
  ]
}

async function linkFrom(stage: Stage, folder: string, readme: string) {
  const text = await textOf(folder, readme)
  if (text.includes(NOTES)) return
  const link = stage.words(`Newcomers find their way with [the project notes](${NOTES}).`)
  await stage.edit(stage.at(readme), text, `${text.trimEnd()}\n\n${link}\n`)
}

const textOf = (folder: string, path: string) => readFile(join(folder, path), 'utf8')
