/*
 * Supplies the prompts for slide decks as constant data. Most bring their own figures or have them
 * researched, so they can be sent untouched; the weekly update is the exception and expects pasted
 * text. That difference is what the plain flag records, and it decides how a changed text is still
 * recognised as the sample.
 */
import type { TaskSample } from './types'

/**
 * Order matters here: the tests take index 0 of the slides as the sample that is complete and
 * index 4 as the plain one, so an entry put in between breaks them. The sales figures are chosen
 * to leave something to discuss: together they make 1,227k of 1,230k, so three regions above
 * target nearly hide South, which reaches about 84 percent of its own.
 */
export const SLIDES: readonly TaskSample[] = [
  {
    label: 'Build quarterly sales performance dashboard',
    prompt:
      "Make a six-slide deck on this quarter's sales for our leadership meeting. Show revenue against target by region, the largest deals, next quarter's pipeline and the two points that need a decision. Use these numbers until I replace them: North 412k of 400k, South 268k of 320k, West 351k of 330k, Online 196k of 180k. Write each slide's conclusion as its title.",
  },
  {
    label: 'Analyze competitor landscape and positioning',
    prompt:
      'Make an eight-slide deck that compares us with our closest competitors. We sell scheduling software to dental practices: find three real vendors in that market and compare prices, features, customers and reviews. End with where we are stronger, where we are weaker and what to say in a sales call. Name the source of every fact.',
  },
  {
    label: 'Automate weekly team status reporting',
    prompt:
      'Make a weekly status deck that I can refill every Friday in ten minutes. One slide each for what we finished, what comes next, what is blocked, and the three numbers we watch: open tickets, first reply time and customer satisfaction. Fill it with a sample week of a support team of six, and tell me in one list what to send you each week.',
  },
  {
    label: 'Research market opportunity for product launch',
    prompt:
      'Research whether a refillable cleaning-tablet brand has room in Germany and the Netherlands, and put the answer into a ten-slide deck. Cover market size and growth, who buys, the brands already there with their prices, and the ways to reach shops. Close with a clear recommendation, its biggest risk and a cheap test we could run within a month.',
  },
  {
    label: "Draft this week's update from last week's",
    prompt:
      "Draft this week's team update from last week's. I'll paste last week's update and my notes for this week below. Keep its order and tone, move finished work to the top, and mark every number that my notes don't give. Put it on slides, one for each section.",
    plain: true,
  },
  {
    label: 'Turn a report into a presentation',
    prompt:
      "Turn a long report into a ten-slide presentation for people who haven't read it. Begin with the one thing they should remember, give each slide one message and one figure, and put the details into the speaker notes. I'll attach the report; if there is none yet, take a recent public report on remote work, so that I can see how it looks.",
  },
]
