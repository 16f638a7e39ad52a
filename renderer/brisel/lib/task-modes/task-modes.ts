/** The kinds of work that the home screen offers, each with tasks to begin with. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { OWN_WORK_INSTRUCTION } from '../../../../shared/own-work'
import { OWN_WORK_JOBS } from './own-work-jobs'
import { APPS } from './samples/apps'
import { GAMES } from './samples/games'
import { SLIDES } from './samples/slides'
import { SPREADSHEET } from './samples/spreadsheet'
import type { TaskSample } from './samples/types'
import { VISUALIZATION } from './samples/visualization'
import { WEBSITE } from './samples/website'
import { WIDE_RESEARCH } from './samples/wide-research'

export type { TaskSample } from './samples/types'

/** The screens draw them. */
export type TaskModeIcon =
  | 'presentation'
  | 'appWindow'
  | 'phone'
  | 'table'
  | 'chartColumn'
  | 'telescope'
  | 'gamepad'
  | 'sparkle'
  | 'attach'
  | 'brain'
  | 'edit'

interface ModeFacts {
  readonly icon: TaskModeIcon
  /** Added to what is sent. The agent reads it, so it is never translated. */
  readonly instruction: string
  readonly samplesVariant: 'cards' | 'rows' | 'own-work'
  readonly samples: readonly TaskSample[]
  /** Its samples can be done again with the person's own data. */
  readonly ownData?: boolean
}

/** The texts are read anew each time, in the language of that moment: don't spread a mode. */
export interface TaskMode extends ModeFacts {
  readonly id: string
  readonly chipLabel: string
  readonly chipNoun?: string
  readonly placeholder: string
}
export interface PillMode extends TaskMode {
  readonly pillLabel: string
}

type PillId =
  | 'slides'
  | 'website'
  | 'apps'
  | 'spreadsheet'
  | 'visualization'
  | 'wide-research'
  | 'games'

const textOf = (key: PlainTextKey<'chat'>): string => sharedTranslator('chat')(key)

const modeOf = (id: PillId | 'examples' | 'own-work', facts: ModeFacts): TaskMode => ({
  ...facts,
  id,
  get chipLabel() {
    return textOf(`taskModes.${id}.chipLabel`)
  },
  get placeholder() {
    return textOf(`taskModes.${id}.placeholder`)
  },
})

const pillMode = (id: PillId, facts: ModeFacts): PillMode => ({
  ...facts,
  id,
  get pillLabel() {
    return textOf(`taskModes.${id}.pillLabel`)
  },
  get chipLabel() {
    return textOf(`taskModes.${id}.chipLabel`)
  },
  get chipNoun() {
    return id === 'apps' || id === 'games' ? textOf(`taskModes.${id}.chipNoun`) : undefined
  },
  get placeholder() {
    return textOf(`taskModes.${id}.placeholder`)
  },
})

/** In the order of the pills. */
export const TASK_MODES: readonly PillMode[] = [
  pillMode('slides', {
    icon: 'presentation',
    instruction: 'Create a slide presentation.',
    samplesVariant: 'cards',
    samples: SLIDES,
    ownData: true,
  }),
  pillMode('website', {
    icon: 'appWindow',
    instruction: 'Build a website.',
    samplesVariant: 'rows',
    samples: WEBSITE,
  }),
  pillMode('apps', {
    icon: 'phone',
    instruction: 'Build an app.',
    samplesVariant: 'rows',
    samples: APPS,
  }),
  pillMode('spreadsheet', {
    icon: 'table',
    instruction: 'Create or analyze a spreadsheet.',
    samplesVariant: 'rows',
    samples: SPREADSHEET,
    ownData: true,
  }),
  pillMode('visualization', {
    icon: 'chartColumn',
    instruction: 'Create a data visualization.',
    samplesVariant: 'cards',
    samples: VISUALIZATION,
    ownData: true,
  }),
  pillMode('wide-research', {
    icon: 'telescope',
    instruction: 'Run wide research on this, breaking it into parallel subtasks.',
    samplesVariant: 'rows',
    samples: WIDE_RESEARCH,
    ownData: true,
  }),
  pillMode('games', {
    icon: 'gamepad',
    instruction: 'Create a playable game.',
    samplesVariant: 'rows',
    samples: GAMES,
  }),
]

const EXAMPLES: readonly TaskSample['label'][] = [
  'Classic snake game',
  'Neon falling blocks',
  'Show weekly sales activity via heatmap',
  'Build a habit tracker',
  'Build a quote or invoice generator',
  "Draft this week's update from last week's",
  'Review what is on my plate this week',
]

/** Shown when another part of the app asks for examples. */
export const EXAMPLES_MODE: TaskMode = modeOf('examples', {
  icon: 'sparkle',
  instruction: '',
  samplesVariant: 'rows',
  samples: EXAMPLES.flatMap(
    (label) =>
      TASK_MODES.flatMap(({ samples }) => samples).find((sample) => sample.label === label) ?? [],
  ),
})

/** Begins with something of the person's own. */
export const OWN_WORK_MODE: TaskMode = modeOf('own-work', {
  icon: 'attach',
  instruction: OWN_WORK_INSTRUCTION,
  samplesVariant: 'own-work',
  samples: OWN_WORK_JOBS,
})

/** As the person reads it, in their language. */
export function sampleLabel(sample: TaskSample): string {
  for (const { id, samples } of TASK_MODES) {
    const index = samples.indexOf(sample)
    // The catalogue has a label for each sample: the table's test holds them together.
    if (index >= 0) return textOf(`taskModes.${id}.samples.${index}` as PlainTextKey<'chat'>)
  }
  return sample.label
}

export const sampleUsesOwnData = (sample: TaskSample): boolean =>
  sample.ownData ?? TASK_MODES.find(({ samples }) => samples.includes(sample))?.ownData ?? false
