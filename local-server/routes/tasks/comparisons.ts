import { randomUUID } from 'node:crypto'
import { basename, join } from 'node:path'
import { asText, recordsOf } from '../../../shared/json'
import { openQueues } from '../../../shared/queues'
import type { Call } from '../../../node/http/calls'
import { empty, json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { fileNameFor, freeName, namesIn, removeFolders } from '../../../node/files'
import type { Turns } from '../../agent/turns'
import {
  carryFiles,
  forgetBeginning,
  isWinner,
  noteBeginning,
  turnsOf,
  usageOf,
} from '../../models/comparisons'
import type { Comparison, Side } from '../../models/comparisons'
import type { Asking } from '../../publishing/hosted-pages'
import type { Project } from '../../store/projects'
import type { Stores } from '../../stores'
import type { Removal } from '../removal'

const PAGE = 50
const LABELS = ['a', 'b'] as const

export const comparisonRoutes = (stores: Stores, turns: Turns, removal: Removal) => {
  const { comparisons, conversations, projects } = stores
  const onComparison =
    (act: (comparison: Comparison, call: Call) => Reply | Promise<Reply>) => (call: Call) => {
      const comparison = comparisons.get(call.params.id ?? '')
      return comparison ? act(comparison, call) : notFound('This comparison')
    }
  const waiting = openQueues()
  /** Copying takes long. Meanwhile the other side may be carried on with, or the comparison be deleted. */
  const inTurn = (act: Parameters<typeof onComparison>[0]) =>
    onComparison(({ id }, call) => waiting.take(id, async () => onComparison(act)(call)))
  const turnsIn = async (side: Side) =>
    turnsOf(await conversations.messages(side.conversationId).all(), side)

  /** As the list shows it. */
  async function summary(comparison: Comparison) {
    const sides = await Promise.all(
      comparison.sides.map(async (side) => {
        const told = await turnsIn(side)
        const { turns: _, ...usage } = usageOf(told)
        return { ...side, turnCount: told.length, usage }
      }),
    )
    return { ...comparison, sides, verdict: comparison.verdicts.at(-1)?.winner ?? '' }
  }

  async function openSide(
    label: Side['label'],
    id: string,
    title: string,
    picked: Pick<Side, 'model' | 'reasoningEffort'>,
    source: Project | undefined,
  ): Promise<Side> {
    const project = await projects.createHidden(`${id}-${label}`)
    // Before the files: by a task in which nobody has asked anything, the next start knows what was cut off.
    const conversation = await conversations.create({
      title,
      projectId: project.id,
      model: picked.model,
      reasoningEffort: picked.reasoningEffort || null,
    })
    if (source) await projects.copyFiles(source, project)
    await noteBeginning(project.path)
    return { label, ...picked, conversationId: conversation.id, projectId: project.id }
  }

  return [
    route('GET /comparisons', async ({ query }) => {
      const from = Math.max(0, Math.trunc(Number(query.get('offset'))) || 0)
      const all = comparisons.all().toReversed()
      const shown = all.slice(from, from + PAGE)
      return json({
        comparisons: await Promise.all(shown.map(summary)),
        hasMore: all.length > from + PAGE,
      })
    }),
    route('POST /comparisons', async (call) => {
      const body = await call.json()
      const picked = recordsOf(body.sides).map((side) => ({
        model: asText(side.model),
        reasoningEffort: asText(side.reasoningEffort),
      }))
      if (picked.length !== 2 || picked.some(({ model }) => model === '')) {
        return refuse(400, 'A comparison needs two models.')
      }
      const source = projects.find(asText(body.sourceProjectId))
      if (asText(body.sourceProjectId) !== '' && !source) return notFound('This project')
      const [id, title] = [randomUUID(), asText(body.title)]
      const createdAt = new Date().toISOString()
      const sides: Side[] = []
      try {
        for (const [at, label] of LABELS.entries()) {
          const pick = picked[at]
          if (pick) sides.push(await openSide(label, id, title, pick, source))
        }
        const sourceProjectId = source?.id ?? ''
        const made = { id, title, createdAt, verdicts: [], sourceProjectId, sides }
        return json(await comparisons.put(made), 201)
      } catch (error) {
        // Listed nowhere, it would fill the disk for good.
        const begun = LABELS.flatMap((label) => projects.find(`${id}-${label}`)?.id ?? [])
        await removeSides(stores, removal, call, begun)
        throw error
      }
    }),
    route(
      'GET /comparisons/{id}',
      onComparison(async (one) => json(await summary(one))),
    ),
    route(
      'DELETE /comparisons/{id}',
      inTurn(async ({ id, sides }, call) => {
        const projectIds = sides.map(({ projectId }) => projectId)
        const refusal = await removeSides(stores, removal, call, projectIds)
        if (refusal) return refusal
        await comparisons.remove((one) => one.id === id)
        return empty
      }),
    ),
    route(
      'GET /comparisons/{id}/usage',
      onComparison(async ({ sides }) => {
        const usages = await Promise.all(
          sides.map(async (side) => [side.label, usageOf(await turnsIn(side))] as const),
        )
        return json({ sides: Object.fromEntries(usages) })
      }),
    ),
    route(
      'PUT /comparisons/{id}/verdicts/{turn}',
      onComparison(async ({ id }, call) => {
        const { winner } = await call.json()
        const comparison = comparisons.get(id)
        if (!comparison) return notFound('This comparison')
        const turnIndex = Number(call.params.turn)
        if (!isWinner(winner) || !Number.isInteger(turnIndex)) {
          return refuse(400, 'This is no verdict.')
        }
        const others = comparison.verdicts.filter((verdict) => verdict.turnIndex !== turnIndex)
        const verdicts = [...others, { turnIndex, winner }].sort(
          (one, other) => one.turnIndex - other.turnIndex,
        )
        return json(await summary(await comparisons.put({ ...comparison, verdicts })))
      }),
    ),
    route(
      'POST /comparisons/{id}/sides/{side}/continue',
      inTurn(async (comparison, call) => {
        const side = comparison.sides.find(({ label }) => label === call.params.side)
        const { projectId, modelLabel } = await call.json()
        const target = projects.find(asText(projectId))
        if (!side || !target) return notFound(side ? 'This project' : 'This side')
        if (turns.isRunning(side.conversationId)) {
          return refuse(409, 'This model is still working.', 'turn_in_progress')
        }
        const count = (await turnsIn(side)).length
        const name = `${comparison.title} (${asText(modelLabel) || side.model})`
        const next = await continueSide(
          stores,
          { ...side, continuedTurnCount: side.continuedTurnCount ?? count },
          target,
          name,
        )
        const note = (carryIncomplete: boolean) => {
          // A verdict may have been given since.
          const { sides, ...now } = comparisons.get(comparison.id) ?? comparison
          const noted = { ...next, carryIncomplete }
          return comparisons.put({
            ...now,
            sides: sides.map((one) => (one.label === side.label ? noted : one)),
          })
        }
        // Where the copying is cut off, people are offered to go on with it.
        await note(true)
        const carriedAll = await carryRest(stores, next, comparison.createdAt)
        await note(!carriedAll)
        return json({ conversationId: side.conversationId, carriedAll })
      }),
    ),
  ]
}

/** Makes an ordinary task of a side, with what the agent made in it. */
async function continueSide(
  { conversations, artifacts }: Stores,
  side: Side,
  target: Project,
  name: string,
): Promise<Side> {
  const id = side.conversationId
  for (const artifact of artifacts.madeIn(id)) await artifacts.moveTo(target, artifact)
  await conversations.update(id, { projectId: target.id, updatedAt: new Date().toISOString() })
  const folder = fileNameFor(name)
  return {
    ...side,
    continuedAt: side.continuedAt ?? new Date().toISOString(),
    continuedProjectId: target.id,
    continuedFolder: side.continuedFolder ?? freeName(folder, await namesIn(target.path)),
  }
}

/** What a side did to the copied files comes in a folder of its own. Answers whether all of it came across. */
async function carryRest({ projects }: Stores, side: Side, since: string): Promise<boolean> {
  const home = projects.find(side.projectId)
  const target = projects.find(side.continuedProjectId ?? '')
  if (!home || !target) return true
  return carryFiles(home.path, join(target.path, side.continuedFolder ?? ''), since)
}

/** A side that became a task belongs to its project now, and stays. */
async function removeSides(
  { projects }: Stores,
  removal: Removal,
  call: Asking,
  ids: readonly string[],
): Promise<Reply | null> {
  const folders = ids.flatMap((id) => projects.find(id)?.path ?? [])
  const refusal = await removal.projects(call, ids)
  if (!refusal) for (const folder of folders) await forgetBeginning(folder)
  return refusal
}

/**
 * A server that ends while it copies leaves sides that no comparison names. Where the list of those was damaged,
 * others are named by none either: what somebody has asked there tells them apart.
 */
export async function removeHalfMadeSides(stores: Stores, removal: Removal): Promise<void> {
  const { comparisons, conversations, projects } = stores
  const known = new Set(comparisons.all().flatMap(({ sides }) => sides.map((one) => one.projectId)))
  const unknown = projects.all().filter(({ id, isHidden }) => isHidden && !known.has(id))
  try {
    for (const { id } of unknown) {
      const tasks = conversations.list().filter(({ projectId }) => projectId === id)
      const said = await Promise.all(tasks.map((task) => conversations.messages(task.id).all()))
      const isUnused = tasks.length > 0 && said.flat().length === 0
      if (isUnused) await removeSides(stores, removal, { headers: {} }, [id])
    }
    // Older servers noted a copy only once it was whole. Of a damaged list of projects, the tasks are still there.
    const isAllKnown = conversations.list().every(({ projectId }) => projects.find(projectId ?? ''))
    const isNamed = (folder: string) =>
      comparisons.all().some(({ id }) => basename(folder).startsWith(id))
    const strays = isAllKnown ? await projects.strayFolders() : []
    await removeFolders(strays.filter((folder) => !isNamed(folder)))
  } catch (error) {
    console.error('What a comparison left behind could not be removed:', error)
  }
}
