import { createContext, use, type ReactNode } from 'react'
import type { ConversationRouteData } from '../state/settle/open-conversation'
import type { AppRouteName } from '../state/store/selection'

/** Through this the route table and the App keep each other in step. */
export interface AppRouteContext {
  /** Draws the whole App. */
  readonly shell: ReactNode
  readonly route: AppRouteName
  readonly activeTaskId: string | null
  readonly selectedProjectId: string | null
  readonly selectedScheduleId: string | null
  readonly enterHome: () => void
  readonly enterRoute: (route: AppRouteName) => void
  readonly openConversation: (id: string, data?: ConversationRouteData) => void
  /** Answers false when there is no such project. */
  readonly enterProjectDetail: (id: string) => Promise<boolean>
  readonly enterScheduleDetail: (id: string) => void
}

const BriselContext = createContext<AppRouteContext | null>(null)

export const BriselProvider = BriselContext

export function useBrisel(): AppRouteContext {
  const context = use(BriselContext)
  if (!context) throw new Error('useBrisel must be used within a BriselProvider')
  return context
}
