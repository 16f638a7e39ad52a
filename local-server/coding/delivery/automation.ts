import { randomUUID } from 'node:crypto'
import type { FixClaim } from '../../../shared/answers/coding/review'
import { commitAll } from '../../workbench/git/commit'
import type { Identities } from '../../workbench/git/identity'
import type { Forge } from '../../practice/forge/forge'
import type { Task } from '../../workbench/store/task-store'
import type { Engine, Turn } from '../../workbench/turn'
import { copiesOf, placeOf, placesOf } from './plan'
import { push } from './push'
import { IS_FIX } from '../../workbench/delivery-records'
import type { FixAttempt } from '../../workbench/delivery-records'

/** Who claimed an attempt and never got to it, such as an app that was closed, has lost it after that. */
const CLAIM_MS = 60_000

/** Having the agent mend failing checks, as the task's policy allows it. */
export interface Automation {
  /** Each failure is given out once, and each check so many times as the policy says. */
  readonly claim: (task: Task, fingerprint: string) => Promise<FixClaim>
  /** Brings what such a turn has changed to its pull request. */
  readonly delivering: (engine: Engine) => Engine
}

export function openAutomation(forge: Forge, identities: Identities): Automation {
  /** The failing checks of a task's pull requests, by the names that the page makes for them. */
  async function failures(task: Task) {
    const places = await placesOf(forge, task.session())
    return places.flatMap(({ request, status }) =>
      request === null || status !== 'published'
        ? []
        : request.checks
            .filter(({ state }) => state === 'failing')
            .map(({ id: check }) => ({
              fingerprint: `${request.id}:${request.updated_at}:${check}`,
              url: request.id,
              check,
            })),
    )
  }

  async function deliver(turn: Turn, { url, check }: FixAttempt) {
    for (const folder of copiesOf(turn.session())) {
      if ((await placeOf(forge, folder)).request?.id !== url) continue
      const env = await identities.environmentIn(folder.workspace_path)
      await commitAll(folder, `Mend the check “${check}”`, env, turn.signal)
      const { status, head, branch } = await placeOf(forge, folder)
      if (status === 'ready' && head && branch)
        await pushed(turn, folder.workspace_path, head, branch)
    }
  }

  /** It shows in the task like any other command. */
  async function pushed(turn: Turn, folder: string, head: string, branch: string) {
    const command = `git push origin ${branch}`
    const about = { type: 'command', title: command, item_id: randomUUID() } as const
    turn.tell({ ...about, phase: 'started', data: { command } })
    const aggregatedOutput = await push(forge, folder, head, branch)
    turn.tell({ ...about, phase: 'completed', data: { command, aggregatedOutput, exitCode: 0 } })
  }

  return {
    async claim(task, fingerprint) {
      const failure = (await failures(task)).find((one) => one.fingerprint === fingerprint)
      // From here on nothing waits, so that of two who ask at once one is refused.
      const { delivery_policy: policy, fix_attempts: before = [] } = task.session()
      const limit = policy?.max_fix_attempts ?? 0
      const earlier = before.filter((one) => one.fingerprint !== fingerprint || !isLost(one))
      const ofCheck = earlier.filter(
        (one) => one.url === failure?.url && one.check === failure.check,
      )
      const isFree =
        failure !== undefined &&
        policy?.fix_failing_checks === true &&
        ofCheck.length < limit &&
        !ofCheck.some((one) => one.fingerprint === fingerprint)
      if (isFree) {
        const claimed = { ...failure, claimed_at: new Date().toISOString(), begun: false }
        task.keep({ fix_attempts: [...earlier, claimed] })
      }
      return { claimed: isFree, attempts: ofCheck.length + (isFree ? 1 : 0), limit }
    },

    delivering: (engine) => async (turn) => {
      const { prompt } = turn.message()
      const { fix_attempts: attempts = [] } = turn.session()
      const attempt = attempts.find((one) => !one.begun && IS_FIX.test(prompt) && isIn(prompt, one))
      if (!attempt) return engine(turn)
      const begun = { ...attempt, begun: true }
      turn.keep({ fix_attempts: attempts.map((one) => (one === attempt ? begun : one)) })
      await engine(turn)
      turn.signal.throwIfAborted()
      // The person may have thought better of it meanwhile.
      if (turn.session().delivery_policy?.fix_failing_checks) await deliver(turn, attempt)
    },
  }
}

const isIn = (prompt: string, { url }: FixAttempt) => prompt.includes(` on ${url}. `)

const isLost = ({ begun, claimed_at: at }: FixAttempt) =>
  !begun && Date.now() - Date.parse(at) > CLAIM_MS
