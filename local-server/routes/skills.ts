import { rm } from 'node:fs/promises'
import { strFromU8 } from 'fflate'
import { asList, asRecord, asText, type JsonRecord, textsOf, trimmed } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import { json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { readUploads } from '../../node/http/uploads'
import type { Item } from '../../node/collection'
import { unpack } from '../reading/office/package'
import {
  allSkills,
  draftPath,
  dropSkill,
  findSkill,
  freshSkill,
  isOwn,
  keepSkill,
  readSkillFile,
  switchForMe,
} from '../store/skills'
import type { Stores } from '../stores'

/** Instructions by name, which the agent knows in every task that they are meant for. */
export const skillRoutes = ({ skills, projects }: Stores) => {
  const onSkill = (act: (skill: Item, call: Call) => Promise<Reply>) => (call: Call) => {
    const skill = findSkill(skills, call.params.name ?? '')
    return skill ? act(skill, call) : notFound('This skill')
  }
  const onOwn = (act: (skill: Item, call: Call) => Promise<Reply>) =>
    onSkill(async (skill, call) =>
      isOwn(skill)
        ? act(skill, call)
        : refuse(403, 'Only your own skills can be changed. Others can be switched on and off.'),
    )
  const shown = (skill: Item) => record(skill, skills.shared !== null)
  const save = async (skill: Item) => json(shown(await keepSkill(skills, skill)))
  const add = (fields: JsonRecord) => {
    const label = trimmed(fields.label)
    if (label === '') return refuse(400, 'The skill needs a name.')
    const fresh = freshSkill(skills, label)
    if (!fresh) return refuse(409, `A skill named ${label} already exists.`)
    const access = skills.shared ? accessIn(fields) : {}
    return save({ ...written(fields), ...fresh, access })
  }

  return [
    route('GET /skills', () =>
      json({ skills: allSkills(skills).map(shown), canShare: skills.shared !== null }),
    ),
    route('POST /skills', async (call) => add(await call.json())),
    route('POST /skills/upload', async (call) => {
      const [file] = await readUploads(call, 'file')
      const skill = file && readSkillFile(textOf(file.bytes))
      return skill
        ? add({ ...skill, label: skill.name, declarative: skill.instructions })
        : refuse(400, 'The file must name the skill and describe it in its first lines.')
    }),
    route(
      'PUT /skills/{name}',
      onOwn(async (skill, call) => save({ ...skill, ...written(await call.json()) })),
    ),
    route(
      'PUT /skills/{name}/sharing',
      onOwn(async (skill, call) => {
        const body = await call.json()
        const before = asRecord(skill.access)
        return save({ ...skill, access: { ...before, ...accessIn(body) } })
      }),
    ),
    route(
      'PUT /skills/{name}/me',
      onSkill(async (skill, call) => {
        const { enabled } = await call.json()
        await switchForMe(skills, skill, enabled !== false)
        return json(shown(findSkill(skills, skill.id) ?? skill))
      }),
    ),
    route(
      'DELETE /skills/{name}',
      onOwn(async ({ id }) => {
        await dropSkill(skills, id)
        return json({ status: 'deleted', label: id })
      }),
    ),
    route('DELETE /projects/{id}/skill_drafts/{label}', async ({ params }) => {
      const project = projects.find(params.id ?? '')
      if (!project) return notFound('This project')
      await rm(draftPath(project, params.label ?? ''), { force: true })
      return json({ status: 'deleted' })
    }),
  ]
}

const WRITTEN = ['description', 'declarative', 'projects', 'enabled'] as const

/** What a request may say of a skill. Its switch sends nothing else. */
const written = (body: JsonRecord): JsonRecord =>
  Object.fromEntries(WRITTEN.flatMap((key) => (key in body ? [[key, body[key]]] : [])))

const ACCESS = [
  ['org_allowed', 'orgAllowed'],
  ['allowed_team_ids', 'allowedTeamIds'],
  ['allowed_user_ids', 'allowedUserIds'],
  ['always_on', 'alwaysOn'],
  // From who can only choose between themselves and everyone.
  ['shared', 'orgAllowed'],
] as const

/** Who may use it, as far as a request says it. */
const accessIn = (body: JsonRecord): JsonRecord =>
  Object.fromEntries(ACCESS.flatMap(([sent, key]) => (sent in body ? [[key, body[sent]]] : [])))

function record(skill: Item, canShare: boolean): JsonRecord {
  const isBuiltin = skill.isBuiltin === true
  const isMine = isOwn(skill)
  const { orgAllowed, allowedTeamIds, allowedUserIds } = asRecord(skill.access)
  const isForEveryone = orgAllowed === true
  const isForSome = [...textsOf(allowedTeamIds), ...textsOf(allowedUserIds)].length > 0
  const visibleToOthers = canShare && !isBuiltin && (isForEveryone || isForSome)
  return {
    ...skill,
    label: skill.id,
    description: asText(skill.description),
    declarative: asText(skill.declarative),
    projects: asList(skill.projects),
    isBuiltin,
    enabled: skill.enabled !== false,
    enabledForMe: skill.enabledForMe !== false,
    visibleToOthers,
    canDisableForEveryone: visibleToOthers && isMine,
    shared: visibleToOthers && (isForEveryone || !isMine),
    section: asText(skill.section) || 'mine',
    capabilities: {
      role: isMine ? 'owner' : 'viewer',
      canEdit: isMine,
      canDelete: isMine,
      canDisable: true,
      canShare: isMine && canShare,
    },
  }
}

/** What a file says, or SKILL.md in a package. */
function textOf(file: Buffer): string {
  if (file.toString('latin1', 0, 2) !== 'PK') return file.toString('utf8')
  try {
    const [text] = Object.values(unpack(file, (name) => /(?:^|[\\/])SKILL\.md$/i.test(name)))
    return text ? strFromU8(text) : ''
  } catch {
    return ''
  }
}
