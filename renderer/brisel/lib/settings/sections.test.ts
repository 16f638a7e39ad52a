/*
 * Checks which sections of the settings exist for a given offer, and which one opens when somebody
 * asks for one. Both tables start from a full desktop and change only what a row is about, so a
 * section that goes missing can be put down to that change.
 */
import { expect, test } from 'vitest'
import { filterSettingsSections, shownSection, type SettingsOffer } from './sections'

const desktop: SettingsOffer = {
  isWeb: false,
  codeModeAvailable: true,
  codeModeEnabled: true,
  branding: false,
  mobileShell: false,
  account: true,
  connectors: true,
}
const ids = (offer: Partial<SettingsOffer>) =>
  filterSettingsSections({ ...desktop, ...offer }).map(({ id }) => id)

// Each row names only some sections that must be there or be absent, not the full list. The phone
// gets 'account' only because mobileShell goes with isWeb.
test.each([
  ['a desktop', {}, ['codingAgent', 'computers'], ['branding']],
  ['one without code', { codeModeAvailable: false }, ['account'], ['codingAgent', 'computers']],
  ['one with code switched off', { codeModeEnabled: false }, ['codingAgent'], ['computers']],
  ['whoever brands an organisation', { branding: true }, ['branding'], []],
  ['one without a hosted service', { account: false }, ['channels'], ['account', 'usage']],
  ['one that connects nothing', { connectors: false }, ['account'], ['channels']],
  ['a phone', { isWeb: true, mobileShell: true }, ['agent', 'account'], ['desktop', 'updates']],
])('%s has its sections', (_who, offer, there, missing) => {
  expect(ids(offer)).toEqual(expect.arrayContaining(there))
  for (const id of missing) expect(ids(offer)).not.toContain(id)
})

test('a hosted page lists four sections, in the order of the table', () => {
  // The offer has an account, yet 'account' is missing, as a web page without the mobile shell
  // does not list it.
  expect(ids({ isWeb: true })).toEqual(['agent', 'appearance', 'channels', 'usage'])
})

// Without code, 'codingAgent' is not listed: a wide window falls back to the first section and a
// narrow one to the list, which is null. 'branding' leads to 'appearance' at both widths.
test.each([
  ['what is there', 'usage', 'usage', 'usage'],
  ['the branding of others', 'branding', 'appearance', 'appearance'],
  ['what is not there', 'codingAgent', 'agent', null],
  ['nothing', null, 'agent', null],
] as const)('asking for %s leads somewhere', (_what, asked, wide, narrow) => {
  const sections = filterSettingsSections({ ...desktop, codeModeAvailable: false })
  expect(shownSection(asked, sections, false)).toBe(wide)
  expect(shownSection(asked, sections, true)).toBe(narrow)
})
