/*
 * Turns window resizes into a layout that changes only when the size differs enough. Resize events
 * are gathered into one measurement per frame, which is compared with the last accepted size. An
 * accepted size yields a new layout, whose density and viewport are then written to the root
 * before the browser paints.
 */
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { hasTouchInput, readWindowSize, type Size } from './deviceKind.ts'
import { describeViewport, type ViewportLayout } from './viewportLayout.ts'

/** A window that is being dragged to a new size should not render the page for every pixel. */
const IGNORED_CHANGE_PX = 10

/** Returns the layout for the window's size, and mirrors `density` and `viewport` on the root element. */
export function useViewportBreakpoints(): ViewportLayout {
  const [size, setSize] = useState(readWindowSize)
  const layout = useMemo(() => describeViewport(size, window.screen, hasTouchInput()), [size])
  const { density, viewport } = layout

  // Returning the accepted object itself leaves the state unchanged. Slow drags still add up:
  // after steps to 4, 8 and 12 px from the accepted size, the third is taken.
  useEffect(
    () => watchWindowSize((measured) => setSize((accepted) => (differsMuch(accepted, measured) ? measured : accepted))),
    [],
  )
  useLayoutEffect(() => mirrorOnRoot(density, viewport), [density, viewport])
  return layout
}

function watchWindowSize(onMeasure: (size: Size) => void): Release {
  let frame = 0
  const schedule = () => {
    // Frame ids are never zero, so `||=` skips further requests while one is pending.
    frame ||= requestAnimationFrame(() => {
      frame = 0
      onMeasure(readWindowSize())
    })
  }
  return releaseAll(listen(window, 'resize', schedule), listen(window, 'orientationchange', schedule), () =>
    cancelAnimationFrame(frame),
  )
}

function differsMuch(a: Size, b: Size): boolean {
  return Math.max(Math.abs(a.width - b.width), Math.abs(a.height - b.height)) > IGNORED_CHANGE_PX
}

function mirrorOnRoot(density: string, viewport: string): Release | undefined {
  const { dataset } = document.documentElement
  // Several components may use the hook; one that finds the values already set has nothing to
  // undo.
  if (dataset['density'] === density && dataset['viewport'] === viewport) return undefined
  Object.assign(dataset, { densitySwitching: '', density, viewport })
  const endSwitch = () => document.documentElement.removeAttribute('data-density-switching')
  const frame = requestAnimationFrame(endSwitch)
  // A release before the next frame must remove the mark itself, as the cancelled frame no longer
  // will.
  return releaseAll(() => cancelAnimationFrame(frame), endSwitch)
}
