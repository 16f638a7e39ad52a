/*
 * Holds the app-building samples as constant data, plus the opening words by which a request for a
 * habit tracker is recognised. Nothing runs here beyond filling one template string when the
 * module loads. A sent message is later compared with prompt texts in classifyStartKind and
 * checklistStepsOf, so the wording of a prompt also serves as a key. The label has a second job
 * too: exampleSlug turns it into the id under which the example is counted.
 */
import type { TaskSample } from './types'

/** Also the example that the first steps offer. */
export const HABIT_TRACKER_START = 'Build me a habit tracker'

/**
 * The last prompt is built from HABIT_TRACKER_START so that the two cannot drift apart: sent
 * unchanged it counts with 0 added characters, while 'Build me a habit tracker in green' shares
 * only the opening and gets null. The fixed id 'build-a-habit-tracker' in classifyStartKind has to
 * equal the slug of this sample's label, or one example would be counted under two ids. The
 * invoice sample sets ownData itself, since without the flag the mode decides; the tests expect
 * true for it and false for the habit tracker.
 */
export const APPS: readonly TaskSample[] = [
  {
    label: 'Build employee onboarding workflow app',
    prompt:
      'Build an app that guides new colleagues through their first 30 days. HR picks a role and a start date and gets a checklist with due dates for the newcomer, the manager and IT. Show who is behind, and let people tick off steps and leave notes. Start with templates for a developer, a sales person and an office manager.',
  },
  {
    label: 'Build expense reporting and approval app',
    prompt:
      'Build an app for expense reports. Staff enter date, purpose, amount, currency and category and attach a receipt; a manager approves or sends back with a reason. Mark entries above 75 euros without a receipt and possible duplicates. Show totals by month and person, and export a table for accounting. Add a dozen sample entries.',
  },
  {
    label: 'Build fitness tracking app with check-ins',
    prompt:
      "Build a fitness app for a team challenge at work. People check in once a day with minutes of movement and how they feel; the app shows their streak, the last four weeks and the team's common goal of 5,000 minutes a month. Keep it friendly: no ranking of single people. Include sample data for eight colleagues.",
  },
  {
    label: 'Build study planning and progress tool',
    prompt:
      'Build a tool that plans the learning for a certificate beside a full-time job. I enter the exam date, the topics with their size, and the hours I have each weekday; it spreads the topics over the weeks, leaves time to repeat, and plans anew when I miss a day. Show what to do today first. Use a project management exam in ten weeks as the example.',
  },
  {
    label: 'Build customer feedback collection app',
    prompt:
      'Build an app that collects and sorts customer feedback. Customers rate from 1 to 5 and write a sentence; I see the entries by topic, the average for each week and everything that waits for a reply. Let me set a topic and a status by hand. Fill it with 40 believable entries for a meal delivery service.',
  },
  {
    label: 'Build a quote or invoice generator',
    prompt:
      'Build a generator for quotes and invoices for a small design studio. I choose a customer, add lines with hours or pieces, and get totals with VAT, a running number and a date for payment; a quote turns into an invoice with one click. It must print cleanly on one A4 page. Start with two customers and four services that I can change.',
    ownData: true,
  },
  {
    label: 'Explain an error and suggest a fix',
    prompt:
      "Explain this error message in plain words and suggest a fix. I'll paste the message and, if I have it, the code around it below. Tell me what most likely causes it, the smallest change that solves it, and how to check that it is gone.",
    plain: true,
  },
  {
    label: 'Build a habit tracker',
    prompt: `${HABIT_TRACKER_START} that I'll want to open every day. Let me add habits with an icon and the days on which they count, tick them off with one click, and see my streaks and the last twelve weeks at a glance. Start with three sample habits and a few weeks of history, and keep what I enter when I close it.`,
  },
]
