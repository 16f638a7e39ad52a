/*
 * Runs useFirstSend with a made-up sendTo that waits for files, and checks which page's message
 * goes out. Three pages are opened one after another on the same kept first message: one is left,
 * one fails, one is left but still sends. The sent array, shared by them, shows who got through.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { createStore } from '../../../lib/store'
import { firstSends, keepFirstSend } from './first-sends'
import type { SideSession } from './side/session'
import { useFirstSend } from './use-send'

/** A page of the comparison, whose files need until `arrive` to be there, or to fail. */
function openPage(sent: string[], name: string) {
  const arrival = createStore<boolean | null>(null)
  const files = new Promise<boolean>((resolve) => {
    // Settles on the first value set: true means the files are there, false that they failed.
    arrival.subscribe(() => resolve(arrival.get() === true))
  })
  const state = createStore({ task: null as unknown })
  const session = { state } as unknown as SideSession
  // Both sides share one state, so a single set makes both tasks present.
  const sessions = { a: session, b: session }
  const page = renderHook(() =>
    useFirstSend('c1', sessions, async (text, _, { isWanted = () => true } = {}) => {
      const areThere = await files
      if (!areThere || !isWanted()) return false
      sent.push(`${name}: ${text}`)
      return true
    }),
  )
  act(() => state.set({ task: {} }))
  return { ...page, arrive: arrival.set }
}

test('the first message of a comparison goes out once, whichever page of it is open by then', async () => {
  const sent: string[] = []
  keepFirstSend({ comparisonId: 'c1', text: 'Compare', files: [] })
  const left = openPage(sent, 'left')
  left.unmount()
  const failing = openPage(sent, 'failing')
  left.arrive(true)
  failing.arrive(false)
  await waitFor(() => expect(failing.result.current.state).toBe('firstFailed'))
  failing.unmount()
  // The left page's files did arrive, but the failing page had taken the message over by then.
  expect(sent).toEqual([])

  const last = openPage(sent, 'last')
  expect(last.result.current.state).toBe('sending')
  last.unmount()
  last.arrive(true)
  await waitFor(() => expect(firstSends.get()).toEqual([]))
  expect(sent).toEqual(['last: Compare'])
})
