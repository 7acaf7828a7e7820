import type { HTMLAttributes, KeyboardEvent } from 'react'

interface PressableOptions {
  onActivate: () => void
  label?: string | undefined
  pressed?: boolean | undefined
  disabled?: boolean | undefined
}

/** Makes a button of an element that cannot be one, because it holds buttons itself or fills a row. */
export function pressableProps({
  onActivate,
  label,
  pressed,
  disabled,
}: PressableOptions): HTMLAttributes<HTMLElement> {
  return {
    role: 'button',
    tabIndex: 0,
    'aria-label': label,
    'aria-pressed': pressed,
    'aria-disabled': disabled,
    onClick: () => disabled || onActivate(),
    onKeyDown(event: KeyboardEvent) {
      // A key within a control inside belongs to that control.
      if (disabled || event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      onActivate()
    },
  }
}
