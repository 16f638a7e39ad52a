/** Lets the voice agent use the small pages on the screen, as the person would. */
import { isRecord, textOf } from '../../../../shared/json'
import { readInlineArtifactState, setInlineArtifactState } from '../artifacts/inline-cache'
import { listOnScreenWidgets, type OnScreenWidget } from '../artifacts/on-screen'
import type { CallTools } from './operator'

/**
 * Wraps a tool so that its widget is looked up anew at each call. A key that is not on screen
 * comes back as a sentence the agent can read, nothing is thrown, and `use` does not run.
 */
const withWidget =
  (
    use: (widget: OnScreenWidget, name: string, given: Parameters<CallTools[string]>[0]) => string,
  ) =>
  (given: Parameters<CallTools[string]>[0]): string => {
    const key = textOf(given['key'])
    const widget = listOnScreenWidgets().get(key)
    if (!widget) return `There is no widget on screen with the key "${key}".`
    // An empty title counts as none here, so the key stands in for it.
    return use(widget, `"${widget.artifact.title || key}"`, given)
  }

export const widgetToolHandlers: CallTools = {
  set_widget_state: withWidget(({ artifact }, name, { state }) => {
    if (!isRecord(state)) return 'The state must be a JSON object.'
    return setInlineArtifactState(artifact, state)
      ? `Set the state of ${name}.`
      : 'That state could not be set: it is not JSON, or it is too large.'
  }),
  submit_widget: withWidget(({ artifact, submit }, name, { message }) => {
    // The state is read at the moment of submitting. `?? null` replaces only a missing one: `0` or
    // `false` goes out as it is.
    submit({ state: readInlineArtifactState(artifact) ?? null, message: textOf(message) })
    return `Submitted ${name}.`
  }),
}
