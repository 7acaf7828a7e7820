import { tableText } from '#local-services/operations/agent/blocks/draftBlock.ts'
import type { DatasetColumn } from '#packages/core/agent/Turn.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'

/**
 * Writes a record for a language model: a line for each field, and a table for each list of similar records. JSON would repeat
 * the names of the fields in each row. Tables whose titles are in `shown` are left out.
 */
export function recordText(record: unknown, shown: ReadonlySet<string> = new Set()): string {
  return linesOf(record, shown).join('\n')
}

function linesOf(value: unknown, shown: ReadonlySet<string>): string[] {
  if (Array.isArray(value)) return linesOfList(value, shown)
  if (!isPlainRecord(value)) return [plainText(value)]
  const { columns, rows, ...fields } = value
  if (Array.isArray(columns) && Array.isArray(rows)) {
    const isTold = rows.length === 0 || shown.has(String(fields['title']))
    return [...linesOf(fields, shown), ...(isTold ? [] : tableLines(columns.map(columnName), rows))]
  }
  return Object.entries(value).flatMap(([key, item]) => {
    if (item === undefined || item === '') return []
    const lines = linesOf(item, shown)
    if (isPlain(item) || (Array.isArray(item) && item.every(isPlain))) return `${key}: ${lines[0]}`
    return [`${key}:`, ...indented(lines)]
  })
}

function linesOfList(items: readonly unknown[], shown: ReadonlySet<string>): string[] {
  if (items.length === 0) return ['none']
  if (items.every(isPlain)) return [items.map(plainText).join(', ')]
  if (items.length === 1) return linesOf(items[0], shown)
  const records = items.filter(isPlainRecord)
  if (records.length === items.length && records.every((item) => Object.values(item).every(isPlain))) {
    const keys = [...new Set(records.flatMap((item) => Object.keys(item)))]
    return tableLines(
      keys,
      records.map((item) => keys.map((key) => item[key])),
    )
  }
  return items.flatMap((item) => {
    const [first = '', ...others] = linesOf(item, shown)
    return [`- ${first}`, ...indented(others)]
  })
}

function tableLines(header: readonly string[], rows: readonly (readonly unknown[])[]): string[] {
  return tableText(
    header,
    rows.map((row) => row.map(plainText)),
  ).split('\n')
}

function columnName({ label, unit = '' }: Partial<DatasetColumn>): string {
  return unit && !label?.includes(unit) ? `${label} (${unit})` : String(label)
}

function indented(lines: readonly string[]): string[] {
  return lines.map((line) => `  ${line}`)
}

function isPlain(value: unknown): boolean {
  return typeof value !== 'object' || value === null
}

/** On one line, so that nobody's words look like fields of their own. */
function plainText(value: unknown): string {
  if (value === null || value === undefined) return '—'
  const text = typeof value === 'string' ? value : JSON.stringify(value)
  return text.replaceAll(/\s+/g, ' ')
}
