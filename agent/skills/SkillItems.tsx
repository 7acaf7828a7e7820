/*
 * Lists what the user can ask with one click and the ways to get more skills. Users without skills
 * of their own are offered the popular community ones if the hub is available; the others see
 * their own list, each with an edit button. Picking a skill closes the menu and passes its text to
 * onUse, while editing or creating goes through the skill editor. The questions of the open
 * conversation can also be turned into a draft, which is stored only once the editor saves it.
 */
import { MessagesSquare, Pencil, Plus, Users } from 'lucide-react'
import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuHeading, MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { communitySkills } from './community/communitySkills.ts'
import { blurbOf } from './community/skillFacts.ts'
import { useSkillHub } from './community/SkillHub.ts'
import { openSkillEditor } from './editor/skillEditor.ts'
import { deriveShortTitle } from './savedTexts.ts'
import { useSkillsStore } from './SkillsStore.ts'
import { isInSteps, joinSteps, splitSteps } from './skillTexts.ts'

interface SkillItemsProps {
  /** No question can be asked now. */
  disabled: boolean
  /**
   * Receives the skill's text as it is stored.
   */
  onUse: (text: string) => void
  onClose: () => void
  /** The questions of the open conversation, which together can become a skill. */
  questions: readonly string[]
}

/** The user's own questions, as items of the composer's menu. */
export function SkillItems({ disabled, onUse, onClose, questions }: SkillItemsProps) {
  const { t } = useI18n()
  const skills = useSkillsStore((state) => state.skills)
  const { availability, hot, refreshHot, openDialog } = useSkillHub()
  const isHubAvailable = availability === 'available'
  // Asks for the popular skills when the menu items mount. The void drops the promise, since an
  // effect may return only a cleanup function.
  useEffect(() => void refreshHot(), [refreshHot])
  // Empty as soon as the user has one skill, so the community list and the user's own never appear
  // together.
  const offered = isHubAvailable && skills.length === 0 ? hot.items : []
  return (
    <>
      {offered.length > 0 && <MenuHeading>{t('agentCards.skillCommunity.hot')}</MenuHeading>}
      {offered.map((skill) => (
        <MenuItem
          key={skill.id}
          label={skill.name}
          title={blurbOf(skill)}
          trailing={t('agentCards.skillCommunity.saves', { count: skill.saves })}
          aria-disabled={disabled}
          onClick={() => {
            onClose()
            onUse(skill.text)
            // Counting the use is a side matter: it is not awaited, and a failure is swallowed so
            // that it cannot disturb the question already handed on.
            void communitySkills.recordUse(skill.id).catch(() => {})
          }}
        />
      ))}
      {skills.length > 0 && <MenuHeading>{t('agentCards.skills.mine')}</MenuHeading>}
      {skills.map((skill) => (
        <div key={skill.id} className="agent-skill">
          <MenuItem
            label={skill.name}
            title={skill.text}
            aria-disabled={disabled}
            onClick={() => {
              onClose()
              onUse(skill.text)
            }}
          />
          <IconButton
            size="sm"
            icon={<Icon icon={Pencil} size="sm" />}
            aria-label={t('agentCards.skills.editNamed', { name: skill.name })}
            onClick={() => {
              onClose()
              // The skill goes in with its id, so saving replaces it in the list.
              openSkillEditor(skill)
            }}
          />
        </div>
      ))}
      {skills.length + offered.length > 0 && <MenuSeparator />}
      {isHubAvailable && (
        <MenuItem
          data-row="skill-hub"
          icon={<Icon icon={Users} />}
          label={t('agentCards.skillCommunity.entry')}
          title={t('agentCards.skillCommunity.entryHint')}
          onClick={() => {
            onClose()
            openDialog()
          }}
        />
      )}
      {questions.length > 0 && (
        <MenuItem
          icon={<Icon icon={MessagesSquare} />}
          label={t('agentCards.skills.fromConversation')}
          title={t('agentCards.skills.fromConversationHint')}
          trailing={t('agentCards.skills.questionCount', { count: questions.length })}
          onClick={() => {
            onClose()
            // A skill that was used here may have steps of its own.
            const steps = questions.flatMap((question) => (isInSteps(question) ? splitSteps(question) : question))
            // A single question keeps its exact text. Several are joined as steps, with a question
            // that has steps laid out flat: one plain question and one skill of two steps give
            // three steps. The assertion holds because the item is drawn only when there is a
            // question.
            const text = questions.length > 1 ? joinSteps(steps) : questions[0]!
            // Named after the first step and given no id, so saving adds a new skill.
            openSkillEditor({ name: deriveShortTitle(steps[0]!), text })
          }}
        />
      )}
      <MenuItem
        icon={<Icon icon={Plus} />}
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
