/** What people find in the gallery of examples: each is named after the message that it began with. */
import habitTracker from './pictures/habit-tracker.svg?raw'
import fallingBlocks from './pictures/falling-blocks.svg?raw'
import invoices from './pictures/invoices.svg?raw'
import onlineStore from './pictures/online-store.svg?raw'
import salesHeatmap from './pictures/sales-heatmap.svg?raw'
import snake from './pictures/snake.svg?raw'
import studyGuide from './pictures/study-guide.svg?raw'
import weeklyUpdate from './pictures/weekly-update.svg?raw'

/**
 * The keys are the file names without '.svg'. They must match the names given to madeOf below, or
 * the gallery asks for a picture that is not found.
 */
export const PICTURES: Readonly<Record<string, string>> = {
  'habit-tracker': habitTracker,
  'falling-blocks': fallingBlocks,
  invoices,
  'online-store': onlineStore,
  'sales-heatmap': salesHeatmap,
  snake,
  'study-guide': studyGuide,
  'weekly-update': weeklyUpdate,
}

/**
 * One block of an answer, as running text.
 */
const said = (text: string) => ({ type: 'paragraph', text })
/**
 * One block of an answer, as a list of points without numbers.
 */
const listed = (...items: readonly string[]) => ({ type: 'list', ordered: false, items })

/**
 * The fields that each example ends with. For 'snake' the thumbnail and the example both become
 * 'snake.svg', which the gallery route looks up as 'snake'.
 */
const madeOf = (picture: string, seconds: number) => ({
  thumbnail: `${picture}.svg`,
  example: { src: `${picture}.svg` },
  run: { model: 'Verdile Ruv', seconds },
})

/**
 * An example that needs something from the person starts with 'fill' and says in 'needs' what it
 * is. The others start with 'send'. Keep the two fields in step when adding one. An answer and a
 * sample input are optional, and the href of the sample must be a file name that the gallery route
 * knows.
 */
export const EXAMPLES = [
  {
    id: 'show-weekly-sales-activity-via-heatmap',
    mode: 'visualization',
    title: 'Show weekly sales activity via heatmap',
    description: 'Twelve weeks of a garden centre, hour by hour, and what they mean for the staff.',
    badge: 'Chart',
    category: 'Charts',
    needs: 'a list of sales',
    start: 'fill',
    answer: {
      blocks: [
        said('Three hours bring an eighth of the week.'),
        listed(
          'Busiest: Saturday at eleven and twelve, Sunday at twelve.',
          'Quietest: weekdays before ten, and Tuesday at three.',
          'One person more on Saturday costs less than the queue does.',
        ),
      ],
    },
    sampleInput: { name: 'garden-centre.csv', href: 'garden-centre.csv' },
    ...madeOf('sales-heatmap', 170),
  },
  {
    id: 'build-an-online-store-for-a-small-business',
    mode: 'website',
    title: 'Build an online store for a small business',
    description: 'A coffee roastery with nine coffees and a cart that knows the shipping.',
    badge: 'Website',
    category: 'Websites',
    start: 'send',
    answer: {
      blocks: [said('A shop that works on a phone. Shipping is 4.90, and free from 40 euros on.')],
      draft: {
        label: 'For the shop window',
        text: 'Roasted on Tuesday, gone by Sunday.\nNine coffees, one small room.',
      },
    },
    ...madeOf('online-store', 340),
  },
  {
    id: 'build-a-habit-tracker',
    mode: 'apps',
    title: 'Build a habit tracker',
    description: 'Five habits, a month at a glance, and no reproach for a day that was missed.',
    badge: 'App',
    category: 'Websites',
    start: 'send',
    ...madeOf('habit-tracker', 250),
  },
  {
    id: 'build-a-quote-or-invoice-generator',
    mode: 'apps',
    title: 'Build a quote or invoice generator',
    description: 'Numbers that count themselves, and a page that prints as it looks.',
    badge: 'App',
    category: 'Websites',
    start: 'send',
    ...madeOf('invoices', 290),
  },
  {
    id: 'draft-this-week-s-update-from-last-week-s',
    mode: 'slides',
    title: 'Draft this week’s update from last week’s',
    description: 'Three slides: what moved, what did not, and what is needed from others.',
    badge: 'Slides',
    category: 'Documents',
    needs: 'last week’s update',
    start: 'fill',
    ...madeOf('weekly-update', 130),
  },
  {
    id: 'make-a-study-guide-from-course-material',
    mode: 'wide-research',
    title: 'Make a study guide from course material',
    description: 'Six chapters of biology on two pages, with questions for each evening.',
    badge: 'Document',
    category: 'Documents',
    needs: 'your course material',
    start: 'fill',
    ...madeOf('study-guide', 240),
  },
  {
    id: 'neon-falling-blocks',
    mode: 'games',
    title: 'Neon falling blocks',
    description: 'Keys, touch and a high score, in one file.',
    badge: 'Game',
    category: 'Games',
    start: 'send',
    ...madeOf('falling-blocks', 190),
  },
  {
    id: 'classic-snake-game',
    mode: 'games',
    title: 'Classic snake game',
    description: 'It grows, it speeds up, and it remembers who was best.',
    badge: 'Game',
    category: 'Games',
    start: 'send',
    ...madeOf('snake', 110),
  },
]

/**
 * These are ids of entries above. They are plain strings, so the compiler does not notice when an
 * entry is renamed and its id here is not.
 */
const START_HERE = [
  'draft-this-week-s-update-from-last-week-s',
  'make-a-study-guide-from-course-material',
  'neon-falling-blocks',
]

/**
 * What the gallery route sends as 'manifest.json'. Its strings pass through the translation there,
 * while numbers stay as they are.
 */
export const MANIFEST = { version: 1, entries: EXAMPLES, sections: [], startHere: START_HERE }

/**
 * The order matters: the sales below take the places after 4, Saturday and Sunday, for the
 * weekend.
 */
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
/**
 * Ten hours for each of seven days give 70 rows under the heading. The noon formula below suits
 * this range: an hour after 18 would make it negative.
 */
const HOURS = [9, 10, 11, 12, 13, 14, 15, 16, 17, 18]

/** Most come at the weekend, and at noon. */
export const SAMPLE_SALES = [
  'day,hour,sales',
  ...DAYS.flatMap((day, at) =>
    HOURS.map((hour) => {
      // Falls by one for each hour away from twelve: 3 at nine, 6 at twelve, 0 at eighteen. Twelve
      // o'clock gives 6 * 9 = 54 sales on Saturday and 6 * 2 = 12 on Monday. At eighteen the
      // product is 0 on each day, and the floor of 2 keeps the row from being empty.
      const noon = 6 - Math.abs(hour - 12)
      return `${day},${hour},${Math.max(2, noon * (at > 4 ? 9 : 2))}`
    }),
  ),
].join('\n')
