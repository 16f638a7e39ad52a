import type { JsonRecord } from '../../../shared/json'
import type { Stores } from '../../stores'
import type { Stage, Task, ToolRun } from '../agent'
import type { Image } from '../../models/model'
import type { WholeFiles } from './whole-files'

/** Something that a model can do for a person. */
export interface Tool {
  readonly name: string
  /** For the model: what it does, and when to use it. */
  readonly description: string
  /** A JSON schema. Not every model keeps to it. */
  readonly parameters: JsonRecord
  /** What the person reads while it runs. */
  readonly label: string
  /** The name of the added server that it belongs to. The app's own have none. */
  readonly server?: string
  /** Of no use to a model that sees none. */
  readonly givesPictures?: true
  /** A thrown error is told to the model as a failure without details. */
  readonly run: (args: JsonRecord, step: ToolRun) => Promise<ToolAnswer>
  /** Keeps the beginning of a call that the model had no room to end. Other tools do nothing then. */
  readonly keepBegun?: (args: JsonRecord) => ToolAnswer | null
  /** What is still undone when the model ends its work. Told once: then it may end. */
  readonly undone?: () => string | null
}

export interface ToolAnswer {
  /** For the model. A failure says what to do instead. */
  readonly text: string
  readonly ok: boolean
  /** For the person, where the model's text is not for them. */
  readonly shown?: string
  readonly images?: readonly Image[]
}

/** Where a tool does its work: one turn of one task. */
export interface Workplace {
  readonly task: Task
  readonly stage: Stage
  readonly stores: Stores
  readonly wholeFiles: WholeFiles
  /** The program that checks pages, where the app named one. */
  readonly pageChecker: string
}

/** Tools of one subject. They may depend on what is connected or switched on. */
export type Toolkit = (place: Workplace) => readonly Tool[] | Promise<readonly Tool[]>

export const succeeded = (text: string, shown?: string): ToolAnswer => ({
  text,
  ok: true,
  ...(shown === undefined ? {} : { shown }),
})

export const refused = (text: string): ToolAnswer => ({ text, ok: false })
