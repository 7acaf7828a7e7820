import type { ReactNode } from 'react'
import { normalizeMarkdownHeadings } from './normalizeMarkdownHeadings.ts'
import { repairLastLine } from './repairLastLine.ts'

/** `null` suppresses the slot and its line. `undefined` means that there is no such slot, so the line is text. */
type SlotResolver = (slotId: string) => ReactNode

/** What lines such as "[[block:b1]]" turn into. */
export type MarkdownSlots = Readonly<Record<string, ReactNode>> | SlotResolver

export type ResolvedSlot = 'notASlot' | 'suppressed' | { content: ReactNode }

export type CellAlignment = 'left' | 'right' | 'center'

export interface ListItem {
  text: string
  subItems: string[]
}

export type MarkdownBlock =
  | { kind: 'code'; language: string | undefined; text: string }
  | { kind: 'slot'; slotId: string; content: ReactNode }
  | { kind: 'table'; alignments: CellAlignment[]; header: string[]; rows: string[][] }
  | { kind: 'rule' }
  | { kind: 'quote'; lines: string[] }
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'list'; firstNumber: number | undefined; items: ListItem[] }
  | { kind: 'paragraph'; text: string }

export interface BlockOptions {
  slots?: MarkdownSlots
  /** The text is still growing, so its last line may end in half a marker. */
  streaming?: boolean
  hasCitations: boolean
}

const FENCE_START = /^\s*```(\S*)$/
const FENCE_END = /^\s*```\s*$/
const SLOT = /^\s*\[\[([^\]\s]{1,16})\]\]$/
const RULE = /^\s*(?:-{3,}|\*{3,}|_{3,})$/
const QUOTE = /^\s*>\s?(.*)$/s
const HEADING = /^(#{1,3})\s+(.+)$/s
const ITEM = /^(\s*)(?:[-*]|(\d+)[.)])\s+(.+)$/s
/** An item that is indented this far belongs to the item above it. */
const SUB_ITEM_INDENT = 2
/**
 * A line with more cells is text. Each row gets all cells of the header, so a header without a limit could turn a short
 * text into millions of cells.
 */
const MAX_COLUMNS = 50

/** Cuts markdown into its blocks, in one pass over the lines. It never fails: what it doesn't know stays text. */
export function parseMarkdownBlocks(
  content: string,
  { slots, streaming, hasCitations }: BlockOptions,
): MarkdownBlock[] {
  const lines = normalizeMarkdownHeadings(content).split('\n')
  if (streaming) lines.push(repairLastLine(lines.pop()!, { hasSlots: slots !== undefined, hasCitations }))

  const blocks: MarkdownBlock[] = []
  /** The block that the next line may still extend. Blank lines and blocks of other kinds end it. */
  let open: (MarkdownBlock & { kind: 'list' | 'quote' }) | undefined
  const add = (block: MarkdownBlock) => {
    blocks.push(block)
    open = block.kind === 'list' || block.kind === 'quote' ? block : undefined
  }

  for (let index = 0; index < lines.length; index++) {
    const line = lines[index]!.trimEnd()
    const fence = FENCE_START.exec(line)
    if (fence) {
      const start = index + 1
      do index++
      while (index < lines.length && !FENCE_END.test(lines[index]!))
      add({ kind: 'code', language: fence[1] || undefined, text: lines.slice(start, index).join('\n') })
      continue
    }
    if (line === '') {
      open = undefined
      continue
    }
    const slotId = slots && SLOT.exec(line)?.[1]
    const slot = slotId ? resolveMarkdownSlot(slots, slotId) : 'notASlot'
    if (slotId && slot !== 'notASlot') {
      if (slot === 'suppressed') open = undefined
      else add({ kind: 'slot', slotId, content: slot.content })
      continue
    }
    const header = isTableSeparatorRow(lines[index + 1] ?? '') && line.includes('|') ? splitTableRow(line) : []
    if (header.length > 0 && header.length <= MAX_COLUMNS) {
      const alignments = splitTableRow(lines[index + 1]!).map(tableCellAlignment)
      const rows: string[][] = []
      for (index += 2; lines[index]?.includes('|'); index++) rows.push(splitTableRow(lines[index]!))
      index--
      add({ kind: 'table', alignments, header, rows })
      continue
    }
    if (RULE.test(line)) {
      add({ kind: 'rule' })
      continue
    }
    const quoted = QUOTE.exec(line)
    if (quoted) {
      if (open?.kind === 'quote') open.lines.push(quoted[1]!)
      else add({ kind: 'quote', lines: [quoted[1]!] })
      continue
    }
    const heading = HEADING.exec(line)
    if (heading) {
      add({ kind: 'heading', level: heading[1]!.length, text: heading[2]! })
      continue
    }
    const item = ITEM.exec(line)
    if (!item) {
      add({ kind: 'paragraph', text: line })
      continue
    }
    const [, indent, digits, text] = item
    const list = open?.kind === 'list' ? open : undefined
    const firstNumber = digits === undefined ? undefined : Number(digits)
    if (list && indent!.length >= SUB_ITEM_INDENT) list.items.at(-1)!.subItems.push(text!)
    else if (list && (list.firstNumber === undefined) === (firstNumber === undefined)) {
      list.items.push({ text: text!, subItems: [] })
    } else add({ kind: 'list', firstNumber, items: [{ text: text!, subItems: [] }] })
  }
  return blocks
}

export function resolveMarkdownSlot(slots: MarkdownSlots, slotId: string): ResolvedSlot {
  if (typeof slots !== 'function') return Object.hasOwn(slots, slotId) ? { content: slots[slotId] } : 'notASlot'
  const content = slots(slotId)
  if (content === undefined) return 'notASlot'
  return content === null ? 'suppressed' : { content }
}

export function splitTableRow(line: string): string[] {
  return line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim())
}

export function isTableSeparatorRow(line: string): boolean {
  return line.includes('|') && line.includes('-') && /^[|:\s-]+$/.test(line)
}

export function tableCellAlignment(separatorCell: string): CellAlignment {
  if (!separatorCell.endsWith(':')) return 'left'
  return separatorCell.startsWith(':') ? 'center' : 'right'
}
