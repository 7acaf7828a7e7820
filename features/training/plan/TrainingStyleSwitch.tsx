/*
 * Lets the user switch between the two trade styles, while the parent holds the chosen one. Under
 * a lock the other option is disabled and both show the locked hint as their title.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import type { TradeStyle } from '#features/training/start/trainingSettings.ts'

const STYLES = ['quick', 'plan'] as const

interface TrainingStyleSwitchProps {
  style: TradeStyle
  /** A trade keeps the style in which it was begun. */
  locked: boolean
  onChange: (style: TradeStyle) => void
}

export function TrainingStyleSwitch({ style, locked, onChange }: TrainingStyleSwitchProps) {
  const { t } = useI18n()
  // The style names are part of the text keys, as in quick and quickHint.
  const text = (name: string) => t(`trainingQuickUi.mode.${name}`)
  return (
    <Segmented
      aria-label={text('aria')}
      value={style}
      options={STYLES.map((value) => ({
        value,
        label: text(value),
        title: text(locked ? 'lockedHint' : `${value}Hint`),
        disabled: locked && value !== style,
      }))}
      onChange={onChange}
    />
  )
}
