/*
 * Lets the person choose a skill file and previews its name and text. The file itself is held by
 * the dialog above, which sends its content on saving; here it is only read and handed up.
 */
import { useTexts } from '../../../../lib/i18n'
import type { useAct } from '../../../../lib/use-act'
import { Button, Icon } from '../../../../ui'
import { useFileChooser } from '../../../components/common/use-file-chooser'
import { readSkillFile, type SkillFile } from './skill-file'
import '../code-skills.css'

interface SkillImportProps {
  readonly file: SkillFile | null
  readonly onFile: (file: SkillFile) => void
  /**
   * Comes from the dialog, so reading a file shares its busy state and its error message with
   * saving.
   */
  readonly run: ReturnType<typeof useAct>['run']
}

/** Takes a skill from a file, and shows it before it is saved. */
export function SkillImport({ file, onFile, run }: SkillImportProps) {
  const t = useTexts('code')
  // Without a chosen file nothing happens. As onFile is called only after reading has succeeded, a
  // file that fails leaves the earlier one in the preview.
  const take = ([chosen]: readonly File[]) => {
    if (!chosen) return
    void run(
      async () => onFile(await readSkillFile(chosen)),
      t('personalSkill.errors.fileUnreadable'),
    )
  }
  // The accept list only narrows the chooser; readSkillFile checks the ending again.
  const { chooser, chooseFiles } = useFileChooser(take, {
    accept: '.md,.skill',
    multiple: false,
    'aria-label': t('personalSkill.import.fileAriaLabel'),
  })
  return (
    <div className="skill-import">
      {chooser}
      <h3>{t('personalSkill.import.title')}</h3>
      <p>{t('personalSkill.import.description')}</p>
      <div className="skill-import-choice">
        <Button onClick={chooseFiles}>
          <Icon of="paperclip" size={14} />
          {t(file ? 'personalSkill.import.chooseAnother' : 'personalSkill.import.choose')}
        </Button>
        {t('personalSkill.import.limits')}
      </div>
      {file && (
        <figure>
          <figcaption>
            <Icon of="doc" size={14} />
            <span className="cut">{file.name}</span>
          </figcaption>
          <pre>{file.content}</pre>
        </figure>
      )}
    </div>
  )
}
