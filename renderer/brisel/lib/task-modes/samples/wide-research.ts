/*
 * Supplies the prompts for broad research and for everyday work on a person's own texts, as
 * constant data. The two groups behave differently once sent. A research prompt names its own
 * subject, such as heat pumps or solar parks, and is complete. The others are marked plain and
 * announce that something follows below, so the sent text is normally longer than the prompt and
 * may be rearranged; it is then recognised by its words instead of by an exact match.
 */
import type { TaskSample } from './types'

/**
 * Set plain on an entry exactly when its prompt cannot be answered without what the person adds.
 * If the flag were missing, a prompt with pasted notes would be treated as a text of the person's
 * own, as happens to a complete sample with one more word, and the mode's instruction would be
 * appended. Samples that take an example, such as the logistics firm or the project management
 * tool, need no flag. The label alone makes the slug, so its spelling may differ from the prompt:
 * 'Summarize' above, 'Summarise' below.
 */
export const WIDE_RESEARCH: readonly TaskSample[] = [
  {
    label: 'Conduct comprehensive market sizing analysis',
    prompt:
      'Estimate the market for workplace meal subscriptions in France, Germany, Spain and Italy. Work from the top (published market figures) and from the bottom (offices, employees, what they spend), compare the two results and explain the difference. Give a low, a likely and a high figure for today and for three years from now, with every assumption and source in one table.',
  },
  {
    label: 'Conduct deep competitor benchmarking study',
    prompt:
      'Compare ten tools for customer support by e-mail and chat, as a company with 15 support agents would choose them. For each: real price for 15 people, what is missing in the cheapest plan, languages, data location, what reviewers praise and what they complain about most. End with a shortlist of three, and when each is the right one.',
  },
  {
    label: 'Research emerging technology landscape',
    prompt:
      'Research what is new in batteries for buildings and which of it can be bought within two years. Cover at least five technologies with cost, lifetime, safety and the companies behind them, and tell results from announcements. Write it for a property manager with 40 buildings: what to do now, what to watch, what to ignore.',
  },
  {
    label: 'Conduct investment due diligence research',
    prompt:
      'Do the first research that an investor would want on a listed company: take the largest maker of heat pumps that you can find. Look at how it earns money, five years of figures, debt, competitors, lawsuits and what its critics say. Give me the case for it, the case against it and the questions I should ask next, each with its source. It is not advice, just the homework.',
  },
  {
    label: 'Research customer personas and journey maps',
    prompt:
      'Find out how small landlords (two to ten flats) choose and use software to manage their rentals. Read forums, reviews and surveys, and build three personas from what people really say, with quotes and links. For each, map the way from the first problem to a paid subscription and mark where most of them give up.',
  },
  {
    label: 'Summarize a document and draft my reply',
    prompt:
      "Summarise this document in five sentences and draft my reply. I'll paste or attach the document below and say what I want to achieve. Tell me what they ask of me and by when, and mark anything I should check before I send it.",
    plain: true,
  },
  {
    label: 'Choose a local model that fits my computer',
    prompt:
      "Choose a language model that I can run on my own computer. I'll add below how much memory it has, which graphics card and system, and what I want to use the model for. Compare three that fit, say how fast each will feel and what it can't do, and give me the steps to install your first choice.",
    plain: true,
  },
  {
    label: 'Review what is on my plate this week',
    prompt:
      "Review what is on my plate this week. I'll paste my to-do list, my calendar and anything that worries me below. Sort it into what only I can do, what can wait and what somebody else could take, find clashes, and suggest a plan for each day with room for surprises.",
    plain: true,
  },
  {
    label: 'Research a prospect and draft outreach',
    prompt:
      'Research a company that I want to win as a customer and draft the first message. Take a regional logistics firm with about 300 employees as the example: what it does, what changed there in the last year, who decides on software, and a problem that our route planning could solve. Write an e-mail of at most 120 words that shows I did my homework, and a short second one for the week after.',
  },
  {
    label: 'Coach me on a deal from a call transcript',
    prompt:
      "Coach me on this deal from the transcript of my sales call. I'll paste the transcript below. Tell me what the customer really needs, which questions I missed, where I talked too much, and how likely the deal is and why. Then write the follow-up e-mail and three questions for the next call.",
    plain: true,
  },
  {
    label: 'Turn meeting notes into action items',
    prompt:
      "Turn these meeting notes into action items. I'll paste the notes below. List decisions first, then each task with its owner and due date, and mark those that have none. End with open questions and a short message that I can send to everybody who was there.",
    plain: true,
  },
  {
    label: "Map a competitor's go-to-market",
    prompt:
      'Work out how a competitor wins its customers. Take a well-known project management tool for small teams as the example: whom it speaks to, its prices and what changed in them, its adverts, partners, content and open jobs, and what customers say about how they found it. Show what works for them and which two ideas a company of our size (20 people) could use.',
  },
  {
    label: 'Make a study guide from course material',
    prompt:
      "Make a study guide from this course material. I'll attach slides or paste notes below. Explain the main ideas simply and in a sensible order, show how they belong together, and add a one-page summary, 20 questions with answers and a plan for repeating them over two weeks.",
    plain: true,
  },
  {
    label: 'Build a ranked lead list',
    prompt:
      "Build a list of 30 companies that could buy our service: we clean solar panels for businesses in the south of Spain. Find companies with large roofs or solar parks, with town, size, website, a public contact and the reason they fit. Rank them by how likely they are to need us soon, and leave out any that you can't confirm.",
  },
]
