import { asRecord, asText, isText, type JsonRecord, recordsOf, textsOf } from '../../shared/json'

const KINDS = ['string', 'number', 'integer', 'boolean', 'array', 'object']
/** No provider takes others. */
const NAME = /^[\w.-]{1,64}$/
/** A schema may refer to itself. */
const DEEPEST = 8

/** A tool's schema in what all providers know of schemas, for those that refuse it as it came. */
export const plainSchema = (schema: JsonRecord): JsonRecord => ({
  type: 'object',
  ...fieldsOf(whole(schema, schema), schema, 0),
})

/** Null for an object that may hold anything: not all can be told of one. */
function plain(given: JsonRecord, root: JsonRecord, depth: number): JsonRecord | null {
  const schema = whole(given, root)
  const type = kindOf(schema)
  const about = { type, ...(isText(schema.description) && { description: schema.description }) }
  if (type === 'object') {
    const fields = fieldsOf(schema, root, depth)
    return Object.keys(fields.properties).length > 0 ? { ...about, ...fields } : null
  }
  if (type === 'array') {
    return { ...about, items: plain(asRecord(schema.items), root, depth + 1) ?? { type: 'string' } }
  }
  const choices = type === 'string' ? textsOf(schema.enum ?? [schema.const]).filter(isText) : []
  return choices.length > 0 ? { ...about, enum: choices } : about
}

function fieldsOf(schema: JsonRecord, root: JsonRecord, depth: number) {
  const given = depth < DEEPEST ? Object.entries(asRecord(schema.properties)) : []
  const properties = Object.fromEntries(
    given.flatMap(([name, value]) => {
      const property = NAME.test(name) ? plain(asRecord(value), root, depth + 1) : null
      return property ? [[name, property]] : []
    }),
  )
  const required = textsOf(schema.required).filter((name) => Object.hasOwn(properties, name))
  return { properties, ...(required.length > 0 && { required }) }
}

function kindOf({ type, properties, items }: JsonRecord): string {
  const told = [type].flat().find((one) => KINDS.includes(asText(one)))
  if (told !== undefined) return asText(told)
  return Object.keys(asRecord(properties)).length > 0 ? 'object' : items ? 'array' : 'string'
}

/** Together with what it refers to, and with all that it may be. */
function whole(schema: JsonRecord, root: JsonRecord, depth = 0): JsonRecord {
  const { $ref, allOf, anyOf, oneOf, ...own } = schema
  const path = asText($ref).split('/').slice(1)
  const named = path.reduce<unknown>((place, name) => asRecord(place)[name], root)
  const musts = [...(path.length > 0 ? [asRecord(named)] : []), ...recordsOf(allOf)]
  const options = [...recordsOf(anyOf), ...recordsOf(oneOf)].map((one): JsonRecord => ({
    ...one,
    required: [],
  }))
  return [...musts, ...options]
    .filter(({ type }) => type !== 'null' && depth < DEEPEST)
    .map((part) => whole(part, root, depth + 1))
    .reduce(
      (sum, part) => ({
        ...part,
        ...sum,
        properties: { ...asRecord(part.properties), ...asRecord(sum.properties) },
      }),
      own,
    )
}
