/*
 * Shows a round question mark that opens a list of rules. The label serves as tooltip and as
 * accessible name, and the tooltip is switched off while the popover is open so that the two do
 * not overlap.
 */
import { CircleQuestionMark } from 'lucide-react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import type { ControlSize } from '#app/kit/button/ControlSize.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { HubPopover } from '#features/training-hub/HubPopover.tsx'

interface RulesButtonProps {
  label: string
  /** Above the rules. */
  title: string
  /**
   * Each text is also its key in the list, so no two may be the same.
   */
  rules: readonly string[]
  size?: ControlSize
}

/** What a question or a ranking goes by. */
export function RulesButton({ label, title, rules, size }: RulesButtonProps) {
  return (
    <HubPopover
      title={title}
      trigger={(button) => (
        <Tooltip content={label} disabled={button['aria-expanded']}>
          <IconButton {...button} size={size} icon={<Icon icon={CircleQuestionMark} />} aria-label={label} />
        </Tooltip>
      )}
    >
      <ul>
        {rules.map((rule) => (
          <li key={rule}>{rule}</li>
        ))}
      </ul>
    </HubPopover>
  )
}
