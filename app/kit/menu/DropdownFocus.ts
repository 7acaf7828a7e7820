import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { holds, tabOrigin } from '#app/kit/focus/attachedSurfaces.ts'
import { tabDirection } from '#app/kit/focus/tabStops.ts'
import { hasCommandModifier, isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'

interface DropdownFocusOptions {
  surface: HTMLElement
  anchor: HTMLElement
  /** True when the caller handles the keys. Tab is then observed, but not redirected. */
  hasOwnKeys: boolean
  /**
   * Returns the last focused element among the surface's React children, including those portalled elsewhere, such as a
   * dialog.
   */
  getLastFocused(): EventTarget | null
  onTabExit(): void
  /** Called for a press outside, and for a dialog that would lie below. Returns whether that closes the drop-down. */
  onDismiss(): boolean
}

/**
 * Manages the focus of one open drop-down. It reports when Tab or a press leaves the drop-down, and restores the focus
 * when the focused element disappears with it.
 */
export class DropdownFocus extends Owner {
  private hasFocus: boolean
  /** Whether the last press or key was a choice inside. A dialog that opens now has been asked for there. */
  private isChoice = false
  private exitCheck = 0

  constructor(private readonly options: DropdownFocusOptions) {
    super()
    const { surface } = options
    this.hasFocus = this.isInside(document.activeElement)
    this.own(() => this.returnFocus())
    this.own(() => cancelAnimationFrame(this.exitCheck))
    this.own(listen(surface, 'focusin', () => (this.hasFocus = true)))
    this.own(listen(surface, 'focusout', (event: FocusEvent) => this.onFocusOut(event)))
    this.own(listen(document, 'keydown', (event: KeyboardEvent) => this.onKeyDown(event), { capture: true }))
    this.own(listen(document, 'click', ({ target }) => (this.isChoice = this.isInside(target)), { capture: true }))
    this.own(dialogStack.subscribe(({ stack }, before) => this.onDialogs(stack.length - before.stack.length)))
    this.own(listen(document, 'pointerdown', (event: PointerEvent) => this.onPress(event), { capture: true }))
  }

  private isOwn(target: EventTarget | null): boolean {
    return holds(this.options.surface, target) || holds(this.options.anchor, target)
  }

  private isInside(target: EventTarget | null): boolean {
    return target !== null && (this.isOwn(target) || target === this.options.getLastFocused())
  }

  private onFocusOut({ relatedTarget }: FocusEvent): void {
    if (relatedTarget && !this.isInside(relatedTarget)) this.hasFocus = false
  }

  private onPress({ target }: PointerEvent): void {
    if (!this.isOwn(target) && this.options.onDismiss()) this.hasFocus = false
  }

  /** A shortcut works in a menu too. */
  private onDialogs(added: number): void {
    if (added > 0 && !this.isChoice) this.options.onDismiss()
  }

  private onKeyDown(event: KeyboardEvent): void {
    if (isComposingKeyEvent(event)) return
    const focused = document.activeElement
    this.isChoice = (event.key === 'Enter' || event.key === ' ') && this.isInside(event.target)
    if (event.key !== 'Tab' || hasCommandModifier(event) || !focused || !this.isInside(focused)) return
    const { surface, hasOwnKeys } = this.options
    // The key is not consumed: the browser moves on from the anchor, as if the surface stood right there.
    const origin = !hasOwnKeys && surface.contains(focused) ? tabOrigin(focused, tabDirection(event)) : focused
    if (origin !== focused && origin instanceof HTMLElement) origin.focus({ preventScroll: true })

    cancelAnimationFrame(this.exitCheck)
    this.exitCheck = requestAnimationFrame(() => {
      const now = document.activeElement
      if (origin === focused && (now === focused || this.isInside(now))) return
      this.hasFocus = this.isInside(now)
      this.options.onTabExit()
    })
  }

  private returnFocus(): void {
    const { surface, anchor } = this.options
    const isLost = document.activeElement === document.body || surface.contains(document.activeElement)
    if (this.hasFocus && isLost) anchor.focus({ preventScroll: true })
  }
}
