import { cloneElement, type HTMLAttributes, type ReactElement } from 'react'
import type { TooltipProps } from './Tooltip.tsx'

/** Stands for the kit's tooltip where a test reads many of them: each text is there at once, as its anchor's title. */
export function Tooltip({ content, children }: TooltipProps) {
  const anchor = children as ReactElement<HTMLAttributes<HTMLElement>>
  return typeof content === 'string' ? cloneElement(anchor, { title: content }) : anchor
}
