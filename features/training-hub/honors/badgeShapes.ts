// The outlines that badges are made of, as path texts.

export type Point = readonly [x: number, y: number]

const SMALL_STAR_SPACING = 10
const SMALL_STAR_RADIUS = 4.6

/** At most one decimal, without trailing zeros. */
export function numberText(value: number): string {
  return String(Math.round(value * 10) / 10)
}

function line(points: readonly Point[]): string {
  return `M${points.map(([x, y]) => `${numberText(x)} ${numberText(y)}`).join('L')}`
}

export function polygon(points: readonly Point[]): string {
  return `${line(points)}Z`
}

export function circle(cx: number, cy: number, r: number): string {
  const [left, right, radius, middle] = [cx - r, cx + r, r, cy].map(numberText)
  const half = (x: string | undefined) => `A${radius} ${radius} 0 1 1 ${x} ${middle}`
  return `M${left} ${middle}${half(right)}${half(left)}Z`
}

/** A star with so many points. */
export function burst(cx: number, cy: number, outer: number, inner: number, count: number): string {
  const points = Array.from({ length: 2 * count }, (_, index): Point => {
    const radius = index % 2 === 0 ? outer : inner
    const angle = (index * Math.PI) / count - Math.PI / 2
    return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)]
  })
  return polygon(points)
}

export function star(cx: number, cy: number, radius: number): string {
  return burst(cx, cy, radius, 0.45 * radius, 5)
}

/** Small stars side by side in the middle. */
export function starRow(count: number, y: number): string[] {
  const first = 32 - ((count - 1) * SMALL_STAR_SPACING) / 2
  return Array.from({ length: count }, (_, index) => star(first + SMALL_STAR_SPACING * index, y, SMALL_STAR_RADIUS))
}

/** From its stem at (x, y) to its tip. The angle is in degrees, clockwise from the right. */
export function leaf(x: number, y: number, angle: number, length: number, width: number): string {
  const radians = (angle * Math.PI) / 180
  const at = (along: number, aside: number) =>
    [
      x + along * Math.cos(radians) - aside * Math.sin(radians),
      y + along * Math.sin(radians) + aside * Math.cos(radians),
    ]
      .map(numberText)
      .join(' ')
  const tip = at(length, 0)
  return `M${at(0, 0)}Q${at(length / 2, width)} ${tip}Q${at(length / 2, -width)} ${at(0, 0)}Z`
}

/** `inset` is the distance from the outermost shield. */
export function shield(inset: number): string {
  const [left, right, top, shoulder, bottom] = [
    10 + inset,
    54 - inset,
    4 + 1.2 * inset,
    11 + 1.2 * inset,
    60 - 1.6 * inset,
  ].map(numberText)
  return `M32 ${top}L${right} ${shoulder}V30Q${right} 50 32 ${bottom}Q${left} 50 ${left} 30V${shoulder}Z`
}

export function hexagon(inset: number): string {
  const [top, bottom, left, right] = [4 + inset, 60 - inset, 8 + inset, 56 - inset]
  const [upper, lower] = [18 + inset / 2, 46 - inset / 2]
  return polygon([
    [32, top],
    [right, upper],
    [right, lower],
    [32, bottom],
    [left, lower],
    [left, upper],
  ])
}

export function chevron(y: number): string {
  return line([
    [21, y],
    [32, y + 8],
    [43, y],
  ])
}
