/*
 * Checks the mark's drawing as plain strings at chosen times, and the component by the frames it
 * requests. No real time has to pass, because the drawing depends only on its arguments.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { drawOrbit } from './drawing'
import { OrbitMark } from './OrbitMark'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const PERIOD = 1400
/**
 * The radius 1.4 picks the dot out from the other circles.
 */
const dot = /<circle cx="([\d.]+)" cy="([\d.]+)" r="1.4"/

test('at work the dot goes round once in a period, clockwise', () => {
  // At a quarter the angle is 90 degrees, and y is 12 + 8.5 = 20.50. As y grows downwards, that is
  // clockwise.
  const places = [0, 0.25, 0.5, 1].map((share) =>
    dot.exec(drawOrbit('thinking', share * PERIOD, PERIOD))?.slice(1),
  )
  expect(places).toEqual([
    ['20.50', '12.00'],
    ['12.00', '20.50'],
    ['3.50', '12.00'],
    ['20.50', '12.00'],
  ])
})

test('at work the figure goes through four shapes, each fully there in its middle', () => {
  // Four shapes share 4800 ms, 1200 each, so 600 is the first middle. The pulse is 1 there, which
  // gives the ring its radius of 1.4 + 1 = 2.400.
  const middles = [600, 1800, 3000, 4200].map((elapsed) => drawOrbit('thinking', elapsed, PERIOD))
  const marks = ['M-3.5,6 L0,-6', 'M5,20 L12,7.88 L19,20 Z', 'r="2.400"', 'M3.5,8 L12,3']
  middles.forEach((picture, shape) => {
    expect(marks.map((mark) => picture.includes(mark))).toEqual(marks.map((_, at) => at === shape))
  })
})

test('a state without a picture of its own is the faint ring alone', () => {
  expect(drawOrbit('lost', 0, PERIOD)).toBe(drawOrbit('idle', 0, PERIOD))
  expect(drawOrbit('idle', 0, PERIOD).match(/<\w+/g)).toEqual(['<circle'])
})

test('only a mark at work draws again and again, and not while paused', () => {
  // The fake never runs the callback, so the loop stops after its first request.
  const frames = vi.spyOn(globalThis, 'requestAnimationFrame').mockReturnValue(1)
  const { rerender } = render(<OrbitMark state="done" />)
  rerender(<OrbitMark state="thinking" paused />)
  expect(frames).not.toHaveBeenCalled()
  rerender(<OrbitMark state="thinking" />)
  expect(frames).toHaveBeenCalledOnce()
})
