import { Ellipsis } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuOrSheet } from './MenuOrSheet.tsx'
import { useDropdown } from './useDropdown.ts'

interface RowMenuProps extends Pick<ComponentProps<typeof IconButton>, 'size' | 'className' | 'title' | 'disabled'> {
  /** Names the button and its menu, such as "Actions for Lin". */
  label: string
  /** Returns the items. `after` closes the menu before it acts. */
  children: (after: (act: () => void) => () => void) => ReactNode
}

/** The button at the end of a row, with the menu of what can be done with it. */
export function RowMenu({ label, children, ...look }: RowMenuProps) {
  const { button, dropdown } = useDropdown()
  return (
    <>
      <IconButton
        size="sm"
        {...look}
        {...button}
        icon={<Icon icon={Ellipsis} size="sm" />}
        aria-label={label}
        aria-haspopup="menu"
      />
      <MenuOrSheet {...dropdown} label={label} placement="bottom-end">
        {children((act) => () => {
          dropdown.onClose()
          act()
        })}
      </MenuOrSheet>
    </>
  )
}
