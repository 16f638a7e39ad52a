import { useEffect, useEffectEvent, useRef } from 'react'
import { look } from '../../../lib/look/look'
import { usePrefersReducedMotion } from '../../../ui'
import type { CallState } from '../../state/voice/call-state'
import { bandsOf, barHeights, drawLayer, follow, SILENT } from './wave'
import './call.css'

const HEIGHT = 44
const USUAL_WIDTH = 260

interface AudioWaveProps {
  readonly meters: CallState['meters']
  /** Shows what is heard. */
  readonly active: boolean
  readonly working: boolean
}

function heard(meter: AnalyserNode | null, active: boolean): readonly number[] {
  if (!meter || !active) return SILENT
  const data = new Uint8Array(meter.frequencyBinCount)
  meter.getByteFrequencyData(data)
  return bandsOf(data)
}

/** Both voices of a call, as they sound. */
export function AudioWave({ meters, active, working }: AudioWaveProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const isStill = usePrefersReducedMotion()
  const levels = useRef({ user: SILENT, agent: SILENT })
  const draw = useEffectEvent((ms: number) => {
    const pen = canvas.current?.getContext('2d')
    if (!pen) return
    const { user, agent } = levels.current
    levels.current = {
      user: follow(user, heard(meters.user, active)),
      agent: follow(agent, heard(meters.agent, active)),
    }
    fit(pen)
    const colours = getComputedStyle(pen.canvas)
    const { skin, theme } = look.get()
    const isBlocky = skin === '8bit'
    drawLayer(
      pen,
      {
        heights: barHeights(levels.current.user, ms, null),
        colour: colours.getPropertyValue('--ink-2'),
        strength: 0.45,
        glow: false,
      },
      isBlocky,
    )
    drawLayer(
      pen,
      {
        heights: barHeights(levels.current.agent, ms, { isStill, isWorking: working }),
        colour: colours.getPropertyValue('--accent'),
        strength: 1,
        glow: theme === 'dark' && !isBlocky,
      },
      isBlocky,
    )
  })
  useEffect(() => {
    let frame = 0
    const next = (ms: number) => {
      draw(ms)
      if (!isStill) frame = requestAnimationFrame(next)
    }
    frame = requestAnimationFrame(next)
    return () => cancelAnimationFrame(frame)
  }, [isStill])
  return <canvas ref={canvas} className="call-wave" aria-hidden="true" />
}

/** Takes the element's size, in the screen's own pixels, and begins anew. */
function fit(pen: CanvasRenderingContext2D): void {
  const scale = window.devicePixelRatio || 1
  const { canvas } = pen
  const width = Math.round((canvas.clientWidth || USUAL_WIDTH) * scale)
  const height = Math.round(HEIGHT * scale)
  if (canvas.width !== width || canvas.height !== height) {
    canvas.width = width
    canvas.height = height
  }
  pen.setTransform(1, 0, 0, 1, 0, 0)
  pen.clearRect(0, 0, width, height)
  pen.setTransform(scale, 0, 0, scale, 0, 0)
}
