import { ChevronDown } from 'lucide-react'
import { useRef, useState, type ReactNode } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'

interface DropdownProps {
  label: string
  role?: 'menu' | 'dialog'
  children: (close: () => void) => ReactNode
}

export function Dropdown({ label, role = 'menu', children }: DropdownProps) {
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <>
      <Button
        ref={anchorRef}
        aria-haspopup={role}
        aria-expanded={isOpen}
        iconRight={<Icon icon={ChevronDown} size="sm" />}
        onClick={() => setOpen(!isOpen)}
      >
        {label}
      </Button>
      <DropdownPortal
        anchorRef={anchorRef}
        isOpen={isOpen}
        onClose={close}
        role={role}
        ariaLabel={label}
        className={role === 'menu' ? 'ks-menu' : 'ks-popover kit-stack'}
        autoFocus
      >
        {children(close)}
      </DropdownPortal>
    </>
  )
}
