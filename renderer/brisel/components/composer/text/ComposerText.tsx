import { useSkillLabels } from '../../../state/data/skill-catalogue'
import type { SlashMenuItem } from './slash-menu'
import { TextField, type TextFieldProps } from './TextField'
import { useSlashMenu } from './use-slash-menu'
import { useTextPlace } from './use-text-place'

interface ComposerTextProps extends TextFieldProps {
  /** What the slash menu offers besides skills. */
  readonly slashActions: readonly SlashMenuItem[]
  readonly projectName?: string
}

/** The field of the chat's composer: it knows the names of skills. */
export function ComposerText({ slashActions, projectName, ...field }: ComposerTextProps) {
  const { text, onText } = field
  const place = useTextPlace(text, onText)
  const menu = useSlashMenu({ text, place, slashActions, projectName })
  return <TextField {...field} place={place} menu={menu} names={useSkillLabels()} />
}
