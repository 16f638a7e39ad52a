/*
 * Pins down how services are grouped, named and found, with one small catalogue for both tests.
 */
import { expect, test } from 'vitest'
import { sharedTranslator } from '../../../../lib/i18n'
import { categoryLabel, findConnectors, groupConnectorsByCategory } from './categories'

/**
 * Neither the categories nor the labels stand in order here, so the sorting has work to do. The
 * last entry has no label and no category.
 */
const CATALOGUE = [
  { id: 'wiki', label: 'Wiki', category: 'own-things' },
  { id: 'mail', label: 'Mailbox', category: 'communication', aliases: ['post'] },
  { id: 'deals', label: 'Deals', category: 'crm' },
  { id: 'chat', label: 'Chat', category: 'communication' },
  { id: 'rest' },
]

test('services stand in the order of their categories, those that nobody knows last', () => {
  const groups = groupConnectorsByCategory(CATALOGUE)
  expect(groups.map(([category, entries]) => [category, ...entries.map(({ id }) => id)])).toEqual([
    ['crm', 'deals'],
    ['communication', 'chat', 'mail'],
    ['other', 'rest'],
    ['own-things', 'wiki'],
  ])
  const t = sharedTranslator('library')
  expect(['crm', 'own-things', 'other'].map((code) => categoryLabel(code, t))).toEqual([
    'CRM',
    'Own Things',
    'Other',
  ])
})

test('a service is found by its other names, too', () => {
  // The leading space and the capitals must not matter; 'post' occurs in the aliases alone.
  expect(findConnectors(CATALOGUE, ' POST').map(({ id }) => id)).toEqual(['mail'])
})
