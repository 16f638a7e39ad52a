/*
 * Keeps one collection of shared skills for each organisation and hands out, for one person in it,
 * the means to see what reaches them, to share and to withdraw. A stored skill carries its owner's
 * id, and that owner's account is looked up again at each reading. A skill whose owner has no
 * account or is not in the organisation is therefore passed over, though it stays stored.
 */
import { join } from 'node:path'
import { asRecord, isRecord, textsOf } from '../../shared/json'
import { openCollection } from '../../node/collection'
import type { Collection, Item } from '../../node/collection'
import type { SharedSkills } from '../../local-server/store/skills'
import type { Account, Accounts } from './accounts'
import { isAdmin, isColleague, teamsOf } from './directory'

/** What the people of each organisation let each other use. Who left takes theirs along. */
export function openColleagueSkills(folder: string, accounts: Accounts) {
  // One opened collection for each organisation, so that what one person shares is seen by the
  // next reader.
  const companies = new Map<string, Collection>()
  const skillsOf = (organization: string) => {
    const skills =
      companies.get(organization) ?? openCollection(join(folder, 'skills'), organization)
    companies.set(organization, skills)
    return skills
  }

  return (person: string, organization: string): SharedSkills => {
    const shared = skillsOf(organization)
    const owner = { id: person, email: accounts.get(person)?.email ?? '' }
    // Two people may share skills of the same name: 'bread' of mira is kept as 'mira/bread' and
    // does not replace that of aino.
    const keyOf = (skill: string) => `${person}/${skill}`
    const ownerOf = (skill: Item) => {
      const { id } = asRecord(skill.owner)
      return typeof id === 'string' ? accounts.get(id) : undefined
    }
    /** By which way a skill reaches this person, if any. */
    const sectionOf = ({ access }: Item, author: Account) => {
      const reader = accounts.get(person)
      if (!reader || !isRecord(access)) return null
      const teams = textsOf(access.allowedTeamIds)
      // It would work in everybody's tasks.
      if (access.orgAllowed === true && isAdmin(author)) return 'org'
      // A skill marked for the whole organisation by somebody who is no admin falls through to
      // here, and needs a team or a named person like others.
      if (teamsOf(reader, organization).some((team) => teams.includes(team))) return 'team'
      return textsOf(access.allowedUserIds).includes(person) ? 'shared_with_me' : null
    }
    return {
      reach: () =>
        shared.all().flatMap((skill) => {
          const author = ownerOf(skill)
          const isOther = author && author.id !== person && isColleague(author, organization)
          const section = isOther && sectionOf(skill, author)
          // The stored id holds the owner too, so the reader gets the label in its place.
          return section ? [{ ...skill, id: String(skill.label), section }] : []
        }),
      share: (skill) => shared.put({ ...skill, id: keyOf(skill.id), label: skill.id, owner }),
      withdraw: (skill) => shared.remove(({ id }) => id === keyOf(skill)),
    }
  }
}
