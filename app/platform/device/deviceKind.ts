const PHONE_SHORT_SIDE_PX = 600
/** A window must shrink below the first to become a phone's, and grow to the second to stop being one. */
const NARROW_WINDOW_PX = 500
const ROOMY_WINDOW_PX = 600
const WIDEST_TABLET_PX = 1366

export interface Size {
  width: number
  height: number
}

interface SurfaceFacts {
  isNative: boolean
  isTouch: boolean
  width: number
  /** The short side of the screen. The window's height cannot be used, because the keyboard shrinks it. */
  shortSide: number
  wasMobile?: boolean
}

export function hasTouchInput(): boolean {
  return navigator.maxTouchPoints > 0 || matchMedia('(pointer: coarse)').matches
}

/** Some embedded views report a screen without a size; the window then stands in. */
export function screenShortSide(inner: Size, screen: Size): number {
  return Math.min(screen.width, screen.height) || Math.min(inner.width, inner.height)
}

export function isLargerThanPhone(inner: Size, screen: Size): boolean {
  return screenShortSide(inner, screen) >= PHONE_SHORT_SIDE_PX
}

export function isTabletSized(width: number, isTouch: boolean, isLargeScreen: boolean): boolean {
  return isTouch && isLargeScreen && width <= WIDEST_TABLET_PX
}

export function wantsPhoneSurface({ isNative, isTouch, width, shortSide, wasMobile }: SurfaceFacts): boolean {
  if (isNative) return true
  return isTouch && (shortSide < PHONE_SHORT_SIDE_PX || width < (wasMobile ? ROOMY_WINDOW_PX : NARROW_WINDOW_PX))
}

export function readWindowSize(): Size {
  return { width: window.innerWidth, height: window.innerHeight }
}
