import type { HoldingDayField, HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'
import { findInstrument, isForeignShare, isHongKongCode, type Finding, type Listed } from './findInstrument.ts'
import { fitFigures, type Figure, type FittedPosition } from './fitFigures.ts'
import { readHeading, type Heading } from './headings.ts'
import type { Word } from './TextReader.ts'

/** What a screenshot shows of a list of positions. */
export interface ShownPositions {
  rows: HoldingDayRow[]
  /** Whether the last position is incomplete, as where a picture ends in the middle of it. */
  isCut: boolean
  /** Symbols of positions that the broker still lists with 0 shares, as on the day of their sale. */
  sold?: string[]
  /** The names or codes of foreign shares, which are left out. */
  foreign?: string[]
}

/** Words are further apart in different columns. In heights of their line. */
const COLUMN_GAP = 0.9
const CHARACTER_DISTANCE = 1.6
const MIN_HEADINGS = 2
const MIN_CONFIDENCE = 75
/** What enters the ledger. */
const BOOKED = ['quantity', 'cost'] as const
/** A text has so many letters, or so many Chinese characters. */
const TEXT = /\p{Script=Han}{2}|[\p{Script=Latin}]{3}|\p{Script=Hangul}{2}/u
/** Lines and pictures are sometimes taken for signs. */
const READABLE = /[\p{L}\d%/]/u
const CODE = /^(?:\d{6}|0\d{4})$/
/**
 * What stands before the digits is a sign, also when it was read as something else. A currency mark is none, and neither is
 * "_" or a quotation mark, as which the line around a cell is read. Quantities may end in a counter.
 */
const FIGURE = /^[_"“”]?([^\d\p{L}¥$￥]?)[¥$￥]?(\d[\d,.;]*)(万|亿|萬|億)?(%?)[股份张張株]?$/u
const UNITS: Record<string, number> = { 万: 1e4, 萬: 1e4, 亿: 1e8, 億: 1e8 }

/** Neighbouring words of one column. */
interface Cell {
  text: string
  left: number
  right: number
  confidence: number
}

interface Column extends Cell {
  headings: Heading[]
}

/** Lists of orders have none of these. */
const POSITION_HEADINGS: readonly Heading[] = ['cost', 'marketValue', 'pnl']

/** A position's lines, from its name to the next one's. */
interface Block {
  name: string
  code: string
  finding: Finding
  figures: (Figure & { confidence: number })[]
  /** How many figures stand below each heading already. Two headings may share a column. */
  taken: Map<Column, number>
}

/** Returns null for a picture that shows no list of mainland positions. */
export function findPositions(
  lines: readonly Word[][],
  instruments: readonly Listed[],
  foreign: readonly Listed[] = [],
): ShownPositions | null {
  const blocks: Block[] = []
  let columns: Column[] = []
  /** The windows of desktop brokers list the day's orders below the positions. */
  let isAmongOrders = false
  for (const words of lines) {
    const cells = toCells(words)
    const found = cells.flatMap((cell): Column[] => {
      const own = readHeading(cell.text)
      return own ? [{ ...cell, headings: own }] : []
    })
    if (found.length >= MIN_HEADINGS) {
      columns = found
      const named = found.flatMap(({ headings }) => headings)
      isAmongOrders =
        named.includes('order') || (isAmongOrders && !POSITION_HEADINGS.some((own) => named.includes(own)))
    }
    if (isAmongOrders || found.length >= MIN_HEADINGS) continue
    const identity = identityOf(cells)
    const last = blocks.at(-1)
    if (identity && last && isCodeBelowName(last, identity)) {
      Object.assign(last, { code: identity.code, finding: { candidates: [] } })
    } else if (identity && !(last && continuesName(last, identity.name, instruments))) {
      // The same company may be listed on the mainland, too.
      const finding = isHongKongCode(identity.code) ? { candidates: [] } : findInstrument(instruments, identity)
      blocks.push({ ...identity, finding, figures: [], taken: new Map() })
    }
    const block = blocks.at(-1)
    if (block) takeFigures(block, cells, columns)
  }
  const isForeign = (block: Block) =>
    !isKnown(block.finding) && block.figures.length > 0 && isForeignShare(foreign, block)
  const positions = toRows(blocks.filter((block) => !isForeign(block)))
  const names = blocks.filter(isForeign).map(({ name, code }) => name || code)
  return positions && names.length > 0 ? { ...positions, foreign: names } : positions
}

function toRows(blocks: readonly Block[]): ShownPositions | null {
  const positions = blocks.map((block) => ({ block, fitted: fitFigures(block.figures) }))
  const shown = positions.filter(({ block, fitted }) => {
    const isProven = fitted.isProven.cost && fitted.isProven.quantity
    return isProven || (isKnown(block.finding) && block.figures.length > 0)
  })
  const isPosition = ({ block: { figures }, fitted }: (typeof shown)[number]) =>
    fitted.isProven.cost || BOOKED.every((booked) => figures.some(({ field }) => field === booked))
  if (!shown.some(isPosition)) return null
  const counts = shown.map(({ block }) => block.figures.length).toSorted((a, b) => a - b)
  const usual = counts[counts.length >> 1]!
  const isPartial = ({ figures }: Block) => figures.length < usual
  const held = shown.filter(({ fitted }) => !isSoldOut(fitted))
  const sold = shown.flatMap(({ block: { finding }, fitted }) =>
    isSoldOut(fitted) && 'instrument' in finding ? finding.instrument.displaySymbol : [],
  )
  return {
    rows: held.map(({ block, fitted }) => toRow(block, fitted, isPartial(block))),
    isCut: isPartial(shown.at(-1)!.block),
    ...(sold.length > 0 && { sold }),
  }
}

function isSoldOut({ quantity, marketValue = 0 }: FittedPosition): boolean {
  return quantity === 0 && marketValue === 0
}

function toRow(block: Block, fitted: FittedPosition, isPartial: boolean): HoldingDayRow {
  const { finding, figures } = block
  const { isProven, isDoubtful, ...position } = fitted
  const row: HoldingDayRow = { ...position, name: block.name || block.code }
  const missing: HoldingDayField[] = []
  if ('instrument' in finding) {
    row.symbol = finding.instrument.displaySymbol
    row.name = finding.instrument.names.zh
    if (!finding.isSure) row.symbolSource = 'ai_unverified'
  } else {
    missing.push('symbol')
    row.candidates = finding.candidates.map(({ displaySymbol, names }) => ({ symbol: displaySymbol, name: names.zh }))
  }
  for (const field of BOOKED) {
    const value = position[field]
    const isRead = figures.some((figure) => figure.value === value && figure.confidence >= MIN_CONFIDENCE)
    const isTrusted = isProven[field] || (isRead && !isPartial && !isDoubtful[field])
    if (value !== undefined && value > 0 && isTrusted) continue
    delete row[field]
    missing.push(field)
  }
  return missing.length > 0 ? { ...row, missing } : row
}

function isKnown(finding: Finding): boolean {
  return 'instrument' in finding || finding.candidates.length > 0
}

/** In a row of two lines, the Hong Kong code may lead the second one. A heading above the list has no figures. */
function isCodeBelowName(block: Block, { name, code }: { name: string; code: string }): boolean {
  return !name && isHongKongCode(code) && !block.code && block.figures.length > 0
}

/** A long name goes on in the next line. */
function continuesName(block: Block, text: string, instruments: readonly Listed[]): boolean {
  if (!text || 'instrument' in block.finding || isHongKongCode(block.code)) return false
  const name = `${block.name} ${text}`
  const finding = findInstrument(instruments, { name, code: block.code })
  if (!('instrument' in finding)) return false
  Object.assign(block, { name, finding })
  return true
}

/** Name and code lead the line of a position. Undefined for a line of figures. */
function identityOf(cells: readonly Cell[]): { name: string; code: string } | undefined {
  const leading = cells.slice(0, 2)
  const code = leading.flatMap(({ text }) => text.split(' ')).find((word) => CODE.test(word)) ?? ''
  if (!code && isNumber(leading[0]?.text ?? '')) return undefined
  const named = leading.find(({ text }) => TEXT.test(text) && !readHeading(withoutFigures(text)))
  const name = named ? named.text.replace(code, '').trim() : ''
  return name || code ? { name, code } : undefined
}

function takeFigures(block: Block, cells: readonly Cell[], columns: readonly Column[]): void {
  for (const cell of cells) {
    const words = cell.text.split(' ')
    // A name may hold a number. Beside a heading, it is the figure.
    const beside = readHeading(withoutFigures(cell.text))?.[0]
    if (TEXT.test(cell.text) && !beside) continue
    for (const word of words) {
      const figure = word === block.code ? undefined : parseFigure(word)
      if (!figure) continue
      const heading = beside ?? (figure.isPercent ? undefined : headingAbove(cell, columns, block))
      const field = heading === 'other' || heading === 'order' ? undefined : heading
      block.figures.push({ ...figure, field, confidence: cell.confidence })
    }
  }
}

function headingAbove(cell: Cell, columns: readonly Column[], { taken }: Block): Heading | undefined {
  const column = columnOf(cell, columns)
  if (!column) return undefined
  const place = taken.get(column) ?? 0
  taken.set(column, place + 1)
  return column.headings[place]
}

/** Figures and their heading share an edge, or lie above one another. */
function columnOf({ left, right }: Cell, columns: readonly Column[]): Column | undefined {
  const distanceTo = (column: Column) => Math.min(Math.abs(column.left - left), Math.abs(column.right - right))
  const near = columns.filter((column) => column.left < right && column.right > left)
  return near.toSorted((a, b) => distanceTo(a) - distanceTo(b))[0]
}

function parseFigure(text: string): Figure | undefined {
  const [, sign, digits, unit, percent] = FIGURE.exec(text) ?? []
  if (!digits) return undefined
  // A comma may be read as a point, and a point may be missed. Then the last group is too long for thousands.
  const parts = digits.replace(/([,.;]\d{3})(\d\d)$/, '$1.$2').split(/[,.;]+/)
  const fraction = parts.length > 1 && !/[,;]\d+$/.test(digits) ? parts.pop()! : ''
  const scale = UNITS[unit ?? ''] ?? 1
  const size = Number(`${parts.join('')}.${fraction || 0}`) * scale
  return {
    value: sign && sign !== '+' ? -size : size,
    rounding: (0.5 / 10 ** fraction.length) * scale,
    isSigned: sign !== '',
    isPercent: percent === '%',
  }
}

function toCells(line: readonly Word[]): Cell[] {
  const cells: Cell[] = []
  const words = line.filter(({ text }) => READABLE.test(text)).toSorted((a, b) => a.left - b.left)
  const heights = words.map(({ top, bottom }) => bottom - top).toSorted((a, b) => a - b)
  const height = heights[heights.length >> 1] ?? 0
  for (const [index, { text, left, right, confidence }] of words.entries()) {
    const last = cells.at(-1)
    const isFigure = isNumber(text)
    const endsInFigure = last !== undefined && isNumber(last.text.split(' ').at(-1)!)
    const isNear = last !== undefined && left - last.right <= height * COLUMN_GAP
    const isSameName = index > 0 && areNeighbours(words[index - 1]!, words[index]!, height)
    if (!last || !(isNear || isSameName) || (isFigure && endsInFigure)) {
      cells.push({ text, left, right, confidence })
      continue
    }
    const isChinese = /\p{Script=Han}$/u.test(last.text) || /^\p{Script=Han}/u.test(text)
    last.text += isChinese && !isFigure && !endsInFigure ? text : ` ${text}`
    last.right = Math.max(last.right, right)
    last.confidence = Math.min(last.confidence, confidence)
  }
  return cells
}

/** Chinese characters stand at equal distances, however narrow they are. */
function areNeighbours(a: Word, b: Word, height: number): boolean {
  const areChinese = /\p{Script=Han}$/u.test(a.text) && /^\p{Script=Han}/u.test(b.text)
  return areChinese && (b.left + b.right - a.left - a.right) / 2 <= height * CHARACTER_DISTANCE
}

function withoutFigures(text: string): string {
  const words = text.split(' ').filter((word) => !isNumber(word))
  return words.join(' ')
}

function isNumber(text: string): boolean {
  return FIGURE.test(text)
}
