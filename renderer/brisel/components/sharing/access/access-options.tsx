/** Who a thing can be for, as choices with a title and a line that explains it. */
import type { ReactNode } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import type { IconName } from '../../../../ui'
import type { ShareAudience, ShareKind } from '../../../lib/sharing/audience'
import { everyoneAtText } from '../../../lib/sharing/sharing-texts'

export interface AccessModeOption {
  readonly value: ShareAudience
  readonly icon: IconName
  readonly title: string
  readonly desc: string
  /** Why it cannot be chosen. */
  readonly lockReason?: string | null
  /** What belongs to the choice, such as a password. */
  readonly editor?: ReactNode
}

const projects = () => sharedTranslator('projects')

export const privateAccessOption = (subject: ShareKind): AccessModeOption => ({
  value: 'private',
  icon: 'lock',
  title: projects()('messages.orgSharing.onlyMeTitle'),
  desc: projects()(`messages.orgSharing.onlyMeDesc.${subject}`),
})

export const orgAccessOption = (
  orgName: string | null,
  lockReason: string | null,
): AccessModeOption => ({
  value: 'org',
  icon: 'building',
  title: everyoneAtText(orgName),
  desc: projects()('messages.orgSharing.everyoneAtDesc'),
  lockReason,
})

export const specificAccessOption = (subject: ShareKind): AccessModeOption => ({
  value: 'specific',
  icon: 'people',
  title: projects()('messages.orgSharing.specificTitle'),
  desc: projects()(`messages.orgSharing.specificDesc.${subject}`),
})
