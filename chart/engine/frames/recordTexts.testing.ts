import type { Rect, Surface } from './Surface.ts'

export interface DrawnText extends Rect {
  text: string
  font: string
  color: unknown
}

/** The texts that `draw` writes on the surface, each with the box of its ink in CSS px. */
export function recordTexts(surface: Surface, draw: () => void): DrawnText[] {
  const texts: DrawnText[] = []
  const fillText = surface.fillText.bind(surface)
  surface.fillText = (text, x, y) => {
    const ink = surface.measureText(text)
    texts.push({
      text,
      font: surface.font,
      color: surface.fillStyle,
      x: x - ink.actualBoundingBoxLeft,
      y: y - ink.actualBoundingBoxAscent,
      width: ink.actualBoundingBoxLeft + ink.actualBoundingBoxRight,
      height: ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent,
    })
    fillText(text, x, y)
  }
  try {
    draw()
  } finally {
    Reflect.deleteProperty(surface, 'fillText')
  }
  return texts
}
