import type { Release } from '#packages/core/lifetime/Owner.ts'

/** Scrolls a row or section into view. One that is still loading is waited for, until the returned function is called. */
export function scrollToSettingKey(container: Element, settingKey: string, onFound?: () => void): Release {
  const observer = new MutationObserver(reveal)
  function reveal(): void {
    const element = container.querySelector(`[data-setting-key="${CSS.escape(settingKey)}"]`)
    if (!element) return
    observer.disconnect()
    element.scrollIntoView({ block: 'start' })
    onFound?.()
  }
  observer.observe(container, { childList: true, subtree: true })
  reveal()
  return () => observer.disconnect()
}
