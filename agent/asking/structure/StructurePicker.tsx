/*
 * Keeps a draft of the chosen timeframes and hands it over only when the start button is pressed.
 * Toggling a timeframe rebuilds the selection and, where needed, moves the primary one, so that at
 * least one stays selected and the primary is among them. The select for the primary appears only
 * when there is something to choose between. Until the start, nothing leaves the component.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { StructureChoice } from '#packages/core/agent/TurnRequest.ts'
import { OFFERED_TIMEFRAMES } from './structureChoice.ts'
import './StructurePicker.css'

interface StructurePickerProps {
  /**
   * Only the first render uses it, as the start of the draft. A later change has no effect while
   * the picker stays mounted.
   */
  initial: StructureChoice
  /**
   * Decides which buttons can be pressed. It does not change the selection.
   */
  available: readonly string[]
  /**
   * Blocks only the start button, so the choice can still be edited.
   */
  disabled: boolean
  onStart: (choice: StructureChoice) => void
}

/** Chooses the timeframes of a structure analysis, and the one whose levels count. */
export function StructurePicker({ initial, available, disabled, onStart }: StructurePickerProps) {
  const { t } = useI18n()
  const [choice, setChoice] = useState(initial)
  const [isLastOne, setLastOne] = useState(false)
  const { selected, primary } = choice
  const nameOf = (timeframe: string) => translateTimeframeLabel(timeframe, t)
  const toggle = (timeframe: string) => {
    const isSelected = selected.includes(timeframe)
    // Set on every toggle, so the hint that one must remain goes away with the next change that is
    // accepted.
    setLastOne(isSelected && selected.length === 1)
    if (isSelected && selected.length === 1) return
    // Filtering the offered list keeps its order, whatever the order of the clicks. With 1h, 1d
    // and 1w selected, pressing 15m gives 15m, 1h, 1d, 1w, and pressing 1h gives 1d, 1w.
    const next = OFFERED_TIMEFRAMES.filter((one) => (one === timeframe ? !isSelected : selected.includes(one)))
    // Removing the primary makes the first remaining one primary: without 1d, the list 1h, 1d, 1w
    // falls back on 1h. `next` has a first item because removing the last one has returned above.
    setChoice({ selected: next, primary: next.some((one) => one === primary) ? primary : next[0]! })
  }
  return (
    <div className="structure-picker">
      <div role="group" aria-label={t('chartAgentStructure.set.picker.aria')} className="structure-picker__set">
        {OFFERED_TIMEFRAMES.map((timeframe) => (
          <Button
            key={timeframe}
            size="sm"
            variant="secondary"
            aria-pressed={selected.includes(timeframe)}
            disabled={!available.includes(timeframe)}
            title={
              available.includes(timeframe)
                ? undefined
                : t('chartAgentStructure.set.picker.unavailable', { interval: nameOf(timeframe) })
            }
            onClick={() => toggle(timeframe)}
          >
            {nameOf(timeframe)}
          </Button>
        ))}
      </div>
      <p role="status">
        {isLastOne
          ? t('chartAgentStructure.set.picker.atLeastOne')
          : t('chartAgentStructure.set.picker.status', { count: selected.length })}
      </p>
      <Tooltip content={t('chartAgentStructure.set.picker.primaryAria')}>
        {selected.length > 1 ? (
          <label className="structure-picker__primary">
            {t('chartAgentStructure.set.picker.primaryTitle')}
            <Select
              size="sm"
              value={primary}
              options={selected.map((timeframe) => ({ value: timeframe, label: nameOf(timeframe) }))}
              onChange={(event) => setChoice({ selected, primary: event.target.value })}
            />
          </label>
        ) : (
          <p>{t('chartAgentStructure.set.picker.primaryAuto', { interval: nameOf(primary) })}</p>
        )}
      </Tooltip>
      <Button fullWidth disabled={disabled} onClick={() => onStart(choice)}>
        {t('chartAgentStructure.set.picker.start')}
      </Button>
    </div>
  )
}
