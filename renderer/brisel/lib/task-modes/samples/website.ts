/*
 * Supplies the prompts for websites as constant data. Each one names a concrete business or
 * occasion and gives enough detail to build from, so it can be sent without additions and no flag
 * is set. Only the texts matter to the rest of the program: the prompt recognises a sent message,
 * and the label yields the id.
 */
import type { TaskSample } from './types'

/**
 * No prompt may be the beginning of another, because a sent text could then start with two samples
 * at once. Many entries here open with 'Build a', so the risk is real: a new prompt that read just
 * 'Build a dashboard website' would also begin the hotel sample, and the test of the prompts would
 * find two matches instead of one. Labels may share their first words freely, as long as the whole
 * label gives a different slug within this mode.
 */
export const WEBSITE: readonly TaskSample[] = [
  {
    label: 'Build an online store for a small business',
    prompt:
      'Build an online store for a small coffee roastery. It needs a start page, nine products with filters for roast and origin, a page for each product, and a cart that adds up prices and shipping (free from 40 euros). Make up the coffees and their tasting notes. It should feel warm and work well on a phone.',
  },
  {
    label: 'Build a landing page for a product launch',
    prompt:
      'Build a landing page for the launch of Tidepool, an app that turns meeting recordings into to-do lists. Open with one clear promise, show in three steps how it works, answer the five questions that a careful buyer asks, and end with a form for the waiting list that checks the address. Keep the text short and the page fast.',
  },
  {
    label: 'Build a dashboard website',
    prompt:
      "Build a dashboard website for the manager of a hotel with 48 rooms. Show today's arrivals and departures, occupancy and average rate for the last 30 days, and rooms that need cleaning or repair. Let me change the period and click a room for its details. Fill it with believable sample data.",
  },
  {
    label: 'Build a portfolio website',
    prompt:
      'Build a portfolio website for an interior architect. Show six projects with a large picture, place, year and size, a page that tells the story of each, a short biography and a way to get in touch. Let the work speak: much white space, quiet type, no effects that get in the way.',
  },
  {
    label: 'Build a company blog',
    prompt:
      "Build a blog for a company that repairs bicycles for other companies' staff. Write three first posts of about 300 words: what a service visit looks like, how often a work bike needs care, and what we learnt from 1,000 repairs. Add an overview with topics, reading times and a search.",
  },
  {
    label: 'Build a project status page',
    prompt:
      'Build a status page for our office move, for 80 colleagues who want to know what happens when. Show the date of the move, a timeline with what is done, what is late and who is responsible, the answers to common questions, and a list of what everybody has to pack by Friday. Use sample dates for the next eight weeks.',
  },
  {
    label: 'Build a team offsite invitation page',
    prompt:
      "Build an invitation page for our team's offsite: two days at a lake house in September, 18 people. Include the programme by the hour, how to get there by train, what to bring, and a form for diets, allergies and room wishes that shows a summary I can copy. Make people look forward to it.",
  },
  {
    label: 'Build a feature announcement page',
    prompt:
      'Build a page that announces one new feature: our invoicing app now matches bank payments to invoices by itself. Show the work before and after, a small example that people can click through, which plans include it and how to switch it on. Write for bookkeepers who are short of time.',
  },
]
