// Where the controls are that a guide points at. Every length is in the window's pixels, as boxes are measured.
import { clamp } from '#packages/core/math/clamp.ts'

export const GUIDE_RING_MARGIN = 4
const GUIDE_POINTER_GAP = 6
/** A target no wider than this that hugs a side of the window belongs to a rail. */
const GUIDE_NARROW_WIDTH = 64
/** A low target that begins above this line belongs to the bars at the top, and is pointed at from below. */
const GUIDE_TOP_BAND = 120
const GUIDE_SHORT_HEIGHT = 64
/** Half of the widest label. */
const GUIDE_EDGE_MARGIN = 100
/** A tall target is pointed at no further than this from its top. */
const GUIDE_ANCHOR_CAP = 48

/** A value of `data-guide-target`, or an attribute selector. */
export type GuideTarget = string

export interface GuideRect {
  left: number
  top: number
  width: number
  height: number
}

export interface GuidePlacement {
  side: 'below' | 'left' | 'right'
  left: number
  top: number
}

export function guideElements(target: GuideTarget): Element[] {
  return [...document.querySelectorAll(target.startsWith('[') ? target : `[data-guide-target="${target}"]`)]
}

/** Returns the part of an element that neither its scrolling ancestors nor the window cut off. */
export function visibleTargetRect(element: Element): GuideRect | undefined {
  if (getComputedStyle(element).visibility === 'hidden') return undefined
  return clipTo(element.getBoundingClientRect(), ...scrollBoxesOf(element))
}

export function guideTargetBounds(targets: readonly GuideTarget[]): GuideRect | undefined {
  const rects = targets.flatMap(guideElements).flatMap((element) => visibleTargetRect(element) ?? [])
  if (rects.length === 0) return undefined
  const left = Math.min(...rects.map((rect) => rect.left))
  const top = Math.min(...rects.map((rect) => rect.top))
  return { left, top, width: Math.max(...rects.map(rightOf)) - left, height: Math.max(...rects.map(bottomOf)) - top }
}

export function isRectFullyVisible(element: Element, rect: GuideRect): boolean {
  return isSameRect(rect, clipTo(rect, ...scrollBoxesOf(element)))
}

/** Whether another layer lies over the whole target, such as a window of its own. */
export function isTargetCovered(target: GuideTarget, { left, top, width, height }: GuideRect): boolean {
  const elements = guideElements(target)
  const shares = [0.1, 0.5, 0.9]
  return !shares.some((share) => {
    const hit = document.elementFromPoint(left + width * share, top + height * share)
    return hit && elements.some((element) => element.contains(hit) || hit.contains(element))
  })
}

export function isSameRect(a: GuideRect | undefined, b: GuideRect | undefined): boolean {
  if (!a || !b) return a === b
  return (['left', 'top', 'width', 'height'] as const).every((length) => Math.abs(a[length] - b[length]) < 0.5)
}

/** Grows a rectangle on every side, as far as the window allows. */
export function growRect({ left, top, width, height }: GuideRect, margin: number): GuideRect | undefined {
  return clipTo({ left: left - margin, top: top - margin, width: width + 2 * margin, height: height + 2 * margin })
}

/** The interface zoom scales every length that a style gives, so a measured one is divided by it first. */
export function unzoomRect({ left, top, width, height }: GuideRect, zoom: number): GuideRect {
  return { left: left / zoom, top: top / zoom, width: width / zoom, height: height / zoom }
}

export function placeGuidePointer(rect: GuideRect, { sideOnly = false } = {}): GuidePlacement {
  const distance = GUIDE_RING_MARGIN + GUIDE_POINTER_GAP
  const middle = rect.left + rect.width / 2
  const isAtEdge = rect.left < GUIDE_NARROW_WIDTH || rightOf(rect) > innerWidth - GUIDE_NARROW_WIDTH
  const isInRail = rect.width <= GUIDE_NARROW_WIDTH && isAtEdge
  const isNearTop = rect.top < GUIDE_TOP_BAND
  if (!sideOnly && isNearTop && rect.height <= GUIDE_SHORT_HEIGHT && !isInRail) {
    return {
      side: 'below',
      left: clamp(middle, GUIDE_EDGE_MARGIN, innerWidth - GUIDE_EDGE_MARGIN),
      top: bottomOf(rect) + distance,
    }
  }
  const top = rect.top + Math.min(rect.height / 2, GUIDE_ANCHOR_CAP)
  return middle > innerWidth / 2 && !(sideOnly && isNearTop)
    ? { side: 'left', left: rect.left - distance, top }
    : { side: 'right', left: rightOf(rect) + distance, top }
}

function scrollBoxesOf(element: Element): GuideRect[] {
  const boxes = []
  for (let parent = element.parentElement; parent && parent !== document.body; parent = parent.parentElement) {
    if (['auto', 'scroll'].includes(getComputedStyle(parent).overflowY)) boxes.push(parent.getBoundingClientRect())
  }
  return boxes.filter(hasArea)
}

/** Returns what the rectangles and the window have in common. */
function clipTo(...given: GuideRect[]): GuideRect | undefined {
  const rects = [...given, { left: 0, top: 0, width: innerWidth, height: innerHeight }]
  const left = Math.max(...rects.map((rect) => rect.left))
  const top = Math.max(...rects.map((rect) => rect.top))
  const common = {
    left,
    top,
    width: Math.min(...rects.map(rightOf)) - left,
    height: Math.min(...rects.map(bottomOf)) - top,
  }
  return hasArea(common) ? common : undefined
}

const rightOf = (rect: GuideRect) => rect.left + rect.width
const bottomOf = (rect: GuideRect) => rect.top + rect.height
const hasArea = (rect: GuideRect) => rect.width >= 1 && rect.height >= 1
