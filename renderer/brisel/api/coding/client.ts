import { computerOperations } from './operations/computers'
import { projectOperations } from './operations/projects'
import { reviewOperations } from './operations/review'
import { sessionOperations } from './operations/sessions'
import { skillOperations } from './operations/skills'
import { terminalOperations } from './operations/terminals'

/** The local server's service for code tasks. What it refuses comes with words for people. */
export const codingApi = {
  ...computerOperations,
  ...projectOperations,
  ...skillOperations,
  ...sessionOperations,
  ...reviewOperations,
  ...terminalOperations,
}
