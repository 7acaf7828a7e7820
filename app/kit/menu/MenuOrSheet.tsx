import { useRef, type ReactNode } from 'react'
import { useMenuRovingFocus } from '#app/kit/interaction/useMenuRovingFocus.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { classNames } from '#app/kit/classNames.ts'
import { DropdownPortal, type DropdownPortalProps } from './DropdownPortal.tsx'

/** The sheet may be opened from a dialog, so it takes the layer of the drop-down that it stands in for. */
const SHEET_Z_INDEX = 1200

interface MenuOrSheetProps extends Pick<
  DropdownPortalProps,
  'anchorRef' | 'isOpen' | 'onClose' | 'placement' | 'className'
> {
  label: string
  children: ReactNode
}

/** Menu items in a drop-down at their anchor, or in a sheet in the phone layout. */
export function MenuOrSheet({ label, className, children, ...menu }: MenuOrSheetProps) {
  return usePhoneLayout() ? (
    <BottomSheet open={menu.isOpen} onClose={menu.onClose} title={label} layerZIndex={SHEET_Z_INDEX} noPadding>
      <SheetItems label={label} className={className}>
        {children}
      </SheetItems>
    </BottomSheet>
  ) : (
    <DropdownPortal {...menu} role="menu" ariaLabel={label} className={classNames('ks-menu', className)} autoFocus>
      {children}
    </DropdownPortal>
  )
}

function SheetItems({ label, className, children }: Pick<MenuOrSheetProps, 'label' | 'className' | 'children'>) {
  const ref = useRef<HTMLDivElement>(null)
  useMenuRovingFocus(ref, { autoFocus: false, restoreFocus: false })
  return (
    <div ref={ref} role="menu" aria-label={label} className={classNames('ks-menu--sheet', className)}>
      {children}
    </div>
  )
}
