import { useRef, type ReactNode, type RefObject } from 'react'
import { useMenuRovingFocus } from '#app/kit/interaction/useMenuRovingFocus.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { WaitingMenu } from '#app/kit/menu/WaitingMenu.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import type { MenuButtonRow } from '#workbench/places/rows.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'
import { PaneErrorBoundary } from './PaneErrorBoundary.tsx'

interface MenuSurfaceProps {
  /** The content's screen, which may still have to load. */
  screen: MenuButtonRow['menu']
  /** Names the menu in a report of its failure. */
  name: string
  label: string
  anchorRef: RefObject<HTMLElement | null>
  isOpen: boolean
  onClose: () => void
  role?: MenuButtonRow['menuRole']
  placement?: MenuButtonRow['placement']
  children: ReactNode
}

/**
 * A drop-down at its button, or a sheet in a narrow window. It appears together with its content, so that it is placed
 * once and the keyboard finds the items.
 */
export function MenuSurface({ screen, name, label, role = 'menu', children, ...menu }: MenuSurfaceProps) {
  const content = <PaneErrorBoundary pane={name}>{children}</PaneErrorBoundary>
  return (
    <LateBoundary screen={screen} mayLoad={menu.isOpen} fallback={<WaitingMenu {...menu} />}>
      {useIsNarrow() ? (
        <BottomSheet open={menu.isOpen} onClose={menu.onClose} title={label} className="menu-sheet" noPadding>
          {role === 'menu' ? <SheetMenu label={label}>{content}</SheetMenu> : content}
        </BottomSheet>
      ) : (
        <DropdownPortal {...menu} role={role} ariaLabel={label} className="ks-menu" autoFocus>
          {content}
        </DropdownPortal>
      )}
    </LateBoundary>
  )
}

export function SheetMenu({ label, children }: { label: string; children: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null)
  useMenuRovingFocus(ref, { autoFocus: false, restoreFocus: false })
  return (
    <div ref={ref} role="menu" aria-label={label}>
      {children}
    </div>
  )
}
