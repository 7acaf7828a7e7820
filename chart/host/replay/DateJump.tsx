import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { ABOVE_BUTTON } from './SpeedButton.tsx'

/** The dates are written "YYYY-MM-DD". An earlier one than the chart has is looked for. */
export interface DateJumpProps {
  maxDate: string | undefined
  /** Ends when the date is reached or refused. Its bars may have to be loaded first. */
  onJumpToDate: (date: string) => Promise<void>
  initialDate?: string | undefined
}

/** The browser refuses a later date than `maxDate`, and says so. */
export function DateJump({ maxDate, onJumpToDate, initialDate = '' }: DateJumpProps) {
  const { t } = useI18n()
  const [date, setDate] = useState(initialDate)
  const [isJumping, setJumping] = useState(false)
  async function jump(): Promise<void> {
    setJumping(true)
    await onJumpToDate(date)
    setJumping(false)
  }
  return (
    <form
      className="replay-date-jump"
      onSubmit={(event) => {
        event.preventDefault()
        void jump()
      }}
    >
      <Input
        type="date"
        size="sm"
        aria-label={t('chartUi.scissors.dateAria')}
        min="1970-01-01"
        max={maxDate}
        value={date}
        onChange={(event) => {
          setDate(event.target.value)
          // Another date needn't wait for the end of a long way to the first one.
          setJumping(false)
        }}
      />
      <Button type="submit" size="sm" disabled={!date} loading={isJumping}>
        {t('chartUi.scissors.dateGo')}
      </Button>
    </form>
  )
}

/** Opens the field above itself, where a bar has no room for it. */
export function DateButton({ maxDate, onJumpToDate, initialDate, ...face }: DateJumpProps & ButtonProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const label = t('chartUi.replay.jumpToDate')
  const jump = async (chosen: string) => {
    await onJumpToDate(chosen)
    dropdown.onClose()
  }
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <Button {...button} {...face} variant="ghost" aria-haspopup="dialog" />
      </Tooltip>
      <DropdownPortal
        {...dropdown}
        {...ABOVE_BUTTON}
        role="dialog"
        className="ks-popover replay-bar__jump"
        ariaLabel={label}
      >
        <DateJump maxDate={maxDate} initialDate={initialDate} onJumpToDate={jump} />
      </DropdownPortal>
    </>
  )
}
