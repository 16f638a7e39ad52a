import { asRecord, isRecord, parseJson } from '../../../shared/json'

type EffortList = readonly string[]

interface EffortTable {
  readonly models: Readonly<Record<string, EffortList>>
  readonly operatorDefault: EffortList
}

/**
 * The operator of a deployment can fix in the page which efforts each model offers. Only builds with
 * this setting read the table; all others offer what the model catalogue says.
 */
const tableCounts = (): boolean => import.meta.env['VITE_OPERATOR_EFFORTS'] === 'on'

const EMPTY_EFFORT_TABLE: EffortTable = { models: {}, operatorDefault: [] }

export const isEffortList = (value: unknown): value is EffortList =>
  Array.isArray(value) &&
  value.every((level) => typeof level === 'string' && /^[a-z]+$/.test(level))

const isEffortMap = (value: unknown): value is EffortTable['models'] =>
  isRecord(value) && Object.values(value).every(isEffortList)

/** One wrong entry spoils the table: half of an operator's rules would be worse than none. */
function readEffortTable(): EffortTable {
  if (!tableCounts()) return EMPTY_EFFORT_TABLE
  const meta = document.querySelector<HTMLMetaElement>('meta[name="brisel-model-efforts"]')
  const table = parseJson(meta?.content ?? '')
  const { models, operatorDefault } = asRecord(table)
  return isEffortMap(models) && isEffortList(operatorDefault)
    ? { models, operatorDefault }
    : EMPTY_EFFORT_TABLE
}

/** @param modelId null where the server chooses the model */
export function operatorEfforts(modelId: string | null): EffortList {
  const { models, operatorDefault } = readEffortTable()
  if (modelId === null) return operatorDefault
  return Object.hasOwn(models, modelId) ? (models[modelId] ?? []) : []
}
