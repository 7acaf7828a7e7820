/*
 * Renders the store's toasts through a portal into one `section`, which is moved by hand between
 * its place in the page and the body. `ToastHost` creates that element once and mounts the stack
 * only while there are toasts. `ToastStack` follows the review window and places the element in a
 * layout effect, before the paint. Because the portal's target stays the same, a move does not
 * remount the toasts.
 */
import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { Toast } from './Toast.tsx'
import { toastStore, VISIBLE_TOAST_LIMIT } from './toastStore.ts'
import './Toast.css'

const REVIEW_WINDOW = ':scope > #review-floating-window'

/** Shows the toasts of `notify` and `queuedToast`. The root mounts it once. */
export function ToastHost() {
  // The selector gives a boolean, so further toasts do not render the host again while some are
  // there.
  const hasToasts = toastStore((state) => state.toasts.length > 0)
  const [container] = useState(createContainer)
  return hasToasts && <ToastStack container={container} />
}

function ToastStack({ container }: { container: HTMLElement }) {
  const { t } = useI18n()
  const { toasts } = toastStore()
  const isUnderReviewWindow = useSyncExternalStore(watchReviewWindow, isReviewWindowShown)
  const placeholderRef = useRef<HTMLSpanElement>(null)
  // With 6 toasts and a limit of 4 this is 2, and the toasts at index 0 and 1, the oldest, are
  // hidden.
  const hiddenCount = Math.max(0, toasts.length - VISIBLE_TOAST_LIMIT)

  // Without a dependency list this runs after each render, so the language and the phone surface
  // are read afresh. The checks leave a container that already lies in the right place untouched.
  useLayoutEffect(() => {
    container.setAttribute('aria-label', t('miscUi.feedback.notify'))
    // Phone layers and the review window lie in the body, and would cover toasts that stay inside the page's tree.
    const needsBody = isUnderReviewWindow || isPhoneSurfaceShown()
    const placeholder = placeholderRef.current!
    if (needsBody && container.parentNode !== document.body) document.body.append(container)
    if (!needsBody && placeholder.nextSibling !== container) placeholder.after(container)
  })
  // React empties a portal's container but does not remove it, so the stack takes it out when it
  // unmounts.
  useLayoutEffect(() => () => container.remove(), [container])

  return (
    <>
      <span ref={placeholderRef} hidden />
      {createPortal(
        <>
          {hiddenCount > 0 && (
            <div
              role="status"
              className="ks-toast__stack-count"
              aria-label={t('miscUi.feedback.notifyOverflow', { count: hiddenCount })}
            >
              {`+${hiddenCount}`}
            </div>
          )}
          {toasts.map((toast, index) => (
            <div
              key={toast.id}
              {...(index < hiddenCount && { className: 'ks-toast__stack-hidden', 'aria-hidden': true })}
            >
              <Toast toast={toast} />
            </div>
          ))}
        </>,
        container,
      )}
    </>
  )
}

function createContainer(): HTMLElement {
  return Object.assign(document.createElement('section'), { className: 'ks-toast-container' })
}

/**
 * The result is a plain boolean, so other changes to the body, such as the container's own move,
 * cause no render.
 */
function isReviewWindowShown(): boolean {
  return document.body.querySelector(`${REVIEW_WINDOW}:not([hidden])`) !== null
}

/** Calls back when the floating review window may have been opened, minimised or closed. */
function watchReviewWindow(onChange: () => void): Release {
  const observer = new MutationObserver(() => {
    observe()
    onChange()
  })
  function observe(): void {
    // Without `subtree` this reports only direct children of the body, which is where
    // `REVIEW_WINDOW` looks. Observing a node again replaces its options and adds no second
    // observation, so each callback can repeat it to catch a new window element.
    observer.observe(document.body, { childList: true })
    const reviewWindow = document.body.querySelector(REVIEW_WINDOW)
    if (reviewWindow) observer.observe(reviewWindow, { attributeFilter: ['hidden'] })
  }
  observe()
  return () => observer.disconnect()
}
