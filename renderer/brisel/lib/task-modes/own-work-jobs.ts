/** Ready jobs for something that the person brings. Label and prompt are the same sentence. */
import type { TaskSample } from './samples/types'

/**
 * The sentence doubles as the mark by which a sent message is recognised: own-work.ts looks for a
 * text that starts with the prompt. Rewording a job means that messages with the old sentence no
 * longer match it.
 */
const job = (sentence: string): TaskSample => ({ label: sentence, prompt: sentence })

/**
 * No sentence may be the beginning of another: the search takes the first job whose prompt starts
 * the text, so the shorter one could hide the longer and count its rest as the person's material.
 */
export const OWN_WORK_GROUPS = [
  {
    id: 'finance',
    jobs: [
      job('Turn these bank statements or invoices into one spreadsheet.'),
      job('Build the next monthly report from these numbers.'),
      job('Check these statements for errors or unusual items.'),
    ],
  },
  {
    id: 'sales',
    jobs: [
      job('Clean up this customer list and flag duplicates.'),
      job('Compare these two price lists and show what changed.'),
      job('Draft follow-up emails from these call notes.'),
    ],
  },
  {
    id: 'operations',
    jobs: [
      job('Turn these meeting notes into decisions and action items.'),
      job('Turn these notes into a one-page brief.'),
      job('Turn this process document into a step-by-step checklist.'),
    ],
  },
  {
    id: 'legal',
    jobs: [
      job('Summarize the key terms and risks in this contract.'),
      job('Summarize this report and pull out the numbers that matter.'),
      job('Read this page and tell me what matters for us.'),
    ],
  },
] as const

/**
 * The flat list that messages are matched against, in the order of the groups; the group ids are
 * not carried over.
 */
export const OWN_WORK_JOBS: readonly TaskSample[] = OWN_WORK_GROUPS.flatMap(({ jobs }) => jobs)

/** The first steps' way to begin without anything at hand. */
export const OWN_WORK_ONBOARDING_PROMPT =
  'Help me start with something real from my work. Ask me one question about what I am busy with this week, and offer two or three small examples of what you could take off my hands, so that I can simply pick one. Tell me that I can also add a file, paste notes or a link, or connect my Gmail, if that is easier than explaining. As soon as I answer, take the first useful step yourself and show me the result.'
