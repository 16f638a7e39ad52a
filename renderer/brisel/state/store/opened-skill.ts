import { createStore } from '../../../lib/store'

/** The name of the skill that the skills screen shows by itself. Null: it lists all. */
export const openedSkill = createStore<string | null>(null)
