import { asText, type JsonRecord } from '../../../shared/json'
import { plainFileName } from '../../../node/files'
import { joined } from '../../models/joined'
import { refused } from './tool'
import type { ToolAnswer } from './tool'

/** Files of one turn that are longer than the model can write at once. */
interface BegunFiles {
  readonly keep: (args: JsonRecord) => ToolAnswer | null
  /** The text of a file that is written now. Null for the rest of one that had not begun. */
  readonly whole: (file: string, content: string, isRest: boolean) => string | null
  /** It is saved. Until then its rest can be written once more. */
  readonly end: (file: string) => void
  /** Some call a file ready that was never saved. */
  readonly undone: () => string | null
}

const SHOWN_END = 80

export function openBegunFiles(): BegunFiles {
  const texts = new Map<string, string>()
  const heardOf = new Set<string>()
  const whole: BegunFiles['whole'] = (file, content, isRest) => {
    const begun = texts.get(file)
    if (!isRest) return content
    return begun === undefined ? null : joined(begun, content)
  }
  return {
    whole,
    end: (file) => void texts.delete(file),
    undone() {
      const files = [...texts.keys()].filter((file) => !heardOf.has(file))
      for (const file of files) heardOf.add(file)
      return files.length === 0
        ? null
        : `${files.join(', ')} is not saved: its end is missing. Write it with create_file and continues: true, or say that there is no such file.`
    },
    keep({ filename, content, continues }) {
      const file = asText(filename) && plainFileName(asText(filename))
      const part = asText(content)
      if (file === '' || part === '') return null
      const begun = whole(file, part, continues === true) ?? part
      texts.set(file, begun)
      const told = `You had no room to end ${file}, so it is not saved yet. Its first ${begun.length} characters are kept, up to “${begun.slice(-SHOWN_END)}”. Go on with create_file: the same filename, continues: true, and as content only what follows there. Or write the whole file again, but much shorter.`
      return { ...refused(told), shown: file }
    },
  }
}
