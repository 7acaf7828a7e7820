import { isLargerThanPhone, type Size } from '#app/platform/device/deviceKind.ts'

/** Above this the user has pinched, and the visual viewport's size says nothing about a keyboard. */
const PINCHED_SCALE = 1.01
/** A smaller loss of height comes from the browser's own bars, not from a keyboard. */
const LOWEST_KEYBOARD_PX = 80

export interface MobileViewport extends Size {
  isLandscape: boolean
  isKeyboardOpen: boolean
  offsetTop: number
  offsetBottom: number
}

interface MeasuredWindow {
  innerWidth: number
  innerHeight: number
  visualViewport: Pick<VisualViewport, 'height' | 'offsetTop' | 'scale'> | null
  screen: Size & { orientation?: { type: string } }
}

/** `height` is what can be seen of the window, above the keyboard. */
export function measureMobileViewport(view: MeasuredWindow): MobileViewport {
  const visual = view.visualViewport && view.visualViewport.scale <= PINCHED_SCALE ? view.visualViewport : null
  const height = visual?.height ?? view.innerHeight
  const offsetTop = Math.max(0, visual?.offsetTop ?? 0)
  return {
    width: view.innerWidth,
    height,
    isLandscape: isPhoneOnItsSide(view),
    isKeyboardOpen: view.innerHeight - height > LOWEST_KEYBOARD_PX,
    offsetTop,
    offsetBottom: Math.max(0, view.innerHeight - height - offsetTop),
  }
}

/** A keyboard can make the window of an upright phone wider than high, so the screen is asked too. */
function isPhoneOnItsSide({ innerWidth: width, innerHeight: height, screen }: MeasuredWindow): boolean {
  const orientation = screen.orientation?.type ?? 'landscape'
  return width > height && orientation.startsWith('landscape') && !isLargerThanPhone({ width, height }, screen)
}
