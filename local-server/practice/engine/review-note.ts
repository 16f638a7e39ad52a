import type { Scene } from './stage'
import { takeOut } from './take-out'

/** How the page tells what a person has to say about a file, and about which of its lines. */
const NOTE =
  /^Address this review note for (.+?)(?: at lines? (\d+)(?:–(\d+))?)?:\n\n(.+)\n\nInspect/s

export const isReviewNote = (prompt: string) => NOTE.test(prompt)

/** Takes out the lines that the person picked. It can't judge what else they wish for. */
export const answerNote: Scene = async (stage) => {
  const { workspaces } = stage.turn.session()
  const [, place = '', first = '', last = first, note = ''] =
    NOTE.exec(stage.turn.message().prompt) ?? []
  const folder = workspaces.find(({ folder_name: name }) => place.startsWith(`${name}/`))
  const path = place.slice((folder?.folder_name.length ?? 0) + 1)
  const isOut = folder && (await takeOut(stage, folder, path, Number(first), Number(last)))
  await stage.listen()
  const done =
    first === last
      ? `I took line ${first} out of \`${path}\`.`
      : `I took lines ${first} to ${last} out of \`${path}\`.`
  await stage.say(
    [
      `> ${note.replaceAll('\n', '\n> ')}`,
      isOut
        ? done
        : 'I play scenes, and can only take out lines. Pick them in the review, and send the note again. A model of your own can do what you wrote.',
    ].join('\n\n'),
  )
}
