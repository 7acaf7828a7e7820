/*
 * Joins a button and a floating layer into one piece, with useDropdown supplying the props that
 * tie them together. The caller provides the content as a function.
 */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'

interface DropdownProps {
  /**
   * Serves as the text of the button and as the accessible name of the layer.
   */
  label: string
  role?: 'menu' | 'dialog'
  /**
   * Receives the closing function, so each item decides for itself whether choosing it closes the
   * layer.
   */
  children: (close: () => void) => ReactNode
}

/**
 * The role goes to both the button and the layer, so the kind of popup announced matches the one
 * that opens. It also picks the class.
 */
export function Dropdown({ label, role = 'menu', children }: DropdownProps) {
  const { button, dropdown } = useDropdown()
  return (
    <>
      <Button {...button} aria-haspopup={role} iconRight={<Icon icon={ChevronDown} size="sm" />}>
        {label}
      </Button>
      <DropdownPortal
        {...dropdown}
        role={role}
        ariaLabel={label}
        className={role === 'menu' ? 'ks-menu' : 'ks-popover kit-stack'}
        autoFocus
      >
        {children(dropdown.onClose)}
      </DropdownPortal>
    </>
  )
}
