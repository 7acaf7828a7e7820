/*
 * Turns a list of reason codes into chips with translated labels. It holds no state: the parent
 * passes the chosen reason in and receives a new one through `onChoose`.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'

interface ReasonChooserProps<Reason extends string> {
  label: string
  reasons: readonly Reason[]
  /**
   * Undefined until a first choice. The cast below only satisfies the type of the chips.
   */
  chosen: Reason | undefined
  onChoose: (reason: Reason) => void
}

/** Why somebody dislikes or reports a skill. One reason is chosen. */
export function ReasonChooser<Reason extends string>({ label, reasons, chosen, onChoose }: ReasonChooserProps<Reason>) {
  const { t } = useI18n()
  return (
    <FilterChips
      size="sm"
      aria-label={label}
      options={reasons.map((value) => ({ value, label: t(`agentCards.skillCommunity.reasons.${value}`) }))}
      value={chosen as Reason}
      onChange={onChoose}
    />
  )
}
