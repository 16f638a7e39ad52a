import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '../../../lib/i18n/english'
import { readSchedule } from '../../lib/schedules/schedule'
import { schedules } from '../data/schedules'
import { markReviewed, reviewedAutoPauses, unseenAutoPauses, watchAutoPauses } from './auto-pauses'

const shown: string[] = []
class Shown extends EventTarget {
  static permission: NotificationPermission = 'default'
  constructor(_title: string, { body = '' }: NotificationOptions) {
    super()
    shown.push(body)
  }
}
const paused = (autoPausedAt: string) =>
  readSchedule({ id: 's', title: 'Digest', state: 'auto_paused', autoPausedAt })
let end = () => {}

beforeEach(() => {
  vi.stubGlobal('Notification', Shown)
  end = watchAutoPauses()
})
afterEach(() => {
  end()
  vi.unstubAllGlobals()
})

test('each pause is told once, as soon as the person allows it, and is new until it was looked at', () => {
  const first = paused('2026-01-01')
  schedules.set([first])
  expect(shown).toEqual([])
  Shown.permission = 'granted'
  schedules.set([paused('2026-01-01')])
  schedules.set([paused('2026-01-01')])
  expect(shown).toEqual(['“Digest” failed several runs in a row and was paused. Click to review.'])

  const unseen = () => unseenAutoPauses(schedules.get(), reviewedAutoPauses.get()).length
  expect(unseen()).toBe(1)
  markReviewed(first)
  expect(unseen()).toBe(0)

  Shown.permission = 'denied'
  schedules.set([paused('2026-02-02')])
  expect(unseen()).toBe(1)
  Shown.permission = 'granted'
  schedules.set([paused('2026-02-02')])
  expect(shown).toHaveLength(1)
})
