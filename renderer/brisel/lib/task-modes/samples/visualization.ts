/*
 * Supplies the prompts for charts, maps and diagrams as constant data. Where a prompt needs
 * numbers, it asks for made-up ones that can be replaced later or has them researched, so no entry
 * depends on an upload. For that reason none is marked plain, although several invite the person
 * to bring real figures.
 */
import type { TaskSample } from './types'

/**
 * No entry sets ownData, yet the tests expect the heatmap to count as usable with own data: the
 * answer comes from the mode when the flag is absent. Set the flag here only for a sample that has
 * to differ from its mode. One label begins like a label of the slides, 'Analyze competitor
 * landscape', which is why a slug is looked up together with the id of its mode.
 */
export const VISUALIZATION: readonly TaskSample[] = [
  {
    label: 'Show weekly sales activity via heatmap',
    prompt:
      'Show when our shop sells most, as a heatmap with weekdays across and opening hours (9 to 20) down. Make up twelve believable weeks of a garden centre until I give you our own numbers. Point out the three busiest and the three quietest times, and say what that means for the staff plan.',
  },
  {
    label: 'Generate customer churn analysis and insights',
    prompt:
      'Analyse why customers of a subscription service leave, and show it in no more than four charts. Make up 500 customers with plan, length of stay, support contacts, last use and reason for leaving, until I upload ours. Tell me which customers are at risk now, what most of those who left had in common, and the one step that would keep the most of them.',
  },
  {
    label: 'Track monthly KPIs across departments',
    prompt:
      'Make a one-page view of our monthly figures for sales, support, product and HR, three for each department. Show this month, the change from last month, the target and a small line for the year. Put what is off target first. Use sample figures of a company with 120 people that I can replace in one table.',
  },
  {
    label: 'Analyze competitor landscape across market segments',
    prompt:
      'Draw a map of the competitors in the European market for electric cargo bikes: price across, load up, one mark for each maker, coloured by who they sell to. Research at least twelve real models with their prices and sources. Show me the gaps, and say which of them could be worth entering.',
  },
  {
    label: 'Build a project rollout timeline',
    prompt:
      "Draw the timeline for rolling out new accounting software at five sites within six months. Show preparation, moving the data, training, going live and support for each site, what depends on what, and the two weeks at year's end when nothing may change. Mark the path that decides the end date. It should be readable on one printed page.",
  },
  {
    label: 'Map a process as a diagram',
    prompt:
      'Map how a customer complaint moves through our company as a diagram with one lane each for customer, support, warehouse and accounting. Complaints come by mail or phone, support decides between repair, exchange and refund, and anything above 200 euros needs a manager. Mark where people wait longest, and suggest two steps we could drop.',
  },
]
