import type { ReactNode, RefObject } from 'react'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'

interface ActionBarMenuProps {
  anchorRef: RefObject<HTMLElement | null>
  onClose: () => void
  ariaLabel: string
  /** The kit's `MenuItem`s. */
  children: ReactNode
}

/** The menu of a button in the action bar. It is open for as long as it is mounted. */
export function ActionBarMenu({ ariaLabel, ...menu }: ActionBarMenuProps) {
  return <MenuOrSheet {...menu} isOpen label={ariaLabel} placement="top-end" />
}
