import type { ReactNode } from 'react'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import './HubPopover.css'

interface HubPopoverProps {
  title: string
  /** Returns the button that opens it, with these attributes. */
  trigger: (button: ReturnType<typeof useDropdown>['button'] & { 'aria-haspopup': 'dialog' }) => ReactNode
  children: ReactNode
}

/** Explains something of the hub below a button: the rules of a question, or what a period's first three are given. */
export function HubPopover({ title, trigger, children }: HubPopoverProps) {
  const { button, dropdown } = useDropdown()
  return (
    <>
      {trigger({ ...button, 'aria-haspopup': 'dialog' })}
      <DropdownPortal
        {...dropdown}
        role="dialog"
        ariaLabel={title}
        placement="bottom-end"
        className="ks-popover hub-popover"
        autoFocus
      >
        <h3>{title}</h3>
        {children}
      </DropdownPortal>
    </>
  )
}
