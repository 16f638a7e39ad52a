import type { Frames } from './frames'
import type { InnerView } from './inner-view'

/** Which documents a program's presses and keys are meant for. The scripts beside all others hold them back. */
export interface Admission {
  /** The page itself, until it goes on to another. */
  begin(): Promise<void>
  /** A frame of it as well, with what lies within that. */
  add(frameId: string): Promise<void>
  /** Whether a press, or what is dragged, has come to one of them since. Null where one of them has gone with it. */
  hasMet(since: number): Promise<boolean | null>
  end(): void
}

export function createAdmission(
  view: Pick<InnerView, 'programKeys' | 'runHidden'>,
  { runWithin }: Pick<Frames, 'runWithin'>,
): Admission {
  const call = (name: 'admits' | 'meets', value: boolean | number) =>
    `globalThis['${view.programKeys[name]}'](${value})`
  let frameId: string | null = null
  let frames = 0
  /** A frame whose scripts are off has none of ours, which could tell of a press. */
  let isSilent = false
  const inFrame = async (expression: string): Promise<readonly unknown[]> =>
    frameId === null ? [] : runWithin(frameId, expression)
  // A page that is just moving on was left by the program, or is none that it meant.
  const inPage = (expression: string) => view.runHidden(expression).catch(() => undefined)
  return {
    async begin() {
      await inPage(call('admits', true))
    },
    async add(id) {
      frameId = id
      const answers = await inFrame(call('admits', true))
      frames = answers.length
      isSilent = answers.some((answer) => answer !== true)
    },
    async hasMet(since) {
      const answers = await inFrame(call('meets', since))
      if (isSilent || answers.includes(true)) return true
      // The page itself takes the focus back from where a press went astray.
      if ((await inPage(call('meets', since))) !== false) return true
      return answers.filter((answer) => answer === false).length < frames ? null : false
    },
    end() {
      void inPage(call('admits', false))
      void inFrame(call('admits', false))
    },
  }
}
