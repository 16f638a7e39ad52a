/** Whether a task can begin, and otherwise the first thing that is missing. */
import { readable } from '../../../../lib/message-of'
import { sharedTranslator } from '../../../../lib/i18n'
import type { CodingEngine } from '../../../api/coding/records/computers'
import type { ModelOption } from '../../../lib/models/model-options'

export interface DraftFacts {
  readonly hasPrompt: boolean
  /** A start goes on, or work is being linked. */
  readonly isBusy: boolean
  readonly areAgentsLoading: boolean
  /** Folders are looked at, or are made a repository. */
  readonly isChecking: boolean
  readonly areComputersLoading: boolean
  /** Null for a task in a folder of its own. */
  readonly project: { readonly hasResources: boolean; readonly hasSelection: boolean } | null
  readonly hasFolder: boolean
  readonly hasComputer: boolean
  /** What is wrong with the folders. */
  readonly folderProblem: string
  /** Why there is no way to work in them. */
  readonly modeProblem: string
  /** Why no computer can do it. */
  readonly computerProblem: string
  readonly engine: Pick<CodingEngine, 'available' | 'reason'> | undefined
  readonly model: ModelOption | undefined
  readonly hasModels: boolean
  /** Something else has just gone wrong, and is told of. */
  readonly hasError: boolean
  /** Where nothing can be bought. */
  readonly isMobileShell: boolean
}

export interface Readiness {
  readonly isReady: boolean
  readonly isLoading: boolean
  /** The button takes no press. Without a folder it does: it asks for one. */
  readonly isStartOff: boolean
  /** Empty where nothing is missing. */
  readonly message: string
  readonly kind: 'loading' | 'folder' | 'locked'
  /** Something has to be mended first: it is more than the next step. */
  readonly isObstacle: boolean
  readonly hasNoModels: boolean
}

export function readinessOf(facts: DraftFacts): Readiness {
  const { project, isBusy, engine, model, folderProblem, modeProblem, computerProblem } = facts
  const isLoading = facts.areAgentsLoading || facts.isChecking || facts.areComputersLoading
  const blocker = folderProblem || modeProblem
  const canWork = engine?.available === true && model !== undefined && !model.disabled
  const isKeptFromProject =
    project !== null && (blocker !== '' || !facts.hasComputer || computerProblem !== '')
  const isStartOff =
    isBusy ||
    isLoading ||
    modeProblem !== '' ||
    !facts.hasPrompt ||
    isKeptFromProject ||
    !canWork ||
    !facts.hasModels
  const hasPlace = project !== null || facts.hasFolder
  const isAboutFolder =
    !hasPlace || blocker !== '' || computerProblem !== '' || project?.hasResources === false
  return {
    isReady: !isStartOff && hasPlace && blocker === '',
    isLoading,
    isStartOff,
    message: messageOf(facts),
    kind: isBusy || isLoading ? 'loading' : isAboutFolder ? 'folder' : 'locked',
    isObstacle: !isBusy && !isLoading && (blocker !== '' || computerProblem !== ''),
    hasNoModels: engine?.available === true && !isLoading && !facts.hasModels,
  }
}

function messageOf(facts: DraftFacts): string {
  const { project } = facts
  const t = sharedTranslator('code')
  if (facts.isBusy) return t('newTaskDraft.readiness.startingTask')
  if (facts.areAgentsLoading) return t('newTaskDraft.readiness.loadingAgent')
  if (facts.isChecking) {
    return t(`newTaskDraft.readiness.${project ? 'checkingResources' : 'checkingFolder'}`)
  }
  if (facts.areComputersLoading) return t('newTaskDraft.readiness.findingComputer')
  const problem = facts.folderProblem || facts.modeProblem || facts.computerProblem
  if (problem) return problem
  if (project?.hasResources === false) return t('newTaskDraft.readiness.addResource')
  if (project?.hasSelection && !facts.hasComputer) return t('newTaskDraft.readiness.noComputer')
  return agentMessageOf(facts)
}

function agentMessageOf(facts: DraftFacts): string {
  const { engine, model, hasError, isMobileShell } = facts
  const t = sharedTranslator('code')
  if (!engine?.available) {
    return hasError ? '' : readable(engine?.reason, t('newTaskDraft.readiness.noAgent'))
  }
  if (model?.restricted) return t('newTaskDraft.readiness.modelRestricted')
  if (isMobileShell && (model?.locked || model?.budgetReached)) {
    return t('newTaskDraft.readiness.chooseModel')
  }
  if (model?.budgetReached) return t('newTaskDraft.readiness.budgetReached')
  if (model?.locked) return t('newTaskDraft.readiness.addCredits')
  if (!facts.hasModels) return hasError ? '' : t('newTaskDraft.readiness.noModels')
  if (!model || model.disabled) return t('newTaskDraft.readiness.chooseModel')
  const hasPlace = facts.project !== null || facts.hasFolder
  return hasPlace ? '' : t('newTaskDraft.readiness.chooseFolder')
}
