/*
 * Supplies the prompts for spreadsheets as constant data. Two kinds of sample that mention the
 * person's file stand side by side. Cleaning up a sheet and reading a bank statement name a
 * substitute to use when nothing is attached, so they work without any material. The contract
 * sample has no substitute and is therefore marked plain: its prompt is only the beginning of what
 * will be sent.
 */
import type { TaskSample } from './types'

/**
 * Figures inside a prompt should give a sensible result when they are changed. In the investment
 * sample 390,000 comes back on 250,000: the rate of return is just under 16 percent, the net
 * present value at 8 percent is about 57,000, and the money is back after roughly 3.4 years, since
 * 215,000 has returned by the end of year three and 35,000 of the next 85,000 is still needed.
 * Smaller returns could leave the table of lower incomes with nothing useful to show.
 */
export const SPREADSHEET: readonly TaskSample[] = [
  {
    label: 'Track project tasks across lifecycle elegantly',
    prompt:
      'Make a spreadsheet that tracks the tasks of a project from idea to done. Columns for phase, owner, start, due date, status and what it waits for; late tasks stand out, and a summary counts open tasks by phase and person. Fill it with 25 tasks for the launch of a customer portal. It must stay easy to change by hand.',
  },
  {
    label: 'Compile a North America AI conference calendar',
    prompt:
      'Compile a spreadsheet of AI conferences in the United States, Canada and Mexico over the next twelve months. For each: name, dates, city, who should go, the price of a ticket, deadlines for talks and early tickets, and the official link. Sort it by date, leave unknown fields empty rather than guess, and mark the five that suit a small product team best.',
  },
  {
    label: 'Create acquisition due diligence checklist',
    prompt:
      'Create a due diligence checklist for buying a software company with 30 employees. Group it by finance, legal, customers, product, people and security; give each item the document to ask for, why it matters, a priority and columns for owner and status. Add a sheet that shows how much of each group is done and every open item that could stop the deal.',
  },
  {
    label: 'Compare top VLM models using Hugging Face data',
    prompt:
      'Compare the ten most downloaded vision-language models on Hugging Face in one spreadsheet. Give size, licence, downloads, last update, published results on two common benchmarks and the memory that each needs, with a link for every row. Recommend one for reading scanned invoices on a single graphics card with 24 GB.',
  },
  {
    label: 'Calculate IRR for investment cash flows',
    prompt:
      'Build a spreadsheet that calculates the internal rate of return of an investment. Start with 250,000 paid now and 60,000, 75,000, 80,000, 85,000 and 90,000 coming back over five years. Add the net present value at 8 percent, the payback time, and a table of how the result moves when income is 10 or 20 percent lower. Use live formulas and explain the inputs.',
  },
  {
    label: 'Clean up my spreadsheet and chart it',
    prompt:
      "Clean up my spreadsheet and chart what matters in it. Make dates and numbers uniform, remove duplicates and empty rows, and keep the original on a sheet of its own with a list of everything you changed. Then add a summary and one chart that answers the most likely question. I'll attach the file; without one, show it on a messy sales list that you make up.",
  },
  {
    label: 'Pull key terms out of a contract',
    prompt:
      "Pull the key terms out of this contract into a spreadsheet. I'll attach or paste the contract below. One row for each term: what it says in a sentence, the clause it stands in, dates and amounts, and whether we have to act. Put deadlines for cancelling on top and mark anything unusual.",
    plain: true,
  },
  {
    label: 'Turn a bank statement into a spreadsheet',
    prompt:
      "Turn a bank statement into a spreadsheet with date, payee, purpose, amount and category. Check that the entries add up to the closing balance and tell me if they don't. Add totals by category and a list of payments that come back every month. I'll attach the statement; without one, show it on a sample month of a small café.",
  },
]
