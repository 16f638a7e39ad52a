/*
 * Checks when a form in an answer is opened, by rendering the answer body and then reading the
 * form store. The first test sets an answer that was watched as it came against one that was
 * already complete when drawn. The second covers a form without an id and what a new form does to
 * typed values.
 */
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import {
  getDataVaultFormSpec,
  getFormValuesSnapshot,
  setDataVaultFormSpec,
  setFormValuesSnapshot,
} from '../../../state/store/data-vault-forms'
import { TranscriptContext, type TranscriptFacts } from '../../chat/transcript-context'
import { AnswerBody } from './AnswerBody'

const FORM = 'Please:\n\n```data-vault-form\n{"form_id":"till","title":"Connect the till"}\n```'

/**
 * Binds the task once, so that later calls render the same tree and the component keeps its state.
 * Each case takes its own task id, because the store is read by it.
 */
function draw(taskId: string) {
  const facts: TranscriptFacts = {
    taskId,
    projectId: null,
    projectName: null,
    projectPath: '',
    showFigureSources: false,
    viewFile: () => {},
    harness: null,
    model: null,
    pane: false,
    send: null,
  }
  return (text: string, complete: boolean) => (
    <TranscriptContext value={facts}>
      <AnswerBody id={taskId} steps={[]} text={text} complete={complete} />
    </TranscriptContext>
  )
}

test('a form opens when the person was there as it came, even with the whole answer at once', () => {
  const body = draw('now')
  // Mounting with complete set to false is what counts as being there. Nothing is drawn yet, but
  // the component remembers it.
  const { rerender } = render(body('', false))
  rerender(body(FORM, true))
  expect(getDataVaultFormSpec('now')).toMatchObject({ title: 'Connect the till' })

  // Mounted with the answer already complete, so the same text opens nothing.
  render(draw('earlier')(FORM, true))
  expect(getDataVaultFormSpec('earlier')).toBeNull()
})

test('a form without an id opens as well, and one for another service takes its place', () => {
  const body = draw('nameless')
  const { rerender } = render(body('', false))
  const formFor = (engine: string) => `\`\`\`data-vault-form\n{"engine":"${engine}"}\n\`\`\``
  rerender(body(formFor('till'), true))
  expect(getDataVaultFormSpec('nameless')).toEqual({ engine: 'till' })
  // Typed values for the first form, so that the null at the end shows that the second form
  // dropped them.
  const typed = { formId: '', title: '', method: null, methodLabel: '', fields: { host: 'till' } }
  setFormValuesSnapshot('nameless', typed)
  setDataVaultFormSpec('nameless', { engine: 'scales' })
  expect(getFormValuesSnapshot('nameless')).toBeNull()
})
