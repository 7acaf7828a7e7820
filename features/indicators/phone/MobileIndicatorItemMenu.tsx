/*
 * Shows a list of actions as a menu in a bottom sheet, and supplies the icon for the buttons that
 * open it. It keeps no state: the caller builds the actions and mounts the menu for as long as an
 * item is pressed.
 */
import { Ellipsis } from 'lucide-react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'

export interface ItemAction {
  key: string
  label: string
  danger?: boolean
  onSelect: () => void
}

interface MobileIndicatorItemMenuProps {
  title: string
  actions: readonly ItemAction[]
  onClose: () => void
}

export const MoreIcon = () => <Icon icon={Ellipsis} />

/** What can be done with one script or template. It closes before the action runs. */
export function MobileIndicatorItemMenu({ title, actions, onClose }: MobileIndicatorItemMenuProps) {
  return (
    <BottomSheet open density="compact" maxHeight={0.6} title={title} onClose={onClose}>
      <div role="menu" aria-label={title}>
        {actions.map(({ key, label, danger, onSelect }) => (
          <MenuItem
            key={key}
            danger={danger}
            label={label}
            onClick={() => {
              // Both calls run in one click handler, so React batches the state that they set. For
              // "rename" in the templates sheet, the menu goes and the name sheet comes in one
              // render.
              onClose()
              onSelect()
            }}
          />
        ))}
      </div>
    </BottomSheet>
  )
}
