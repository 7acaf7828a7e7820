/*
 * Builds the dialog in which a timeframe is chosen, pinned, deleted or newly made. The upper part
 * is a list of rows, built-in timeframes first and the user's own after them, with keyboard
 * movement handled for the whole list by moveFocus. The lower part is a form that parses a count
 * and a unit, checks the result against the shown instrument and then selects it. All lasting
 * state is in the app store; only the unfinished input and its error message are local. Choosing a
 * timeframe closes the menu, while pinning leaves it open.
 */
import { Pin, Trash2 } from 'lucide-react'
import { useState, type FormEvent, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { CUSTOM_TIMEFRAME_UNITS, CUSTOM_UNIT_TRAITS } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import {
  BUILTIN_TIMEFRAME_IDS,
  CUSTOM_TIMEFRAME_MAX_VALUE,
  parseCustomTimeframe,
} from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { maxPinnedTimeframes } from '#state/workspace/charts/timeframeLists.ts'
import { selectActiveTimeframe, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import { ChoiceItem } from '#workbench/controls/ChoiceItem.tsx'
import type { MenuProps } from '#workbench/places/rows.ts'
import {
  allowsOwnTimeframes,
  deleteCustomTimeframe,
  isTimeframeAvailable,
  selectTimeframe,
  unavailableTimeframeTip,
} from './timeframeCommands.ts'

type Unit = (typeof CUSTOM_TIMEFRAME_UNITS)[number]

interface TimeframeRowProps extends MenuProps {
  id: string
  isCustom: boolean
  /**
   * True for one row of the list; the others take focus from the arrow keys.
   */
  isTabStop: boolean
}

/** Every timeframe with its pin, and a form that makes a new one. */
export function TimeframeMenu({ onClose }: MenuProps) {
  const { t } = useI18n()
  const customs = useAppStore((state) => state.customTimeframes)
  const current = useAppStore(selectActiveTimeframe)
  // The built-in ids must come first: a row counts as custom by its index, from
  // BUILTIN_TIMEFRAME_IDS.length on.
  const ids = [...BUILTIN_TIMEFRAME_IDS, ...customs.map(({ id }) => id)]
  // Tab enters the list at the current timeframe. If that is not listed, the first row takes its
  // place, as otherwise Tab could not reach the list at all.
  const tabStop = ids.includes(current) ? current : ids[0]
  return (
    <div className="timeframe-menu">
      <div role="menu" aria-label={t('toolbar.tf.title')} onKeyDown={moveFocus}>
        {ids.map((id, index) => (
          <TimeframeRow
            key={id}
            id={id}
            isCustom={index >= BUILTIN_TIMEFRAME_IDS.length}
            isTabStop={id === tabStop}
            onClose={onClose}
          />
        ))}
      </div>
      <CustomTimeframeForm onClose={onClose} />
    </div>
  )
}

function TimeframeRow({ id, isCustom, isTabStop, onClose }: TimeframeRowProps) {
  const { t } = useI18n()
  const label = useTimeframeLabel()(id)
  const isCurrent = useAppStore((state) => selectActiveTimeframe(state) === id)
  const isAvailable = isTimeframeAvailable(useAppStore(selectShownStock), id)
  const isPinned = useAppStore((state) => state.pinnedTimeframes.includes(id))
  const limit = useAppStore((state) => maxPinnedTimeframes(state.extendedPinnedTimeframesEnabled))
  // Compares the number of stored pins, whichever timeframes they are. It matters only to a row
  // that is not pinned, since a pin can be removed at the limit too.
  const isAtLimit = useAppStore((state) => state.pinnedTimeframes.length >= limit)

  // The menu closes before the question appears. The rest needs only the id and label captured
  // here, so it works after the row is gone, and nothing is deleted unless the user confirms.
  async function confirmDeletion(): Promise<void> {
    onClose()
    const title = t('toolbar.tf.deleteTitle')
    const message = t('toolbar.tf.deleteMessage', { label })
    if (await confirmDialog({ title, message, confirmText: title, variant: 'danger' })) deleteCustomTimeframe(id)
  }

  return (
    <div role="none" className="timeframe-menu__row">
      <ChoiceItem
        kind="radio"
        isChecked={isCurrent}
        label={label}
        tabIndex={isTabStop ? 0 : -1}
        aria-disabled={!isAvailable}
        title={isAvailable ? undefined : unavailableTimeframeTip(id)}
        trailing={isAvailable ? undefined : t('toolbar.tf.unavailable')}
        onClick={() => {
          onClose()
          selectTimeframe(id)
        }}
      />
      {isCustom && (
        <Tooltip content={t('toolbar.tf.deleteAria', { label })}>
          <IconButton
            role="menuitem"
            tabIndex={-1}
            aria-label={t('toolbar.tf.deleteAria', { label })}
            icon={<Icon icon={Trash2} size="sm" />}
            onClick={() => void confirmDeletion()}
          />
        </Tooltip>
      )}
      <TimeframePinButton
        pinned={isPinned}
        isDimmed={!isAvailable && !isCustom}
        reachedLimit={!isPinned && isAtLimit ? limit : undefined}
        onToggle={() => useAppStore.getState().togglePinnedTimeframe(id)}
      />
    </div>
  )
}

interface TimeframePinButtonProps {
  pinned: boolean
  isDimmed: boolean
  /** The number of pins that are allowed, once there is no room for this one. */
  reachedLimit: number | undefined
  onToggle: () => void
}

/** Dimming is only a look: the click goes through, and the store says why it refuses a pin. */
function TimeframePinButton({ pinned, isDimmed, reachedLimit, onToggle }: TimeframePinButtonProps) {
  const { t } = useI18n()
  // With a limit of 5 reached, the text names that 5 in advance; a pinned timeframe gets the text
  // for unpinning, whatever the limit.
  const unpinnedText = reachedLimit ? t('toolbar.tf.pinLimitToast', { limit: reachedLimit }) : t('toolbar.tf.pinnedTip')
  const text = pinned ? t('toolbar.tf.unpinned') : unpinnedText
  return (
    <Tooltip content={text} placement="right">
      <IconButton
        role="menuitemcheckbox"
        tabIndex={-1}
        className="timeframe-menu__pin"
        aria-checked={pinned}
        aria-label={text}
        data-dimmed={isDimmed || reachedLimit !== undefined || undefined}
        icon={<Icon icon={Pin} size="sm" />}
        onClick={onToggle}
      />
    </Tooltip>
  )
}

/**
 * Both fields report their changes up to the form, whose onChange clears the message, so an error
 * does not outlive the input that caused it. If the shown instrument allows no own timeframes, the
 * fields and the button are disabled.
 */
function CustomTimeframeForm({ onClose }: MenuProps) {
  const { t } = useI18n()
  const labelOf = useTimeframeLabel()
  // Kept as typed text, so that half-finished input can stand in the field; it is parsed on
  // submit.
  const [count, setCount] = useState('')
  const [unit, setUnit] = useState<Unit>('m')
  const [problem, setProblem] = useState('')
  const isAvailable = allowsOwnTimeframes(useAppStore(selectShownStock))

  function add(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    const state = useAppStore.getState()
    // There are three outcomes. No id means the count is unusable; an id with an error is a
    // timeframe that exists and is only selected; an id without an error is new and is added
    // first.
    const { error, ...timeframe } = parseCustomTimeframe(
      count,
      unit,
      t(CUSTOM_UNIT_TRAITS[unit].labelKey),
      state.customTimeframes,
    )
    // A timeframe that exists already comes with its id, and is chosen in place of a second one.
    if (!timeframe.id) return setProblem(t('toolbar.tf.countError', { max: CUSTOM_TIMEFRAME_MAX_VALUE }))
    // Checked before anything is stored, so a timeframe that the instrument cannot show is not
    // left behind in the list.
    if (!isTimeframeAvailable(selectShownStock(state), timeframe.id)) {
      // Custom spans of a day or more, such as two days with 2880 minutes, get the message about
      // units. A built-in one such as "1d" gets the general message with its label.
      const isOfDays = timeframe.minutes >= MINUTES_PER_DAY && !BUILTIN_TIMEFRAME_IDS.includes(timeframe.id)
      return setProblem(
        isOfDays ? t('toolbar.tf.customUnits') : t('toolbar.tf.unsupportedTip', { label: labelOf(timeframe.id) }),
      )
    }
    // Adding comes before selecting, so the store already knows the timeframe when its id becomes
    // the current one.
    if (!error) state.addCustomTimeframe(timeframe)
    onClose()
    selectTimeframe(timeframe.id)
  }

  return (
    <form
      className="timeframe-menu__form"
      aria-label={t('toolbar.tf.custom')}
      onSubmit={add}
      onChange={() => setProblem('')}
    >
      <Input
        fullWidth
        inputMode="numeric"
        autoComplete="off"
        disabled={!isAvailable}
        placeholder={isAvailable ? '90' : t('toolbar.tf.unavailable')}
        aria-label={t('toolbar.tf.count')}
        aria-invalid={problem !== ''}
        value={count}
        onChange={(event) => setCount(event.target.value)}
      />
      <Select
        aria-label={t('toolbar.tf.unit')}
        disabled={!isAvailable}
        options={CUSTOM_TIMEFRAME_UNITS.map((value) => ({
          value,
          label: t(CUSTOM_UNIT_TRAITS[value].labelKey).trim(),
        }))}
        value={unit}
        onChange={(event) => setUnit(event.target.value as Unit)}
      />
      <Button type="submit" disabled={!isAvailable}>
        {t('toolbar.tf.add')}
      </Button>
      {problem && <ErrorLine>{problem}</ErrorLine>}
    </form>
  )
}

/** Up and down move between the timeframes, left and right to the buttons of one. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Relies on each child of the menu being one row, with its buttons in the order in which they
  // are shown.
  const rows = [...event.currentTarget.children]
  // Gives -1 when no row holds the focus; rows[-1] is then undefined and the button list empty.
  const rowIndex = rows.findIndex((row) => row.contains(document.activeElement))
  const buttons = [...(rows[rowIndex]?.querySelectorAll('button') ?? [])]
  // Right gives 1, left gives -1 and any other key 0, which sends the choice below to the vertical
  // branch.
  const sideStep = Number(event.key === 'ArrowRight') - Number(event.key === 'ArrowLeft')
  // Sideways there is no wrapping: left from the first button looks up index -1 and right from the
  // last looks past the end, both undefined. A vertical move lands on the first button of the new
  // row, whichever button had the focus before.
  const next = sideStep
    ? buttons[buttons.findIndex((button) => button === document.activeElement) + sideStep]
    : rows[nextNavIndex(rowIndex, rows.length, event.key) ?? -1]?.querySelector('button')
  // Keys that lead nowhere keep their default action, so Tab, Enter and Space work as usual.
  if (!next) return
  event.preventDefault()
  next.focus()
}
