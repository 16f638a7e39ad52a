import type { Route } from '../../../node/http/router'
import type { Coding } from '../../coding/coding'
import { computerRoutes } from './computers'
import { deliveryRoutes } from './deliveries'
import { fileRoutes } from './files'
import { playbookRoutes } from './playbooks'
import { projectActionRoutes } from './project-actions'
import { projectRoutes } from './projects'
import { reviewRoutes } from './review'
import { sessionRoutes } from './sessions'
import { codeSkillRoutes } from './skills'
import { terminalRoutes } from './terminals'
import { turnRoutes } from './turns'
import { upkeepRoutes } from './upkeep'
import { workItemRoutes } from './work-items'
import { workspaceRoutes } from './workspace'

/** All routes for code, a file for each subject. */
export const codingRoutes = (coding: Coding): readonly Route[] => [
  ...computerRoutes(coding),
  ...workspaceRoutes(coding),
  ...projectRoutes(coding),
  ...sessionRoutes(coding),
  ...turnRoutes(coding),
  ...upkeepRoutes(coding),
  ...reviewRoutes(coding),
  ...projectActionRoutes(coding),
  ...deliveryRoutes(coding),
  ...workItemRoutes(coding),
  ...fileRoutes(coding),
  ...codeSkillRoutes(coding),
  ...playbookRoutes(coding),
  ...terminalRoutes(coding),
]
