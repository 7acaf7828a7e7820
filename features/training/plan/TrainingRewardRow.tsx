/*
 * Offers fixed ratios and a field for another one, and turns the chosen ratio into a target price
 * for the caller to apply. The target isn't stored here: it comes back as a prop, from which the
 * pressed button is worked out.
 */
import { useState, type FormEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'
import type { TrainingSide } from '#packages/core/training/TrainingRun.ts'
import { rewardToRisk, targetForRatio } from './planRules.ts'

const RATIOS = [1, 2, 3]
/** A target lies on a whole price unit, so its ratio is seldom exact. */
const TOLERANCE = 0.05

interface TrainingRewardRowProps {
  side: TrainingSide
  entryCents: number
  stopCents: number
  /**
   * Null while no target is set; the row can then still work one out from entry and stop.
   */
  targetCents: number | null
  onApply: (cents: number) => void
}

/** Sets the target by how many times the risk it is to bring. */
export function TrainingRewardRow({ side, entryCents, stopCents, targetCents, onApply }: TrainingRewardRowProps) {
  const { t } = useI18n()
  const [text, setText] = useState('')
  const prices = { entry: entryCents, stop: stopCents, target: targetCents }
  // The ratio of the current prices, or null. With a risk of 300 and a reward of 590 it is about
  // 1.97, within the tolerance of 2, so that button shows as pressed.
  const shown = rewardToRisk(prices)
  // Returns whether the ratio led to a target. The caller hears nothing when it didn't.
  const apply = (ratio: number): boolean => {
    const target = targetForRatio(prices, side, ratio)
    if (target !== null) onApply(target)
    return target !== null
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Text that is no number is passed on as NaN, for which targetForRatio is expected to find no
    // target. The field is emptied only after success, so a refused entry stays there to be
    // corrected.
    if (apply(parseTypedNumber(text) ?? NaN)) setText('')
  }
  return (
    <form
      className="training-reward"
      role="group"
      aria-label={t('miscUi.training.panel.rewardLabel')}
      onSubmit={submit}
    >
      {RATIOS.map((ratio) => (
        <Button
          key={ratio}
          size="sm"
          aria-pressed={shown !== null && Math.abs(shown - ratio) < TOLERANCE}
          aria-label={t('miscUi.training.dock.rewardRatio', { ratio })}
          onClick={() => apply(ratio)}
        >
          1:{ratio}
        </Button>
      ))}
      <Input
        size="sm"
        value={text}
        inputMode="decimal"
        autoComplete="off"
        placeholder={t('miscUi.training.panel.rewardCustom')}
        aria-label={t('miscUi.training.dock.rewardCustomAria')}
        onChange={({ target }) => setText(target.value)}
      />
    </form>
  )
}
