/*
 * Keeps one measurement of the visible area for the whole page, in a store and as properties on
 * the root. Window events lead to `measure`, which publishes a changed result to the root and then
 * to the store's subscribers. Styles can follow the root without a render.
 */
import { useEffect } from 'react'
import { create } from 'zustand'
import { measuredLength } from '#app/kit/zoom/readZoomFactor.ts'
import { measureMobileViewport, type MobileViewport } from './measureMobileViewport.ts'

/**
 * Runs on import, so the root has its properties before any component renders, and `window` must
 * exist by then.
 */
const useSnapshot = create<MobileViewport>(() => publish(measureMobileViewport(window)))
let isListening = false

export function useMobileViewport(): MobileViewport {
  useViewportListeners()
  return useSnapshot()
}

/** Keeps the root's `--m-vh` and its siblings current from now on, without rendering the caller again. */
export function useViewportListeners(): void {
  useEffect(startListening, [])
}

function startListening(): void {
  // The first mounted caller starts the listeners for everyone. They stay after it unmounts, so no
  // cleanup is returned.
  if (isListening) return
  isListening = true
  for (const type of ['resize', 'orientationchange']) window.addEventListener(type, measure)
  for (const type of ['resize', 'scroll']) window.visualViewport?.addEventListener(type, measure)
  // The window may have changed since the import.
  measure()
}

function measure(): void {
  const [previous, next] = [useSnapshot.getState(), measureMobileViewport(window)]
  const fields = Object.keys(next) as (keyof MobileViewport)[]
  // Each measurement is a new object, so the fields are compared. Otherwise every scroll event
  // would render the subscribers.
  if (fields.some((field) => previous[field] !== next[field])) useSnapshot.setState(publish(next))
}

function publish(viewport: MobileViewport): MobileViewport {
  const root = document.documentElement
  root.style.setProperty('--m-vh', measuredLength(viewport.height))
  // This includes the part above the visible area: 844 - 544 gives 300, where `offsetBottom` is
  // 200 at an `offsetTop` of 100.
  root.style.setProperty('--m-keyboard-offset', measuredLength(Math.max(0, window.innerHeight - viewport.height)))
  root.style.setProperty('--m-vv-offset-top', measuredLength(viewport.offsetTop))
  root.style.setProperty('--m-vv-offset-bottom', measuredLength(viewport.offsetBottom))
  if (viewport.isKeyboardOpen) root.setAttribute('data-keyboard-open', 'true')
  else root.removeAttribute('data-keyboard-open')
  return viewport
}
