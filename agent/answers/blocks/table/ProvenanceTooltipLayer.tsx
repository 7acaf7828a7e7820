import { useId, useRef, useState, type ComponentProps, type FocusEvent, type PointerEvent } from 'react'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { TooltipBubble } from '#app/kit/tooltip/TooltipBubble.tsx'
import '#app/kit/tooltip/Tooltip.css'

interface Shown {
  element: HTMLElement
  text: string
  byFocus: boolean
}

interface ProvenanceTooltipLayerProps extends ComponentProps<'div'> {
  /** What the source's name follows. */
  label: string
}

/**
 * Shows where a value comes from while the pointer or the focus is on it: on any element inside that has the attribute
 * `data-prov`. One tooltip serves them all, because a table may have thousands.
 */
export function ProvenanceTooltipLayer({ label, children, ...rest }: ProvenanceTooltipLayerProps) {
  const id = useId()
  const layerRef = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState<Shown | null>(null)
  useEscapeClose(() => setShown(null), shown !== null, undefined, { capture: true })

  const elementAt = ({ target }: { target: EventTarget }) => {
    const element = (target as Element).closest<HTMLElement>('[data-prov]:not([data-prov=""])')
    // A layer inside this one, such as that of a table, shows its own.
    return element?.closest('[data-prov-layer]') === layerRef.current ? element : null
  }
  const show = (element: HTMLElement, byFocus: boolean) =>
    setShown((current) =>
      current?.element === element && current.byFocus === byFocus
        ? current
        : { element, text: element.dataset['prov']!, byFocus },
    )

  return (
    <div
      {...rest}
      ref={layerRef}
      data-prov-layer
      onPointerOver={(event: PointerEvent) => {
        const element = elementAt(event)
        if (element) show(element, false)
      }}
      onPointerOut={({ relatedTarget }: PointerEvent) => {
        if (shown && !shown.byFocus && !shown.element.contains(relatedTarget as Node | null)) setShown(null)
      }}
      onFocus={(event: FocusEvent<HTMLElement>) => {
        const element = elementAt(event)
        if (element !== event.target) return
        const ids = element.getAttribute('aria-describedby')
        element.setAttribute('aria-describedby', [ids, id].filter(Boolean).join(' '))
        show(element, true)
      }}
      onBlur={({ target }: FocusEvent<HTMLElement>) => {
        const ids = target.getAttribute('aria-describedby')?.split(' ') ?? []
        if (!ids.includes(id)) return
        const others = ids.filter((other) => other !== id).join(' ')
        if (others) target.setAttribute('aria-describedby', others)
        else target.removeAttribute('aria-describedby')
        setShown((current) => (current?.element === target ? null : current))
      }}
    >
      {children}
      {shown && (
        <TooltipBubble id={id} anchor={shown.element} placement="bottom-start" isOpen>
          <b>{label}</b>
          {'\u3000'}
          {shown.text}
        </TooltipBubble>
      )}
    </div>
  )
}
