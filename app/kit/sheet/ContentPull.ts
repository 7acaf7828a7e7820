import { rotateDragDelta } from '#app/platform/rotation/rotatedGeometry.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { judgeTouch, pullCloses } from './pullRules.ts'

const NEVER_PULLS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [data-sheet-no-drag]'

interface ContentPullOptions {
  isRotated: boolean
  isHandleHeld(): boolean
  onPull(dy: number): void
  onRelease(outcome: { closes: boolean }): void
}

interface Gesture {
  start: Touch
  /** That of the interface: the sheet moves in the pixels of styles. */
  zoom: number
  startMs: number
  /** Absent until the gesture has been recognised as a pull on the sheet. */
  pulledPx?: number
}

/** A finger pulls the sheet down by its content, once that cannot scroll any further up. */
export class ContentPull extends Owner {
  private gesture: Gesture | undefined

  constructor(
    private readonly sheet: HTMLElement,
    private readonly options: ContentPullOptions,
  ) {
    super()
    // Touch events, because only they can take over from the browser's scrolling after the finger has landed.
    this.own(listen(sheet, 'touchstart', (event: TouchEvent) => this.begin(event), { passive: true }))
    this.own(listen(sheet, 'touchmove', (event: TouchEvent) => this.move(event), { passive: false }))
    this.own(listen(sheet, 'touchend', (event: TouchEvent) => this.end(event.timeStamp)))
    this.own(listen(sheet, 'touchcancel', () => this.end()))
    this.own(() => this.end())
  }

  private begin({ touches, target, timeStamp }: TouchEvent): void {
    this.end()
    if (touches.length !== 1 || this.options.isHandleHeld() || !this.canPullFrom(target as Element)) return
    this.gesture = { start: touches[0]!, zoom: readZoomFactor(), startMs: timeStamp }
  }

  private canPullFrom(target: Element): boolean {
    if (!target.closest('.m-sheet__body') || target.closest(NEVER_PULLS)) return false
    for (let element = target; element !== this.sheet; element = element.parentElement!) {
      if (element.scrollTop > 0) return false
    }
    return true
  }

  private move(event: TouchEvent): void {
    const { gesture } = this
    if (!gesture) return
    const { clientX, clientY } = event.touches[0]!
    const { start, zoom } = gesture
    const [dx, dy] = [(clientX - start.clientX) / zoom, (clientY - start.clientY) / zoom]
    const travel = rotateDragDelta(dx, dy, this.options.isRotated)
    if (gesture.pulledPx === undefined) {
      const meaning = judgeTouch(travel)
      if (meaning === 'undecided') return
      if (meaning === 'other' || event.defaultPrevented) return this.end()
    }
    if (event.cancelable) event.preventDefault()
    gesture.pulledPx = Math.max(0, travel.dy)
    this.options.onPull(gesture.pulledPx)
  }

  /** Ends the gesture. Without `releaseMs` it counts as cancelled. */
  private end(releaseMs?: number): void {
    const { gesture } = this
    this.gesture = undefined
    if (gesture?.pulledPx === undefined) return
    this.options.onRelease({
      closes: releaseMs !== undefined && pullCloses(gesture.pulledPx, releaseMs - gesture.startMs),
    })
  }
}
