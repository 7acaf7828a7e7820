// Draws the eye to a control for a moment: the page dims around it, and it beats. Neither takes any input.
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { growRect, guideElements, isRectFullyVisible, unzoomRect, type GuideTarget } from './guideGeometry.ts'
import './guide.css'

const GUIDE_SPOTLIGHT_MARGIN = 4
const GUIDE_SPOTLIGHT_RADIUS = 6
/** This must match the duration of the spotlight's fade in the stylesheet. */
const GUIDE_HIGHLIGHT_MS = 1800
const HIGHLIGHT_CLASS = 'guide-highlight'
const WHOLE_WINDOW = { width: '100%', height: '100%' }

/** Maps each pulsing element to the function that stops its pulse. */
const pulses = new WeakMap<Element, Release>()
let overlay: SVGElement | undefined
let hideTimer: ReturnType<typeof setTimeout> | undefined

/** The returned function ends the pulses and the spotlight early. */
export function pulseGuideTarget(target: GuideTarget): Release {
  return releaseAll(...guideElements(target).map(pulseGuideElement), () => overlay?.remove())
}

export function pulseGuideElement(element: Element): Release {
  pulses.get(element)?.()
  if (!isRectFullyVisible(element, element.getBoundingClientRect()))
    element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  // This measures the element, and a layout between losing and getting the class makes its animation start anew.
  spotlightElement(element)
  element.classList.add(HIGHLIGHT_CLASS)
  const timer = setTimeout(end, GUIDE_HIGHLIGHT_MS)
  function end(): void {
    clearTimeout(timer)
    if (pulses.get(element) === end) element.classList.remove(HIGHLIGHT_CLASS)
  }
  pulses.set(element, end)
  return end
}

/** Elements that are lit at the same time share one overlay. */
export function spotlightElement(element: Element): void {
  const box = element.getBoundingClientRect()
  const grown = box.width + box.height > 0 && growRect(box, GUIDE_SPOTLIGHT_MARGIN)
  if (!grown) return
  const { left: x, top: y, width, height } = unzoomRect(grown, readZoomFactor())
  const hole = { x, y, width, height, rx: GUIDE_SPOTLIGHT_RADIUS }
  const layer = ensureGuideSpotlight()
  layer.querySelector('mask')!.append(createSvg('rect', { ...hole, fill: 'black' }))
  layer.append(createSvg('rect', { ...hole, class: 'guide-spotlight__ring' }))
  for (const fade of layer.getAnimations()) fade.currentTime = 0
  clearTimeout(hideTimer)
  hideTimer = setTimeout(() => layer.remove(), GUIDE_HIGHLIGHT_MS)
}

export function ensureGuideSpotlight(): SVGElement {
  if (overlay?.isConnected) return overlay
  const id = `guide-spotlight-mask-${Date.now().toString(36)}`
  const mask = createSvg('mask', { id })
  mask.append(createSvg('rect', { ...WHOLE_WINDOW, fill: 'white' }))
  overlay = createSvg('svg', { class: 'guide-spotlight', 'aria-hidden': 'true' })
  overlay.append(mask, createSvg('rect', { ...WHOLE_WINDOW, mask: `url(#${id})` }))
  return document.body.appendChild(overlay)
}

function createSvg(tag: 'svg' | 'mask' | 'rect', attributes: Record<string, string | number>): SVGElement {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
  return element
}
