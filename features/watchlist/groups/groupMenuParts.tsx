// What the menus that list groups have in common.
import { Circle } from 'lucide-react'
import './groupMenuParts.css'

/** A group's colour, in the place of a menu item's icon. */
export function GroupDot({ color }: { color: string }) {
  return <Circle size={16} viewBox="-12 -12 48 48" strokeWidth={0} style={{ fill: color }} aria-hidden />
}

export function GroupMenuTitle({ title, hint }: { title: string; hint?: string }) {
  return (
    <div className="group-menu__title" aria-hidden>
      <span>{title}</span>
      <span>{hint}</span>
    </div>
  )
}
