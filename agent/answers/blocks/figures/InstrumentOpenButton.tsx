import type { ReactNode } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import '#agent/answers/blocks/openButton.css'

export interface InstrumentOpenAction {
  label: string
  onOpen: () => void
  /** Why the instrument can't be opened now. */
  disabledReason?: string | undefined
}

/** What stands for an instrument, as a button that opens it if there is an action. */
export function InstrumentOpenButton({
  open,
  children,
}: {
  open?: InstrumentOpenAction | undefined
  children: ReactNode
}) {
  if (!open) return children
  const { label, onOpen, disabledReason } = open
  return (
    <Tooltip content={disabledReason ?? label}>
      <Button
        variant="ghost"
        size="xs"
        className="answer-open"
        aria-label={label}
        disabled={disabledReason !== undefined}
        {...(disabledReason === undefined && { onClick: onOpen })}
      >
        {children}
      </Button>
    </Tooltip>
  )
}
