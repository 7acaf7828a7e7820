/*
 * Puts a menu and a toast host on a new part of the page, then raises four toasts and opens the
 * menu.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '#app/kit/theme/theme.testing.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { ChartMenu } from './Menus.tsx'

/** The menu focuses its first item, which shows that item's tooltip. */
export function openLayers(): void {
  const page = document.body.appendChild(document.createElement('div'))
  // Renders at once, so that the button below already exists when it is looked up.
  flushSync(() =>
    createRoot(page).render(
      <>
        <ChartMenu />
        <ToastHost />
      </>,
    ),
  )
  for (const type of ['success', 'info', 'warning', 'error'] as const) notify[type](type, 60_000)
  // The menu is rendered before the toast host, so its button is the first one found.
  page.querySelector('button')!.click()
}
