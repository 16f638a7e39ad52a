/** Both voices of a call: one is heard, and both can be seen. */

export interface Sound {
  readonly play: (stream: MediaStream) => void
  /** Null where the browser cannot tell. */
  readonly measure: (stream: MediaStream) => AnalyserNode | null
  readonly close: () => void
}

export function openSound(): Sound {
  // Without an element that plays it, a stream from elsewhere measures as silence.
  const speaker = new Audio()
  speaker.autoplay = true
  const context = 'AudioContext' in window ? new AudioContext() : null
  return {
    play(stream) {
      speaker.srcObject = stream
    },
    measure(stream) {
      if (!context) return null
      const meter = context.createAnalyser()
      meter.fftSize = 256
      meter.smoothingTimeConstant = 0.78
      context.createMediaStreamSource(stream).connect(meter)
      return meter
    },
    close() {
      speaker.srcObject = null
      void context?.close()
    },
  }
}
