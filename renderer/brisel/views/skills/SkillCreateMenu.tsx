/*
 * A button with a menu for starting a new skill by writing it, by describing it in a new task, or
 * by uploading it. The menu holds no state and hands each choice to a function defined elsewhere.
 */
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Menu } from '../../../ui'
import { prefillNewTask } from '../../state/navigation'
import { uploadSkill, writeSkill } from './skill-actions'

/** Three ways to a new skill. */
export function SkillCreateMenu() {
  const t = useTexts('library')
  return (
    <Menu
      width={220}
      items={[
        {
          id: 'write',
          label: t('skills.create.write'),
          icon: <Icon of="edit" size={14} />,
          // writeSkill can also take a skill to edit, as the detail page does. The wrapper makes
          // sure that nothing the menu passes to onClick is taken for one.
          onClick: () => writeSkill(),
        },
        {
          id: 'brisel',
          label: t('skills.create.brisel', { product: brandProductName() }),
          icon: <Icon of="sparkles" size={14} />,
          // Opens the way through a new task, with a translated request as its text.
          onClick: () => prefillNewTask(t('skills.create.briselPrefill')),
        },
        {
          id: 'upload',
          label: t('skills.create.upload'),
          icon: <Icon of="upload" size={14} />,
          onClick: uploadSkill,
        },
      ]}
      trigger={
        <Button variant="primary">
          <Icon of="plus" size={14} />
          {t('skills.create.button')}
          <Icon of="chevDown" size={12} />
        </Button>
      }
    />
  )
}
