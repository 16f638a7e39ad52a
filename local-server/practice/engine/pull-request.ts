import { ownCommands } from '../../workbench/tools/own-commands'
import { RIGHT, WRONG } from './sample'
import type { Scene } from './stage'
import { takeOut } from './take-out'

/** How the page asks for an answer to a colleague. */
export const IS_THREAD = /^Address this review thread/

const ORDER = 'src/order.js'

/** Runs the tests itself, and knows one fault: the practice bakery’s. */
export const mendCheck: Scene = async (stage) => {
  const folder = stage.turn.session().workspaces[0]?.workspace_path ?? ''
  const [test] = (await ownCommands(folder)).tests
  await stage.think('**Reading the failing check** I should see it fail here first.')
  const before = test === undefined ? null : await stage.run(test)
  await stage.read(stage.at(ORDER))
  const edited = await stage.edit(stage.at(ORDER), WRONG, RIGHT)
  const after = test === undefined || !edited.ok ? before : await stage.run(test)
  await stage.listen()
  await stage.say(
    edited.ok && after?.ok
      ? 'The thirteenth roll is free now, no longer the twelfth. All tests pass.'
      : 'I play scenes, and know only the fault of the practice bakery. A model of your own can mend this.',
  )
}

/** Takes the line away that a colleague has spoken of. */
export const answerThread: Scene = async (stage) => {
  const [folder] = stage.turn.session().workspaces
  const [, path = '', line = ''] =
    /” \(([^()]+):(\d+)\)\. Inspect/.exec(stage.turn.message().prompt) ?? []
  const isOut = folder && (await takeOut(stage, folder, path, Number(line), Number(line)))
  await stage.listen()
  await stage.say(
    isOut
      ? `I took line ${line} out of \`${path}\`.`
      : 'The line that this is about is not there any more.',
  )
}
