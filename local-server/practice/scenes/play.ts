/*
 * Decides what a practice agent does with a task, and does it. A launch that was waited for is
 * answered first; then come a scenario named by command, an offer that was pressed, a file that is
 * open, and a comparison or an example. Whatever is left gets a question with scenes to choose
 * from. A choice comes back as a new task whose input is the offer's label, so nothing is kept
 * between tasks.
 */
import type { Agent, Outcome, Stage, Task } from '../../agent/agent'
import { done } from '../../agent/agent'
import { BRIEF_MODEL } from '../../models/models'
import { DOCUMENT_END } from '../../documents/for-agent'
import { textsIn } from '../../agent/texts/texts'
import type { Scenario } from './director'
import { browsing } from './browsing'
import { connecting } from './connecting'
import { direct, play } from './director'
import { doc } from './doc'
import { isExample } from './examples'
import { flood } from './flood'
import { comparedScene, offeredScene, offersFor, sceneFor } from './offers'
import { report } from './report'
import { talking } from './talking'
import { things } from './things'
import { trouble } from './trouble'
import { fillIn } from './texts/scene-texts'
import { working } from './working'
import { writing } from './writing'

const groups: Readonly<Record<string, readonly Scenario[]>> = {
  'See it work': [...talking, ...working, ...browsing, ...connecting],
  'See what it makes': [...things, doc, ...writing],
  'See what can go wrong': [...trouble, report, flood],
}
/**
 * The search by name takes the first match, so a name used twice would hide the later scenario.
 */
export const scenarios = Object.values(groups).flat()

/**
 * The name is optional: a bare `/scenario` matches too and leads to the full list. The word
 * boundary keeps `/scenarios` out.
 */
const ASKED = /^\s*\/scenario\b(?:\s+(\S+))?/

export const isScenario = (input: string) => ASKED.test(input)

interface Practice {
  /**
   * Waits are divided by this, so it must be above zero: at 2 a scene takes half the time.
   */
  readonly speed: number
  /** Answers the name of the app that runs now, or null where none waited for that. */
  readonly launch: (slug: string) => Promise<string | null>
  /** Whose members can connect no model themselves. */
  readonly forCompany: boolean
}

/** What the app asks for in somebody's name. */
const LAUNCH = /^Launch the live app `([^`]+)`/

/** Plays the scenario that was asked for. Whoever asks for anything else is offered one. */
export async function playScenario(task: Task, stage: Stage, practice: Practice): Promise<Outcome> {
  const slug = LAUNCH.exec(task.input)?.[1]
  // Null means that nobody waited for this launch, and the task then goes on as any other request.
  const launched = slug ? await practice.launch(slug) : null
  if (launched !== null) {
    stage.answer(fillIn(textsIn(task.locale).practice.launched, { name: launched }))
    return done
  }
  const speed = task.model === BRIEF_MODEL ? practice.speed * 2 : practice.speed
  const asked = ASKED.exec(task.input)
  // An offer is recognised by its whole label, so the note about an open artifact has to come off
  // first.
  const wanted = offeredScene(task.input.replace(ABOUT, ''))
  const open = openFile(task)
  // Comes before comparisons and examples, but gives way to a scene that was named or pressed.
  if (!asked && !wanted && open) return tellHowToChange(open)(task, stage)
  // Whoever compares wants to see two results, and not two questions.
  const compared = task.isCompared ? comparedScene(task.input) : undefined
  const shown = compared ?? (isExample(task.input) ? sceneFor(task.input) : undefined)
  const isShown = !asked && !wanted && shown !== undefined
  // Lower case lets `/scenario Doc` find `doc`. The list below gets the name as it was typed.
  const name = asked ? asked[1]?.toLowerCase() : isShown ? shown : wanted
  const scenario = scenarios.find((candidate) => candidate.name === name)
  if (isShown) stage.notice('scene')
  if (scenario) return play(scenario, speed)(task, stage)
  // Reached when no scenario has the name. A command gets the list, all else the offer.
  return asked ? listScenarios(asked[1], speed)(task, stage) : offerScenes(practice)(task, stage)
}

const ABOUT = /\(About the artifact `([^`]+)`\.\)/

/** The file that somebody has open, and wants changed. */
function openFile({ input, files }: Task): string | undefined {
  const slug = ABOUT.exec(input)?.[1] ?? ''
  // The slug must equal a whole part of the path: `till` finds `apps/till/index.html` but not
  // `apps/till-old/index.html`. Both kinds of slash count as separators.
  return files.find(({ path }) => path.split(/[\\/]/).includes(slug))?.path
}

const tellHowToChange =
  (file: string): Agent =>
  ({ locale }, stage) => {
    const { practice, places } = textsIn(locale)
    if (file.endsWith('.html')) {
      stage.answer(fillIn(practice.edit, { place: places.liveEdit }))
    } else if (file.endsWith(DOCUMENT_END)) stage.answer(practice.write)
    else stage.answer(fillIn(practice.open, { place: places.openFile }))
    return Promise.resolve(done)
  }

const listScenarios =
  (unknown: string | undefined, speed: number): Agent =>
  async (_task, stage) => {
    const opening = unknown
      ? `There is no scenario called “${unknown}”.`
      : 'These are all the scenarios.'
    const lists = Object.entries(groups).map(([title, members]) => {
      const rows = members.map(({ name, shows }) => `- \`/scenario ${name}\` ${shows}`)
      return `**${title}**\n\n${rows.join('\n')}`
    })
    await direct(stage, speed).say([opening, ...lists].join('\n\n'))
    return done
  }

const offerScenes =
  ({ speed, forCompany }: Practice): Agent =>
  async ({ input, asDocument, locale }, stage) => {
    const texts = textsIn(locale)
    await direct(stage, speed).pause(600)
    await stage.ask({
      prompt: texts.practice.offer,
      options: offersFor(input, asDocument, texts),
      timeoutS: 0,
    })
    // Follows the question, and is left out for a company, whose members could not act on it.
    if (!forCompany) stage.answer(texts.practice.way)
    return done
  }
