/** How the values of a panel lie on its plot. */
export interface PanelScale {
  top: number
  height: number
  min: number
  max: number
  inverted: boolean
}

export function valueToY({ top, height, min, max, inverted }: PanelScale, value: number): number {
  return top + ((inverted ? value - min : max - value) / (max - min)) * height
}

export function yToValue({ top, height, min, max, inverted }: PanelScale, y: number): number {
  const distance = ((y - top) / height) * (max - min)
  return inverted ? min + distance : max - distance
}
