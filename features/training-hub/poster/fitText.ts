/** What fitting needs of a 2D context. */
type Pen = Pick<CanvasRenderingContext2D, 'font' | 'measureText'>

interface TextFit {
  text: string
  maxWidth: number
  /** The largest and the smallest size, in drawing units. */
  sizes: readonly [largest: number, smallest: number]
  fontOf: (size: number) => string
}

/** Leaves the pen at the largest font in which the text fits, and cuts the text that does not fit in the smallest. */
export function fitText(pen: Pen, { text, maxWidth, sizes: [largest, smallest], fontOf }: TextFit): string {
  let size = largest
  pen.font = fontOf(size)
  while (size > smallest && pen.measureText(text).width > maxWidth) pen.font = fontOf(--size)
  return cutToWidth(pen, text, maxWidth)
}

/**
 * Breaks a text into lines, at blanks or behind a mark such as 。 where that leaves no short line. The last one is cut
 * when more would follow.
 */
export function wrapTextLines(pen: Pen, text: string, maxWidth: number, maxLines: number): string[] {
  const lines: string[] = []
  let rest = text.trim()
  while (rest && lines.length < maxLines) {
    if (pen.measureText(rest).width <= maxWidth) return [...lines, rest]
    if (lines.length === maxLines - 1) return [...lines, cutToWidth(pen, rest, maxWidth)]
    const characters = Array.from(rest)
    let count = 1
    while (pen.measureText(characters.slice(0, count + 1).join('')).width <= maxWidth) count++
    const fitting = characters.slice(0, count).join('')
    const atBreak = /^.*[\s，。、；]/su.exec(fitting)?.[0] ?? ''
    const line = atBreak.length > fitting.length / 2 ? atBreak : fitting
    lines.push(line.trim())
    rest = rest.slice(line.length).trim()
  }
  return lines
}

function cutToWidth(pen: Pen, text: string, maxWidth: number): string {
  if (pen.measureText(text).width <= maxWidth) return text
  const characters = Array.from(text)
  while (characters.length > 1 && pen.measureText(`${characters.join('')}…`).width > maxWidth) characters.pop()
  return `${characters.join('').trimEnd()}…`
}
