import { Pencil } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { openSkillEditor } from './skillEditor.ts'
import { useSkillsStore, type Skill } from './SkillsStore.ts'
import { joinSteps } from './skillTexts.ts'

interface SkillItemsProps {
  /** No question can be asked now. */
  disabled: boolean
  onUse: (skill: Skill) => void
  onClose: () => void
  /** The questions of the open conversation, which together can become a skill. */
  questions: readonly string[]
}

/** The user's own questions, as items of the composer's menu. */
export function SkillItems({ disabled, onUse, onClose, questions }: SkillItemsProps) {
  const { t } = useI18n()
  const skills = useSkillsStore((state) => state.skills)
  return (
    <>
      {skills.map((skill) => (
        <div key={skill.id} className="agent-skill">
          <MenuItem
            label={skill.name}
            title={skill.text}
            aria-disabled={disabled}
            onClick={() => {
              onClose()
              onUse(skill)
            }}
          />
          <IconButton
            size="sm"
            icon={<Icon icon={Pencil} size="sm" />}
            aria-label={t('agentCards.skills.editNamed', { name: skill.name })}
            onClick={() => {
              onClose()
              openSkillEditor(skill)
            }}
          />
        </div>
      ))}
      {questions.length > 0 && (
        <MenuItem
          label={t('agentCards.skills.fromConversation')}
          title={t('agentCards.skills.fromConversationHint')}
          trailing={t('agentCards.skills.questionCount', { count: questions.length })}
          onClick={() => {
            onClose()
            openSkillEditor({ name: '', text: questions.length > 1 ? joinSteps(questions) : questions[0]! })
          }}
        />
      )}
      <MenuItem
        label={t('agentCards.skills.create')}
        title={t('agentCards.skills.empty')}
        onClick={() => {
          onClose()
          openSkillEditor()
        }}
      />
    </>
  )
}
