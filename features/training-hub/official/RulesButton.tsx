import { CircleQuestionMark } from 'lucide-react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import type { ControlSize } from '#app/kit/button/ControlSize.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import '#features/training-hub/popover.css'

interface RulesButtonProps {
  label: string
  /** Above the rules. */
  title: string
  rules: readonly string[]
  size?: ControlSize
}

/** What a question or a ranking goes by. */
export function RulesButton({ label, title, rules, size }: RulesButtonProps) {
  const { button, dropdown } = useDropdown()
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <IconButton
          {...button}
          size={size}
          icon={<Icon icon={CircleQuestionMark} />}
          aria-label={label}
          aria-haspopup="dialog"
        />
      </Tooltip>
      <DropdownPortal
        {...dropdown}
        role="dialog"
        ariaLabel={title}
        placement="bottom-end"
        className="ks-popover training-popover"
        autoFocus
      >
        <h3>{title}</h3>
        <ul>
          {rules.map((rule) => (
            <li key={rule}>{rule}</li>
          ))}
        </ul>
      </DropdownPortal>
    </>
  )
}
