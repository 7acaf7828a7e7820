/*
 * Shows each question as a button that hands its whole text to onPick, and renders nothing for an
 * empty list. The text is also the React key, so the questions must differ from one another.
 */
import { CornerDownRight } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import './FollowUpChips.css'

interface FollowUpChipsProps {
  items: readonly string[]
  disabled?: boolean
  onPick: (question: string) => void
}

/** Questions that go on from an answer. */
export function FollowUpChips({ items, disabled = false, onPick }: FollowUpChipsProps) {
  const { t } = useI18n()
  if (items.length === 0) return null
  return (
    <ul className="follow-ups" aria-label={t('chartAgent.followUpsAria')}>
      {items.map((question) => (
        <li key={question}>
          <button type="button" disabled={disabled} onClick={() => onPick(question)}>
            <Icon icon={CornerDownRight} size="sm" aria-hidden />
            <span>{question}</span>
          </button>
        </li>
      ))}
    </ul>
  )
}
