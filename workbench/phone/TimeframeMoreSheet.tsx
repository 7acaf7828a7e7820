/*
 * Renders the phone's sheet of timeframes: chips for the built-in and the custom ones, a switch
 * into pin editing, and a row that reads a new timeframe from a count and a unit. Pins, custom
 * timeframes and the current selection live in the app store, while the editing switch and the
 * half-typed input are local state and go when the sheet unmounts. The chips and the row both
 * check the shown instrument before they select. Either way the sheet closes first and the
 * timeframe is selected after that.
 */
import { Check, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { CUSTOM_TIMEFRAME_UNITS, CUSTOM_UNIT_TRAITS } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import type { MenuProps } from '#workbench/places/rows.ts'
import {
  allowsOwnTimeframes,
  deleteCustomTimeframe,
  isTimeframeAvailable,
  selectTimeframe,
  unavailableTimeframeTip,
} from '#workbench/toolbar/timeframes/timeframeCommands.ts'
import { readCustomTimeframe, type TimeframeUnit } from './customTimeframeInput.ts'
import './TimeframeMoreSheet.css'

/** Every timeframe as a chip. While the pins are edited, a press pins it to the line above the chart. */
export function TimeframeMoreSheet({ onClose }: MenuProps) {
  const { t } = useI18n()
  const customs = useAppStore((state) => state.customTimeframes)
  const [isEditing, setEditing] = useState(false)
  return (
    <div className="timeframe-sheet">
      <div className="timeframe-sheet__chips">
        {[...BUILTIN_TIMEFRAME_IDS, ...customs.map(({ id }) => id)].map((id, index) => (
          <TimeframeChip
            key={id}
            id={id}
            isCustom={index >= BUILTIN_TIMEFRAME_IDS.length}
            isEditing={isEditing}
            onClose={onClose}
          />
        ))}
      </div>
      <Button variant="ghost" onClick={() => setEditing(!isEditing)}>
        {t(isEditing ? 'toolbar.tf.editDone' : 'toolbar.tf.editPins')}
      </Button>
      <CustomTimeframeRow onClose={onClose} />
    </div>
  )
}

interface TimeframeChipProps extends MenuProps {
  id: string
  /**
   * True for the chips that come after the built-in ones in the joined list. Only these get a
   * delete button, and only during editing.
   */
  isCustom: boolean
  isEditing: boolean
}

/**
 * A press has one of three results: it toggles the pin, selects the timeframe and closes the
 * sheet, or explains why the timeframe can't be had.
 */
function TimeframeChip({ id, isCustom, isEditing, onClose }: TimeframeChipProps) {
  const { t } = useI18n()
  const label = useTimeframeLabel()(id)
  // Compared inside the selector, so that the chip follows a yes or no about itself instead of the
  // current id.
  const isCurrent = useAppStore((state) => selectActiveTimeframe(state) === id)
  const isPinned = useAppStore((state) => state.pinnedTimeframes.includes(id))
  const isAvailable = isTimeframeAvailable(useAppStore(selectShownStock), id)
  // The pressed look changes its meaning with the mode: pinned while editing, current otherwise.
  const isMarked = isEditing ? isPinned : isCurrent

  function press(): void {
    // A pin can be removed even where the instrument lacks the timeframe, or it would be stuck
    // there. An unavailable timeframe without a pin can't get one, and falls through to the tip.
    if (isEditing && (isPinned || isAvailable)) {
      triggerHaptic('select')
      // The store refuses more pins than there is room for, and says so.
      useAppStore.getState().togglePinnedTimeframe(id)
    } else if (isAvailable) {
      // Reached only outside editing, because an available chip is already handled above while the
      // pins are edited.
      triggerHaptic('select')
      onClose()
      selectTimeframe(id)
    } else {
      triggerHaptic('warning')
      notify.info(unavailableTimeframeTip(id))
    }
  }

  // The button is marked with aria-disabled and not with disabled, since a press on an unavailable
  // chip still has to reach press() for its tip. The condition matches the case in which press()
  // only warns.
  return (
    <div className="timeframe-sheet__chip">
      <Button
        fullWidth
        variant="ghost"
        aria-pressed={isMarked}
        aria-disabled={!isAvailable && !(isEditing && isPinned)}
        icon={isEditing && isPinned && <Icon icon={Check} size="sm" />}
        onClick={press}
      >
        {label}
        {!isAvailable && <small>{t('toolbar.tf.unavailable')}</small>}
      </Button>
      {isEditing && isCustom && (
        <IconButton
          className="timeframe-sheet__delete"
          aria-label={t('toolbar.tf.deleteAria', { label })}
          icon={<Icon icon={Trash2} size="sm" />}
          onClick={() => deleteCustomTimeframe(id)}
        />
      )}
    </div>
  )
}

function CustomTimeframeRow({ onClose }: MenuProps) {
  const { t } = useI18n()
  const customs = useAppStore((state) => state.customTimeframes)
  const symbol = useAppStore(selectShownStock)
  // Closes both fields for the instrument as a whole. Where they are open, a single timeframe can
  // still come back as blocked.
  const isAvailable = allowsOwnTimeframes(symbol)
  // Kept as the raw text, so that a blank field and a wrong number remain different cases.
  const [count, setCount] = useState('')
  const [unit, setUnit] = useState<TimeframeUnit>('m')
  // Worked out anew in each render and never stored, so the message, the label and the button
  // can't lag behind the fields.
  const input = readCustomTimeframe({ count, unit, customs, symbol }, t)
  // Only the 'existing' and 'create' results have a timeframe. As a const, this check also narrows
  // the type of `input` wherever it is tested.
  const isUsable = 'timeframe' in input && !input.blocked

  function use(): void {
    // The button is shown only for usable input, but Enter in the field calls this at any time.
    if (!isUsable) return
    triggerHaptic('select')
    // A new timeframe has to be in the store before its id is selected. An existing one is
    // selected without being added again.
    if (input.kind === 'create') useAppStore.getState().addCustomTimeframe(input.timeframe)
    onClose()
    selectTimeframe(input.timeframe.id)
  }

  // Blank input shows neither an error nor a button. Invalid and blocked input each show an error
  // line in place of the button.
  return (
    <section className="timeframe-sheet__custom" aria-label={t('toolbar.tf.custom')}>
      <Input
        fullWidth
        inputMode="numeric"
        autoComplete="off"
        disabled={!isAvailable}
        placeholder={isAvailable ? '90' : t('toolbar.tf.unavailable')}
        aria-label={t('toolbar.tf.count')}
        aria-invalid={input.kind === 'invalid'}
        value={count}
        onChange={(event) => setCount(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && use()}
      />
      <Select
        aria-label={t('toolbar.tf.unit')}
        disabled={!isAvailable}
        options={CUSTOM_TIMEFRAME_UNITS.map((value) => ({
          value,
          label: t(CUSTOM_UNIT_TRAITS[value].labelKey).trim(),
        }))}
        value={unit}
        onChange={(event) => setUnit(event.target.value as TimeframeUnit)}
      />
      {input.kind === 'invalid' && <ErrorLine>{input.message}</ErrorLine>}
      {'timeframe' in input && input.blocked && (
        <ErrorLine>{t('toolbar.tf.unsupportedTip', { label: input.label })}</ErrorLine>
      )}
      {isUsable && (
        <Button variant="primary" fullWidth onClick={use}>
          {t(input.kind === 'create' ? 'toolbar.tf.createAction' : 'toolbar.tf.existingAction', { label: input.label })}
        </Button>
      )}
    </section>
  )
}
