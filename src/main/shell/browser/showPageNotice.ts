import type { Notice, ShellWindow } from '#src/main/shell/Shell.ts'

interface PageNotice extends Omit<Notice, 'iconPath'> {
  /** The address of a picture. */
  icon?: string
}

/**
 * Has a page show a notice of the system, which the page must be permitted to do. Resolves when the notice is gone, and
 * rejects when the page has been left before.
 */
export async function showPageNotice(
  window: Pick<ShellWindow, 'evaluate'>,
  { title, body, icon, isPersistent, onClick }: PageNotice,
): Promise<void> {
  const options = { body, icon, requireInteraction: isPersistent }
  const isClicked = await window.evaluate(`new Promise((resolve) => {
    const notice = new Notification(${JSON.stringify(title)}, ${JSON.stringify(options)})
    notice.onclick = () => resolve(true) ?? notice.close()
    notice.onclose = notice.onerror = () => resolve(false)
  })`)
  if (isClicked) onClick?.()
}
