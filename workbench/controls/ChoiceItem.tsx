import { Check } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'

interface ChoiceItemProps extends Omit<ComponentProps<typeof MenuItem>, 'role'> {
  /** A radio item is one of several choices; a check box is switched on and off by itself. */
  kind: 'radio' | 'checkbox'
  isChecked: boolean
  /** Says what the mark means, to those who point at it. */
  markLabel?: string
}

/** A menu item with a check mark. The mark keeps its room while it is hidden, so that the menu keeps its width. */
export function ChoiceItem({ kind, isChecked, markLabel, trailing, ...item }: ChoiceItemProps) {
  const mark = (
    <span className="choice-mark" title={markLabel} aria-hidden>
      <Icon icon={Check} size="sm" />
    </span>
  )
  return <MenuItem {...item} role={`menuitem${kind}`} aria-checked={isChecked} trailing={trailing ?? mark} />
}
