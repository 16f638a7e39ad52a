/*
 * Writes one very long markdown answer at a steady rate. The builders each give the lines of one
 * block, `longAnswer` strings them together week by week, and the scenario sends as many lines as
 * the clock allows at each tick. At 200 lines a second, 3000 take 15 seconds at normal speed.
 */
import type { Scenario } from './director'

const LINES = 3000
const EVENTS_PER_S = 200
const TICK_MS = 20

/**
 * The empty line at the end, here and in the other builders, separates the block from the next.
 */
const paragraph = (at: number): readonly string[] => [
  `Churn rose on **one plan** only in week ${at}. Team lost \`${at % 9}.1 %\` of its customers, against 2.3\u00a0% in an [average month](https://example.org/${at}) before the change.`,
  '',
]
const list = (at: number): readonly string[] => [
  ...Array.from(
    { length: 8 },
    (_, item) => `- Point ${at}.${item}: of 45 notes, 31 name the *minimum*.`,
  ),
  '',
]
const code = (at: number): readonly string[] => [
  '```python',
  `# week ${at}, one row per plan`,
  ...Array.from(
    { length: 12 },
    (_, line) => `rate_${line} = july.groupby("plan_${at}").sum() / ${line}`,
  ),
  'for plan, share in rate.items():',
  '    print(f"{plan:<8} {share:.1%}")',
  '```',
  '',
]
const table = (at: number): readonly string[] => [
  '| Plan | Customers | Before | Change |',
  '|---|---|---|---|',
  ...Array.from(
    { length: 12 },
    (_, row) => `| Plan ${at}.${row} | ${row * 97} | 3.${row} % | +0.${row} |`,
  ),
  '',
]

/**
 * Outlives a single answer: a week has 48 lines, so the first answer uses weeks 1 to 63 and the
 * next begins at 64.
 */
let week = 0

/** As agents write them: prose, lists, code and tables by turns. No two answers are alike. */
export function longAnswer(): readonly string[] {
  const lines: string[] = []
  while (lines.length < LINES) {
    week += 1
    lines.push(`## Week ${week}`, '', ...paragraph(week), ...list(week), ...paragraph(week))
    lines.push(...code(week), ...table(week))
  }
  // Whole weeks overshoot, 63 * 48 being 3024, so the rest is cut off.
  return lines.slice(0, LINES)
}

/** What agents write at their longest, as fast as fast models do: a trial for the page. */
export const report: Scenario = {
  name: 'report',
  shows: `writes ${LINES.toLocaleString('en')} lines with code and tables in a quarter of a minute`,
  async play({ pause, elapsedMs, stage }) {
    const lines = longAnswer()
    for (let sent = 0; sent < lines.length;) {
      await pause(TICK_MS)
      // Reckoned from the time elapsed and not from the number of ticks, so a late timer is made
      // up for by more lines at once.
      const due = Math.min(lines.length, (elapsedMs() / 1000) * EVENTS_PER_S)
      for (; sent < due; sent += 1) stage.write(`${lines[sent]}\n`)
    }
  },
}
