import { expect, test, vi } from 'vitest'
import { elementFor, selectorOf } from './anchor'

const element = (selector: string) => {
  const found = document.querySelector(selector)
  if (!found) throw new Error(`The page has no ${selector}`)
  return found
}

test('a comment stays with its element when the page is written anew', () => {
  vi.stubGlobal('CSS', { escape: String })
  document.body.innerHTML = '<main><p>Rye</p><p>Oats</p></main>'
  const selector = selectorOf(element('p:last-child'))
  const place = () => elementFor(selector)?.textContent
  // Others came before it.
  document.body.innerHTML = '<main><p>Spelt</p><p>Rye</p><p>Oats</p></main>'
  expect(place()).toBe('Oats')
  // Its own words changed.
  document.body.innerHTML = '<main><p>Rye</p><p>Oats and honey</p></main>'
  expect(place()).toBe('Oats and honey')
  document.body.innerHTML = '<main></main>'
  expect(place()).toBeUndefined()
})
