import { inflateRawSync } from 'node:zlib'
import type { JsonRecord } from '../../../shared/json'
import { list, text } from '../../http/calls'
import type { Call } from '../../http/calls'
import { json, notFound, refuse } from '../../http/replies'
import type { Reply } from '../../http/replies'
import { route } from '../../http/router'
import { readUploads } from '../../http/uploads'
import type { Item } from '../store/collection'
import { slugOf } from '../store/projects'
import type { Stores } from '../store/stores'

/** Instructions by name, which the agent knows in every task that they are meant for. */
export const skillRoutes = ({ skills }: Stores) => {
  const find = (name: string) => skills.all().find(({ id, slug }) => id === name || slug === name)
  const onSkill = (act: (skill: Item, call: Call) => Promise<Reply>) => (call: Call) => {
    const skill = find(call.params.name ?? '')
    return skill ? act(skill, call) : notFound('This skill')
  }
  const save = async (skill: Item) =>
    json(record(await skills.put({ ...skill, updatedAt: new Date().toISOString() })))
  const add = (fields: JsonRecord) => {
    const label = text(fields.label).trim()
    if (label === '') return refuse(400, 'The skill needs a name.')
    if (find(label)) return refuse(409, 'There is a skill of that name already.')
    return save({ ...written(fields), id: label, slug: slugOf(label) || label, enabled: true })
  }

  return [
    route('GET /skills', () => json({ skills: skills.all().map(record), canShare: false })),
    route('POST /skills', async (call) => add(await call.json())),
    route('POST /skills/upload', async (call) => {
      const [file] = await readUploads(call, 'file')
      const skill = file && readSkillFile(file.bytes)
      return skill
        ? add(skill)
        : refuse(400, 'The file must name the skill and describe it in its first lines.')
    }),
    route(
      'PUT /skills/{name}',
      onSkill(async (skill, call) => save({ ...skill, ...written(await call.json()) })),
    ),
    route(
      'PUT /skills/{name}/me',
      onSkill(async (skill, call) => save({ ...skill, enabled: (await call.json()).enabled })),
    ),
    route(
      'DELETE /skills/{name}',
      onSkill(async ({ id }) => {
        await skills.remove((skill) => skill.id === id)
        return json({ status: 'deleted', label: id })
      }),
    ),
  ]
}

const WRITTEN = ['description', 'declarative', 'projects', 'enabled'] as const

/** What a request may say of a skill. Its switch sends nothing else. */
const written = (body: JsonRecord): JsonRecord =>
  Object.fromEntries(WRITTEN.flatMap((key) => (key in body ? [[key, body[key]]] : [])))

const record = (skill: Item): JsonRecord => ({
  ...skill,
  label: skill.id,
  description: text(skill.description),
  declarative: text(skill.declarative),
  projects: list(skill.projects),
  isBuiltin: false,
  enabledForMe: skill.enabled !== false,
  section: 'mine',
  capabilities: {
    role: 'owner',
    canEdit: true,
    canDelete: true,
    canDisable: true,
    canShare: false,
  },
})

/** A skill's file begins with its name and description between two lines of dashes. */
function readSkillFile(bytes: Buffer): JsonRecord | null {
  const isPackage = bytes.subarray(0, 2).toString('latin1') === 'PK'
  const file = isPackage ? unpackSkill(bytes) : bytes.toString('utf8')
  const [, head = '', declarative = ''] =
    /^\uFEFF?---\r?\n(.*?)\r?\n---[ \t]*(?:\r?\n|$)(.*)$/s.exec(file) ?? []
  const field = (name: string) =>
    new RegExp(`^${name}:[ \\t]*(["']?)(.+?)\\1[ \\t]*\\r?$`, 'm').exec(head)?.[2] ?? ''
  const [label, description] = [field('name'), field('description')]
  return label && description ? { label, description, declarative: declarative.trim() } : null
}

const DIRECTORY_ENTRY = Buffer.from('PK\x01\x02', 'latin1')
const MOST_TEXT_BYTES = 1024 * 1024

/** The text of SKILL.md in a package, or nothing. */
function unpackSkill(bytes: Buffer): string {
  let at = bytes.indexOf(DIRECTORY_ENTRY)
  while (at !== -1 && at + 46 <= bytes.length) {
    const nameEnd = at + 46 + bytes.readUInt16LE(at + 28)
    if (/(^|\/)SKILL\.md$/i.test(bytes.toString('utf8', at + 46, nameEnd))) {
      return unpack(bytes, at)
    }
    at = bytes.indexOf(DIRECTORY_ENTRY, nameEnd)
  }
  return ''
}

function unpack(bytes: Buffer, entry: number): string {
  try {
    const local = bytes.readUInt32LE(entry + 42)
    const start = local + 30 + bytes.readUInt16LE(local + 26) + bytes.readUInt16LE(local + 28)
    const packed = bytes.subarray(start, start + bytes.readUInt32LE(entry + 20))
    const isPlain = bytes.readUInt16LE(entry + 10) === 0
    const content = isPlain ? packed : inflateRawSync(packed, { maxOutputLength: MOST_TEXT_BYTES })
    return content.toString('utf8')
  } catch {
    return ''
  }
}
