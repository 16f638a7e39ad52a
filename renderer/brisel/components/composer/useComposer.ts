/** What every composer knows: its files, the models and the connections. */
import { useMemo, useSyncExternalStore } from 'react'
import { subscribeDraftAttachments } from '../../../lib/drafts/composer-attachments'
import type { ComposerProps } from './Composer'
import { toggleDisabledConnection } from './connections'
import type { ConnectionRef } from '../../lib/turn/types'
import { attachFiles, removeAttachment } from '../../state/actions/attachments'
import { useConnectors } from '../../state/data/connections'
import { useOfferedModels } from '../../state/data/models'
import { composerAttachments } from '../../state/store/composer'

type Files = Pick<ComposerProps, 'attachments' | 'onAttachFiles' | 'onRemoveAttachment'>

/** The files of a composer, and how they come and go. */
export function useComposerFiles(key: string): Files {
  const attachments = useSyncExternalStore(subscribeDraftAttachments, () =>
    composerAttachments(key),
  )
  return useMemo(
    () => ({
      attachments,
      onAttachFiles: (files) => attachFiles(key, files),
      onRemoveAttachment: (id) => removeAttachment(key, id),
    }),
    [key, attachments],
  )
}

interface ModelPicks {
  readonly model: string
  readonly effort: string
}
type Models = Pick<
  ComposerProps,
  'model' | 'models' | 'modelMeta' | 'onModelChange' | 'effort' | 'onEffortChange'
>

/** The models to pick from, and what is picked. */
export function useComposerModels(
  { model, effort }: ModelPicks,
  onPick: (change: Partial<ModelPicks>) => void,
): Models {
  return {
    ...useOfferedModels(),
    model: useMemo(() => ({ id: model }), [model]),
    onModelChange: ({ id }) => onPick({ model: id }),
    effort,
    onEffortChange: (level) => onPick({ effort: level }),
  }
}

type Connectors = Pick<
  ComposerProps,
  'connectors' | 'disabledConnections' | 'onUpdateConnectorMute'
>

/** The connections that the agent may use, and those switched off for a task. */
export function useComposerConnectors(
  disabled: readonly ConnectionRef[],
  onChange: (disabled: readonly ConnectionRef[]) => void,
): Connectors {
  return {
    connectors: useConnectors(),
    disabledConnections: disabled,
    onUpdateConnectorMute: (connector, isDisabled) =>
      onChange(toggleDisabledConnection(disabled, connector, isDisabled)),
  }
}
