/*
 * Shows cards, tabs and collapsible sections in the gallery. The hover and focus samples carry the
 * classes is-hover and is-focus, which holdStates adds to the selectors for the matching
 * pseudo-classes, so those looks can be seen without a pointer or a key.
 */
import { Card, CardRow, Collapsible, Tabs, TabsList, TabsPanel, TabsTab } from '..'
import type { SectionProps } from './samples'

/**
 * Serves as the onActivate handler of the samples, so activating a card or the row changes nothing
 * in this section.
 */
const nothing = () => undefined

export function Containers({ words }: SectionProps) {
  // A tab and its panel are paired by value, and defaultValue names the pair shown first. The tab
  // "off" is disabled and has no panel.
  return (
    <>
      <div className="three">
        <Card padding="snug" interactive onActivate={nothing}>
          Default
        </Card>
        <Card padding="snug" interactive onActivate={nothing} className="is-hover">
          Hover
        </Card>
        <Card padding="snug" interactive onActivate={nothing} className="is-focus">
          Focus
        </Card>
        <Card padding="snug" selected tinted>
          Selected
        </Card>
        <Card as="button" padding="snug" variant="dashed" interactive onActivate={nothing}>
          {words.newTask}
        </Card>
        <CardRow selected onActivate={nothing}>
          Row, selected
        </CardRow>
      </div>
      <Tabs defaultValue="draft">
        <TabsList aria-label={words.history}>
          <TabsTab value="draft">{words.draft}</TabsTab>
          <TabsTab value="comments">{words.comments}</TabsTab>
          <TabsTab value="history" className="is-focus">
            {words.history}
          </TabsTab>
          <TabsTab value="off" disabled>
            {words.locked}
          </TabsTab>
        </TabsList>
        <TabsPanel value="draft">{words.info}</TabsPanel>
        <TabsPanel value="comments">{words.dialogText}</TabsPanel>
        <TabsPanel value="history">{words.passed}</TabsPanel>
      </Tabs>
      <Collapsible title={words.submitted} meta={words.fields} defaultOpen>
        {words.instructionsText}
      </Collapsible>
      <Collapsible title={words.instructions} variant="compact">
        {words.instructionsText}
      </Collapsible>
    </>
  )
}
