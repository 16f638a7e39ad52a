// What the window asks where a view has nothing to show.

/** @import { Question } from './calls' */

/**
 * Covers a view until it loads. Answers the id of the person's choice, or null where it loaded first.
 * @param {ControlledFrame} view
 * @param {Question} question
 * @returns {Promise<string | null>}
 */
export function askInPlace(view, { title, text, choices }) {
  const panel = document.createElement('section')
  panel.className = 'question'
  panel.setAttribute('role', 'alertdialog')
  panel.ariaLabel = title
  const heading = document.createElement('h1')
  heading.textContent = title
  const words = document.createElement('p')
  words.textContent = text
  const row = document.createElement('div')
  return new Promise((resolve) => {
    const buttons = choices.map(({ id, label }) => {
      const button = document.createElement('button')
      button.textContent = label
      button.addEventListener('click', () => {
        for (const one of buttons) one.disabled = true
        resolve(id)
      })
      return button
    })
    row.append(...buttons)
    panel.append(heading, words, row)
    view.after(panel)
    buttons[0]?.focus()
    view.addEventListener(
      'loadcommit',
      () => {
        panel.remove()
        resolve(null)
        view.focus()
      },
      { once: true },
    )
  })
}
