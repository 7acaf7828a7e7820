import { useRef, useState } from 'react'

/**
 * The state of a button and of what it opens. Spread `button` on the button, and `dropdown` on the `DropdownPortal` or
 * `MenuOrSheet` beside it.
 */
export function useDropdown() {
  const ref = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return {
    button: { ref, 'aria-expanded': isOpen, onClick: () => setOpen(!isOpen) },
    dropdown: { anchorRef: ref, isOpen, onClose: () => setOpen(false) },
  }
}
