/*
 * Shows the steps of a turn in a modal, as tabs of cells. The tabs are derived from the steps in
 * each render, so a turn that still runs fills in while the modal is open. The only state is the
 * tab that was picked; until there is one, the step the person asked for decides which tab is open
 * and which cell is scrolled to.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import {
  Icon,
  Modal,
  ModalBody,
  ModalHeader,
  ModalSection,
  Tabs,
  TabsList,
  TabsPanel,
  TabsTab,
} from '../../../ui'
import type { TurnStep } from '../../lib/turn/types'
import { scratchpadTabs, scratchpadTitle, type ScratchpadTab } from './scratchpad'
import { ScratchpadCell } from './ScratchpadCell'
import './scratchpad.css'

export interface ScratchpadViewerProps {
  readonly open: boolean
  readonly onClose: () => void
  /** Of one turn, which may still run. */
  readonly steps: readonly TurnStep[]
  /** The step that the person asked for. */
  readonly focusStepId: string
}

/** Lets people look into what the agent did: its code, what it called, and what came back. */
export function ScratchpadViewer({ open, onClose, steps, focusStepId }: ScratchpadViewerProps) {
  const t = useTexts('chat')
  const { isNarrow } = useViewportBreakpoints()
  const tabs = scratchpadTabs(steps)
  // Null until a tab is picked. From then on no cell counts as focused, so coming back to the
  // first tab doesn't scroll to the asked step again.
  const [picked, setPicked] = useState<string | null>(null)
  // Undefined when no cell bears the asked id.
  const asked = tabs.find(({ cells }) => cells.some(({ id }) => id === focusStepId))
  // The picked tab wins while it still exists, then the one with the asked step, then the first.
  // Without any tabs this is undefined, and the text for no steps takes the place of the panel.
  const tab = tabs.find(({ id }) => id === picked) ?? asked ?? tabs[0]
  return (
    <Modal
      open={open}
      onClose={onClose}
      width="min(1040px, 94vw)"
      height="82vh"
      fullBleed={isNarrow}
    >
      <ModalHeader
        leading={<Icon of="code" className="scratchpad-icon" />}
        title={scratchpadTitle(tab)}
        onClose={onClose}
      />
      <Tabs className="scratchpad" value={tab?.id ?? null} onValueChange={setPicked}>
        {tabs.length > 1 && <TabBar tabs={tabs} />}
        {tab ? (
          <TabsPanel key={tab.id} value={tab.id} className="scratchpad-cells">
            {tab.cells.map((cell, index) => (
              <ScratchpadCell
                key={cell.id}
                cell={cell}
                index={index + 1}
                total={tab.cells.length}
                focused={picked === null && cell.id === focusStepId}
              />
            ))}
          </TabsPanel>
        ) : (
          <ModalBody>{t('scratchpad.noSteps')}</ModalBody>
        )}
      </Tabs>
    </Modal>
  )
}

/**
 * Used only from two tabs on. The number beside a name counts the cells of that tab, and can
 * change while the turn runs.
 */
const TabBar = ({ tabs }: { readonly tabs: readonly ScratchpadTab[] }) => (
  <ModalSection flush>
    <TabsList>
      {tabs.map(({ id, name, cells }) => (
        <TabsTab key={id} value={id} title={name}>
          <span className="cut">{name}</span> <span className="num">{cells.length}</span>
        </TabsTab>
      ))}
    </TabsList>
  </ModalSection>
)
