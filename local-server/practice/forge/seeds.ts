import { ORDER_PROJECT } from '../engine/sample'

/** What the practice GitHub has before anybody has been there. */
export interface Seed {
  /** With its owner. */
  readonly name: string
  readonly files: readonly (readonly [path: string, text: string])[]
}

const REVIEW_SKILL = `---
name: review
description: Read a change as a colleague would, before anybody else has to
---

Begin with the tests: they say what the change is for. Then read the whole file around each change,
not only its lines. Say what you would change and why, the most important first.
`

const RELEASE_SKILL = `---
name: release-notes
description: Tell customers what is new, in words that they use
---

Read all commits since the last release. Leave out what nobody outside will notice. One line each,
beginning with what people can do now.
`

const STYLE = `# How we write code

- A name says what a thing is for.
- A function does one thing.
- Whoever finds a fault writes the test that would have found it.
`

const MEND = `# Mend a fault

1. Write a test that fails.
2. Find the smallest change that mends it.
3. Run all tests, and say in one sentence what was wrong.
`

export const SEEDS: readonly Seed[] = [
  { name: 'nordlicht/practice-bakery', files: ORDER_PROJECT },
  {
    name: 'nordlicht/engineering-standards',
    files: [
      [
        'README.md',
        '# Engineering standards\n\nSkills and instructions for all of our projects.\n',
      ],
      ['skills/review/SKILL.md', REVIEW_SKILL],
      ['skills/release-notes/SKILL.md', RELEASE_SKILL],
      ['instructions/style.md', STYLE],
      ['workflows/mend-a-fault.md', MEND],
    ],
  },
]
