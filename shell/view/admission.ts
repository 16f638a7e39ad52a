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
  { programKeys }: Pick<InnerView, 'programKeys'>,
  { mainFrameId, run, runWithin }: Pick<Frames, 'mainFrameId' | 'run' | 'runWithin'>,
): Admission {
  const call = (name: 'admits' | 'meets', value: boolean | number) =>
    `globalThis['${programKeys[name]}'](${value})`
  const inPage = (expression: string) => run(mainFrameId, expression)
  let frameId: string | null = null
  let frames = 0
  const inFrame = async (expression: string): Promise<readonly unknown[]> =>
    frameId === null ? [] : runWithin(frameId, expression)
  return {
    async begin() {
      await inPage(call('admits', true))
    },
    async add(id) {
      frameId = id
      frames = (await inFrame(call('admits', true))).length
    },
    async hasMet(since) {
      const answers = await inFrame(call('meets', since))
      if (answers.includes(true)) return true
      // The page itself takes the focus back from where a press went astray.
      const ofPage = await inPage(call('meets', since))
      if (ofPage !== false) return ofPage === null ? null : true
      return answers.filter((answer) => answer === false).length < frames ? null : false
    },
    end() {
      void inPage(call('admits', false))
      void inFrame(call('admits', false))
    },
  }
}
